import { errorCode } from '../../core/fs/fsPort.js';
import { type ConnectionFailure, noConnectionText, type RemoteShellStatus } from '../../core/remote/connection.js';
import { errorText } from '../../shared/base/text.js';
import { t } from '../../shared/i18n/texts.js';
import { sshClientMissingHint } from './sshErrors.js';

// What a connection says of the failures that it finds itself, in the language of the moment.

export function startFailure(error: unknown): ConnectionFailure {
  if (errorCode(error) === 'ENOENT') {
    return {
      kind: 'config',
      message: t({
        de: 'Der SSH-Client (ssh.exe) wurde nicht gefunden.',
        en: 'The SSH client (ssh.exe) was not found.',
      }),
      hint: sshClientMissingHint(),
    };
  }
  return {
    kind: 'unknown',
    message: t({ de: 'Der SSH-Client konnte nicht gestartet werden.', en: 'The SSH client could not be started.' }),
    detail: errorText(error),
  };
}

export function handshakeFailure(): ConnectionFailure {
  return {
    kind: 'protocol',
    message: t({
      de: 'Die Gegenstelle antwortet nicht wie eine POSIX-Shell mit GNU coreutils.',
      en: 'The other side does not answer like a POSIX shell with GNU coreutils.',
    }),
    hint: t({
      de: 'Prüfen, ob auf dem Rechner sh und base64 (GNU coreutils) vorhanden sind.',
      en: 'Check whether sh and base64 (GNU coreutils) are available on the remote machine.',
    }),
  };
}

export function frameFailure(reason: string): ConnectionFailure {
  return {
    kind: 'protocol',
    message: t({
      de: `Unerwartete Antwort des Rechners (${reason}).`,
      en: `Unexpected answer from the remote machine (${reason}).`,
    }),
  };
}

export function overflowFailure(maxBytes: number): ConnectionFailure {
  return {
    kind: 'overflow',
    message: t({
      de: `Die Antwort des Rechners ist größer als ${maxBytes} Bytes.`,
      en: `The answer of the remote machine is larger than ${maxBytes} bytes.`,
    }),
  };
}

export function timeoutFailure(alias: string, whileConnecting: boolean): ConnectionFailure {
  return {
    kind: 'timeout',
    message: t({
      de: `Der Rechner hat ${whileConnecting ? 'beim Verbinden ' : ''}nicht rechtzeitig geantwortet.`,
      en: `The remote machine did not answer in time${whileConnecting ? ' while connecting' : ''}.`,
    }),
    hint: t({
      de: `\`ssh ${alias}\` im Terminal ausführen und prüfen, ob die Anmeldung ohne Rückfrage durchläuft.`,
      en: `Run \`ssh ${alias}\` in a terminal and check that the login goes through without a prompt.`,
    }),
  };
}

/** The last failure once more, for a request that comes during the pause after it. */
export function pauseFailure(status: RemoteShellStatus, leftMs: number): ConnectionFailure {
  const { errorKind = 'unknown', message = noConnectionText(), hint, detail, retryAtMs } = status;
  const seconds = Math.ceil(leftMs / 1000);
  const next = t({ de: `Nächster Versuch in ${seconds} s.`, en: `Next attempt in ${seconds} s.` });
  return { kind: errorKind, message: `${message} ${next}`, hint, detail, retryAtMs };
}
