import { sourceFieldLabel, sourceIdOf } from '../../shared/day/daySources.js';
import { type BilingualText, t, tf } from '../../shared/i18n/texts.js';
import type { StoredSignal } from '../../shared/model/signals.js';

const END_TEXTS = {
  logout: { de: 'abgemeldet', en: 'logged out' },
  down: { de: 'Rechner heruntergefahren', en: 'computer shut down' },
  crash: { de: 'Rechner abgestürzt', en: 'computer crashed' },
  gone: { de: 'ohne Abmeldung beendet', en: 'ended without logout' },
} satisfies Record<string, BilingualText>;

/** Null while the user is still logged in. */
export type SshEndReason = keyof typeof END_TEXTS | null;

/** One login on a remote host, cut to the shown day. */
export interface SshBlock {
  readonly key: string;
  readonly source: string;
  /** Names that are not known are empty. */
  readonly user: string;
  readonly tty: string;
  /** The client that the login came from. */
  readonly from: string;
  readonly beginMs: number;
  readonly endMs: number;
  /** The real login and the real end; of an open session, when it was last seen. */
  readonly loginMs: number;
  readonly lastMs: number;
  readonly endReason: SshEndReason;
  readonly clippedBegin: boolean;
  readonly clippedEnd: boolean;
}

/** The logins among the signals, by begin and then key. */
export function buildSshBlocks(
  signals: readonly StoredSignal[],
  fromMs: number,
  toMs: number,
  nowMs = toMs,
): SshBlock[] {
  const blocks: SshBlock[] = [];
  for (const signal of signals) {
    const { id, type, beginMs: loginMs, endMs, data } = signal;
    if (type !== 'ssh.session' || !Number.isFinite(loginMs)) continue;
    const endReason = readEndReason(data['endReason']);
    const known = endMs !== null && Number.isFinite(endMs) ? endMs : null;
    const lastMs = Math.max(loginMs, known ?? (endReason === null ? nowMs : loginMs));
    const drawn = { beginMs: Math.max(loginMs, fromMs), endMs: Math.min(lastMs, toMs) };
    if (drawn.endMs < drawn.beginMs) continue;
    blocks.push({
      key: id,
      source: sourceIdOf(signal),
      user: readName(data['user']),
      tty: readName(data['tty']),
      from: readName(data['from']),
      ...drawn,
      loginMs,
      lastMs,
      endReason,
      clippedBegin: loginMs < fromMs,
      clippedEnd: lastMs > toMs,
    });
  }
  return blocks.sort((a, b) => a.beginMs - b.beginMs || (a.key < b.key ? -1 : 1));
}

function sshEndText(reason: SshEndReason): string {
  return t(reason === null ? { de: 'noch angemeldet', en: 'still logged in' } : END_TEXTS[reason]);
}

/** Who was logged in where, such as "anna auf pts/0". */
export function sshTitle({ user, tty }: Pick<SshBlock, 'user' | 'tty'>): string {
  if (user !== '' && tty !== '') {
    return tf({ de: (a: string, b: string) => `${a} auf ${b}`, en: (a, b) => `${a} on ${b}` }, user, tty);
  }
  return user || tty || t({ de: 'SSH-Sitzung', en: 'SSH session' });
}

/** @param formatTime writes an instant with its date */
export function sshTooltipFields(
  block: SshBlock,
  hostLabel: string,
  formatTime: (atMs: number) => string,
): [label: string, value: string][] {
  const { user, tty, from, loginMs, lastMs, endReason, clippedBegin, clippedEnd } = block;
  const lastLabel: BilingualText =
    endReason === null ? { de: 'zuletzt gesehen', en: 'last seen' } : { de: 'Ende', en: 'End' };
  const fields: [string, string][] = [
    [t({ de: 'Benutzer', en: 'User' }), user],
    [t({ de: 'Terminal', en: 'Terminal' }), tty],
    [t({ de: 'von', en: 'from' }), from],
    [sourceFieldLabel(), hostLabel],
    [t({ de: 'Anmeldung', en: 'Login' }), clippedBegin ? formatTime(loginMs) : ''],
    [t(lastLabel), clippedEnd ? formatTime(lastMs) : ''],
    [t({ de: 'Status', en: 'Status' }), sshEndText(endReason)],
  ];
  return fields.filter(([, value]) => value !== '');
}

function readEndReason(value: unknown): SshEndReason {
  return typeof value === 'string' && Object.hasOwn(END_TEXTS, value) ? (value as keyof typeof END_TEXTS) : null;
}

function readName(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
