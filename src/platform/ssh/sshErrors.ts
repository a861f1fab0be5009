import type { ConnectionFailure } from '../../core/remote/connection.js';
import { shorten } from '../../shared/base/text.js';
import { sshConfigName } from '../../shared/config/sshConfigName.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';

const MAX_DETAIL_LENGTH = 300;
const CONFIG_NAME = sshConfigName(process.platform);

/** The exit code of the client's own failures. Any other is that of the shell over there. */
const CLIENT_FAILED = 255;

const NOISE = /^(?:Warning: Permanently added|debug\d?:|Pseudo-terminal will not be allocated)/i;

export interface SshErrorInfo extends ConnectionFailure {
  readonly kind: 'hostKey' | 'config' | 'auth' | 'network' | 'unknown';
  readonly hint: string;
  /** The line that decided it; may be empty. */
  readonly detail: string;
}

interface Rule {
  readonly kind: SshErrorInfo['kind'];
  readonly selects: RegExp;
  readonly message: BilingualText;
  readonly hint: (alias: string) => BilingualText;
}

/**
 * The client is not translated, so its words tell what went wrong. An earlier rule wins wherever its line stands: a key
 * file that is too open also ends in "Permission denied", and that in a closed connection.
 */
const RULES: readonly Rule[] = [
  {
    kind: 'hostKey',
    selects: anyOf('REMOTE HOST IDENTIFICATION HAS CHANGED', 'Host key for .* has changed'),
    message: {
      de: 'Der Host-Key des Rechners hat sich geändert.',
      en: 'The host key of the remote machine has changed.',
    },
    hint: (alias) => ({
      de: `Prüfen, ob der Rechner neu aufgesetzt wurde. Wenn ja, den alten Eintrag mit \`ssh-keygen -R <host>\` aus known_hosts entfernen und einmal \`ssh ${alias}\` im Terminal ausführen.`,
      en: `Check whether the remote machine was set up again. If so, remove the old entry from known_hosts with \`ssh-keygen -R <host>\` and run \`ssh ${alias}\` once in a terminal.`,
    }),
  },
  {
    kind: 'hostKey',
    selects: anyOf('Host key verification failed', 'No .*host key is known', 'host key is not known'),
    message: {
      de: 'Der Host-Key des Rechners ist noch nicht bestätigt.',
      en: 'The host key of the remote machine has not been confirmed yet.',
    },
    hint: (alias) => ({
      de: `Einmal \`ssh ${alias}\` im Terminal ausführen, um den Host-Key zu bestätigen.`,
      en: `Run \`ssh ${alias}\` once in a terminal to confirm the host key.`,
    }),
  },
  {
    kind: 'config',
    selects: anyOf('UNPROTECTED PRIVATE KEY FILE', 'Bad permissions', 'bad owner or permissions'),
    message: { de: 'Die Rechte einer SSH-Datei sind zu offen.', en: 'The permissions of an SSH file are too open.' },
    hint: () => ({
      de: 'Die Datei in der Meldung darf nur für den eigenen Benutzer lesbar sein (Eigenschaften › Sicherheit, Vererbung deaktivieren).',
      en: 'The file in the message must be readable by your own user only (Properties › Security, disable inheritance).',
    }),
  },
  {
    kind: 'config',
    selects: anyOf(
      'Bad configuration option',
      'Unsupported option',
      'garbage at end of line',
      'missing argument',
      String.raw`terminating, \d+ bad configuration options`,
      "Can't open user config file",
      String.raw`keyword \S+ extra arguments`,
      'command-line line',
    ),
    message: { de: 'Die SSH-Konfiguration ist fehlerhaft.', en: 'The SSH configuration is invalid.' },
    hint: (alias) => ({
      de: `Den Eintrag „${alias}“ in ${CONFIG_NAME} prüfen.`,
      en: `Check the entry “${alias}” in ${CONFIG_NAME}.`,
    }),
  },
  {
    kind: 'auth',
    selects: anyOf(
      'Permission denied',
      'Too many authentication failures',
      'Authentication failed',
      'passphrase',
      'no such identity',
      'sign_and_send_pubkey',
      'agent refused',
      'No more authentication methods',
    ),
    message: { de: 'Die Anmeldung wurde abgelehnt.', en: 'The login was refused.' },
    hint: () => ({
      de: 'Key in ssh-agent laden (ssh-add) oder authorized_keys prüfen. Novlet kann nicht nach Passwort oder Passphrase fragen.',
      en: 'Load the key into ssh-agent (ssh-add) or check authorized_keys. Novlet cannot ask for a password or a passphrase.',
    }),
  },
  {
    kind: 'network',
    selects: anyOf(
      'Could not resolve hostname',
      'Name or service not known',
      'No such host is known',
      'nodename nor servname',
      'Temporary failure in name resolution',
      'timed out',
      'Connection refused',
      'Network is unreachable',
      'No route to host',
      'Connection reset',
      'Connection closed by',
      'Connection to .* closed',
      'kex_exchange_identification',
      'Broken pipe',
      'Timeout, server .* not responding',
      'Software caused connection abort',
    ),
    message: { de: 'Der Rechner ist nicht erreichbar.', en: 'The remote machine cannot be reached.' },
    hint: (alias) => ({
      de: `Netzwerk bzw. VPN und den HostName von „${alias}“ in ${CONFIG_NAME} prüfen.`,
      en: `Check the network or VPN and the HostName of “${alias}” in ${CONFIG_NAME}.`,
    }),
  },
];

/** Why the client ended, and what the user can do. The exit code is null when a signal ended it. */
export function classifySshError(stderr: string, exitCode: number | null, alias: string): SshErrorInfo {
  const lines = stderr
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !NOISE.test(line));
  for (const { kind, selects, message, hint } of RULES) {
    const line = lines.find((each) => selects.test(each));
    if (line !== undefined) return { kind, message: t(message), hint: t(hint(alias)), detail: asDetail(line) };
  }
  const hint = t({
    de: `\`ssh ${alias}\` im Terminal ausführen und die Meldung dort prüfen.`,
    en: `Run \`ssh ${alias}\` in a terminal and check the message there.`,
  });
  return { kind: 'unknown', message: t(endText(exitCode)), hint, detail: asDetail(lines.at(-1) ?? '') };
}

export function sshClientMissingHint(): string {
  return t({
    de: 'Den OpenSSH-Client von Windows installieren (Einstellungen › System › Optionale Features › OpenSSH-Client).',
    en: 'Install the OpenSSH client of Windows (Settings › System › Optional features › OpenSSH Client).',
  });
}

function anyOf(...patterns: readonly string[]): RegExp {
  return new RegExp(patterns.join('|'), 'i');
}

function asDetail(line: string): string {
  return line.length > MAX_DETAIL_LENGTH ? `${shorten(line, MAX_DETAIL_LENGTH - 1)}…` : line;
}

function endText(exitCode: number | null): BilingualText {
  if (exitCode === null) return { de: 'Die SSH-Verbindung wurde beendet.', en: 'The SSH connection was closed.' };
  if (exitCode === CLIENT_FAILED) {
    return { de: 'Die SSH-Verbindung ist fehlgeschlagen.', en: 'The SSH connection failed.' };
  }
  return {
    de: `Die SSH-Verbindung wurde mit Code ${exitCode} beendet.`,
    en: `The SSH connection was closed with code ${exitCode}.`,
  };
}
