import type { UiDay, UiSignal } from '../../shared/bridge/day.js';
import {
  classifyTrackerErrors,
  isOpenTrackerError,
  trackerErrorCollector,
} from '../../shared/day/trackerErrorSplit.js';
import { formatClock, formatRange } from '../../shared/i18n/formatters.js';
import { type BilingualText, t, tf } from '../../shared/i18n/texts.js';

// A failure is told by what it costs the user, not by what broke inside. Nothing claims more than the program knows: a
// day without gaps has no gaps, it is never complete.

/** How many gaps the hint of the total lists before it points to the strip. */
export const GAP_LIST_MAX = 5;

/** The words for a failure of one collector. */
export interface FailureTexts {
  readonly title: string;
  /** What is missing for the time of the failure. */
  readonly consequence: string;
  /** Empty when there is nothing to do. */
  readonly remedy: string;
  /** The title of a failure under a minute. */
  readonly briefTitle: string;
}

export interface RecordingGap {
  readonly beginMs: number;
  /** Null while the gap is open. */
  readonly endMs: number | null;
  readonly text: string;
}

/** Whether the program itself recorded the day. */
export interface RecordingState {
  readonly gaps: readonly RecordingGap[];
  /** Interruptions under a minute, which are named but no gaps. */
  readonly brief: number;
  readonly value: string;
  readonly hint: string;
}

interface Wording {
  readonly title: BilingualText;
  readonly consequence: BilingualText;
  /** What was interrupted. */
  readonly subject: BilingualText;
}

const SESSIONS_MISSING: BilingualText = {
  de: 'Sessions dieser Zeit fehlen oder sind unvollständig.',
  en: 'Sessions of this time are missing or incomplete.',
};

/** By collector id. */
const WORDING: ReadonlyMap<string, Wording> = new Map([
  [
    'windows',
    {
      title: { de: 'Fenster nicht aufgezeichnet', en: 'Windows not recorded' },
      consequence: {
        de: 'Fenster und Fenstertitel fehlen in dieser Zeit.',
        en: 'Windows and window titles are missing for this time.',
      },
      subject: { de: 'Fenster', en: 'Windows' },
    },
  ],
  [
    'userActive',
    {
      title: { de: 'Eingaben nicht aufgezeichnet', en: 'Input not recorded' },
      consequence: {
        de: '„aktiv“ ist für diese Zeit zu niedrig.',
        en: '“active” is too low for this time.',
      },
      subject: { de: 'Eingaben', en: 'Input' },
    },
  ],
  [
    'computerActive',
    {
      title: { de: '„Rechner an“ nicht aufgezeichnet', en: '“Computer on” not recorded' },
      consequence: {
        de: 'Ob der Rechner lief, fehlt in dieser Zeit.',
        en: 'Whether the computer was on is missing for this time.',
      },
      subject: { de: '„Rechner an“', en: '“Computer on”' },
    },
  ],
  [
    'sessionLocked',
    {
      title: { de: 'Sperren nicht aufgezeichnet', en: 'Screen lock not recorded' },
      consequence: {
        de: 'Pausen können für diese Zeit fehlen.',
        en: 'Breaks may be missing for this time.',
      },
      subject: { de: 'Sperren', en: 'Screen lock' },
    },
  ],
  [
    'files',
    {
      title: { de: 'Dateien nicht aufgezeichnet', en: 'Files not recorded' },
      consequence: {
        de: 'Dateiänderungen fehlen in dieser Zeit.',
        en: 'File changes are missing for this time.',
      },
      subject: { de: 'Dateien', en: 'Files' },
    },
  ],
  [
    'git',
    {
      title: { de: 'Git nicht aufgezeichnet', en: 'Git not recorded' },
      consequence: {
        de: 'Commits und Branch-Wechsel fehlen in dieser Zeit.',
        en: 'Commits and branch switches are missing for this time.',
      },
      subject: { de: 'Git', en: 'Git' },
    },
  ],
  [
    'claude',
    {
      title: { de: 'Claude-Code-Sessions nicht gelesen', en: 'Claude Code sessions not read' },
      consequence: SESSIONS_MISSING,
      subject: { de: 'Claude Code', en: 'Claude Code' },
    },
  ],
  [
    'codex',
    {
      title: { de: 'Codex-Sessions nicht gelesen', en: 'Codex sessions not read' },
      consequence: SESSIONS_MISSING,
      subject: { de: 'Codex', en: 'Codex' },
    },
  ],
  [
    'copilot',
    {
      title: { de: 'Copilot-Sessions nicht gelesen', en: 'Copilot sessions not read' },
      consequence: SESSIONS_MISSING,
      subject: { de: 'Copilot', en: 'Copilot' },
    },
  ],
  [
    'microphone',
    {
      title: { de: 'Mikrofon nicht aufgezeichnet', en: 'Microphone not recorded' },
      consequence: {
        de: 'Welche Anwendung das Mikrofon nutzte, fehlt in dieser Zeit.',
        en: 'Which application used the microphone is missing for this time.',
      },
      subject: { de: 'Mikrofon', en: 'Microphone' },
    },
  ],
  [
    'wifi',
    {
      title: { de: 'WLAN nicht aufgezeichnet', en: 'Wi-Fi not recorded' },
      consequence: {
        de: 'WLAN-Namen fehlen in dieser Zeit.',
        en: 'Wi-Fi names are missing for this time.',
      },
      subject: { de: 'WLAN', en: 'Wi-Fi' },
    },
  ],
  [
    'sessions',
    {
      title: { de: 'SSH-Anmeldungen nicht gelesen', en: 'SSH logins not read' },
      consequence: {
        de: 'Anmeldungen dieser Zeit fehlen.',
        en: 'Logins of this time are missing.',
      },
      subject: { de: 'SSH-Anmeldungen', en: 'SSH logins' },
    },
  ],
  [
    'api',
    {
      title: { de: 'Kalender konnte nicht lesen', en: 'The calendar could not read' },
      consequence: {
        de: 'Aufgezeichnet wurde weiter; nur der Kalender sah in dieser Zeit nichts.',
        en: 'Recording went on; only the calendar saw nothing during this time.',
      },
      subject: { de: 'Kalender-Zugriff', en: 'Calendar access' },
    },
  ],
  [
    'store',
    {
      title: { de: 'Speichern fehlgeschlagen', en: 'Saving failed' },
      consequence: {
        de: 'Signale dieser Zeit können fehlen.',
        en: 'Signals of this time may be missing.',
      },
      subject: { de: 'Speichern', en: 'Saving' },
    },
  ],
  [
    'config',
    {
      title: { de: 'Einstellungen nicht lesbar', en: 'Settings not readable' },
      consequence: {
        de: 'novlet lief mit den Standardwerten; die Datei wurde beiseitegelegt.',
        en: 'novlet ran with the defaults; the file was set aside.',
      },
      subject: { de: 'Einstellungen', en: 'Settings' },
    },
  ],
]);

const RESTART_REMEDY: BilingualText = {
  de: 'Hält es an: novlet über das Symbol im Infobereich beenden und neu starten.',
  en: 'If it persists: quit novlet from its icon in the notification area and start it again.',
};

/** A remote host, alone for the connection to it or with one of its sources. */
const REMOTE_ID = /^remote:([a-z0-9-]+)(?::([a-z]+))?$/;

/** The words for a failure of a collector. They never depend on the error code. */
export function errorTexts(collector: string): FailureTexts {
  const [, host, part = ''] = REMOTE_ID.exec(collector) ?? [];
  if (host !== undefined) return remoteTexts(host, WORDING.get(part));

  // Rows of earlier versions name the windows in the singular.
  const id = collector === 'window' ? 'windows' : collector;
  const wording = WORDING.get(id);
  if (wording) {
    // After a broken configuration there is nothing to restart.
    return { ...wordedTexts(wording), remedy: id === 'config' ? '' : t(RESTART_REMEDY) };
  }
  const name = collector === '' ? t({ de: 'Eine Quelle', en: 'A source' }) : `„${collector}“`;
  return {
    title: tf({ de: (source) => `${source} nicht aufgezeichnet`, en: (source) => `${source} not recorded` }, name),
    consequence: t({ de: 'Ihre Signale fehlen in dieser Zeit.', en: 'Its signals are missing for this time.' }),
    remedy: t(RESTART_REMEDY),
    briefTitle: interrupted(name),
  };
}

/** The last line of an error's tooltip, from the fields that every signal shows. */
export function technicalLine(fields: readonly (readonly [label: string, value: string])[]): string {
  const values = fields.map(([, value]) => value).filter((value) => value !== '');
  if (values.length === 0) return '';
  return tf(
    { de: (text: string) => `Technisch: ${text}`, en: (text: string) => `Technical: ${text}` },
    values.join(' · '),
  );
}

export function recordingState(
  pauses: readonly UiSignal[],
  errors: readonly UiSignal[],
  { fromMs, toMs, nowMs }: Pick<UiDay, 'fromMs' | 'toMs' | 'nowMs'>,
): RecordingState {
  const clip = (row: UiSignal): UiSignal => ({
    ...row,
    beginMs: Math.max(row.beginMs, fromMs),
    endMs: row.endMs === null ? null : Math.min(row.endMs, toMs),
  });
  const { serious, brief } = classifyTrackerErrors(errors.map(clip), nowMs);
  const gaps = [
    ...pauses.map(clip).map(({ beginMs, endMs }): RecordingGap => {
      const lastsUntilDayEnd = endMs === null && toMs <= nowMs;
      const time = lastsUntilDayEnd ? untilDayEnd(beginMs) : gapTime(beginMs, endMs);
      return {
        beginMs,
        endMs: lastsUntilDayEnd ? toMs : endMs,
        text: tf({ de: (at: string) => `novlet pausiert ${at}`, en: (at: string) => `novlet paused ${at}` }, time),
      };
    }),
    ...serious.map((error): RecordingGap => {
      // The stored end of an open error is its last failure, but it is not over.
      const endMs = isOpenTrackerError(error, nowMs) ? null : error.endMs;
      const { title } = errorTexts(trackerErrorCollector(error));
      return { beginMs: error.beginMs, endMs, text: `${title} ${gapTime(error.beginMs, endMs)}` };
    }),
  ].sort((a, b) => a.beginMs - b.beginMs);
  return { gaps, brief: brief.length, value: gapCount(gaps.length), hint: recordingHint(gaps, brief.length) };
}

function wordedTexts({ title, consequence, subject }: Wording): Omit<FailureTexts, 'remedy'> {
  return { title: t(title), consequence: t(consequence), briefTitle: interrupted(t(subject)) };
}

function remoteTexts(host: string, wording: Wording | undefined): FailureTexts {
  if (!wording) {
    return {
      title: tf({ de: (id) => `Rechner ${id} nicht erreichbar`, en: (id) => `Computer ${id} unreachable` }, host),
      consequence: t({
        de: 'Die Signale dieses Rechners fehlen in dieser Zeit.',
        en: 'The signals of this computer are missing for this time.',
      }),
      remedy: t({
        de: 'SSH-Zugang zu diesem Rechner prüfen (Einstellungen).',
        en: 'Check the SSH access to this computer (Settings).',
      }),
      briefTitle: tf(
        { de: (id) => `Rechner ${id} kurz nicht erreichbar`, en: (id) => `Computer ${id} briefly unreachable` },
        host,
      ),
    };
  }
  const { title, consequence, briefTitle } = wordedTexts(wording);
  const onHost = (text: string) => `${t({ de: 'Rechner', en: 'Computer' })} ${host}: ${text}`;
  return {
    title: onHost(title),
    consequence,
    remedy: t({
      de: 'Hält es an: SSH-Zugang zu diesem Rechner prüfen (Einstellungen).',
      en: 'If it persists: check the SSH access to this computer (Settings).',
    }),
    briefTitle: onHost(briefTitle),
  };
}

function interrupted(subject: string): string {
  return tf({ de: (what) => `${what} kurz ausgesetzt`, en: (what) => `${what} briefly interrupted` }, subject);
}

/** A pause that never ended on a day that is over: "since" would say that it still lasts. */
function untilDayEnd(beginMs: number): string {
  return tf({ de: (at: string) => `ab ${at}`, en: (at: string) => `from ${at}` }, formatClock(beginMs));
}

function gapTime(beginMs: number, endMs: number | null): string {
  if (endMs !== null) return formatRange(beginMs, endMs);
  return tf({ de: (at: string) => `seit ${at}`, en: (at: string) => `since ${at}` }, formatClock(beginMs));
}

function gapCount(count: number): string {
  if (count === 0) return t({ de: 'keine Lücken', en: 'no gaps' });
  if (count === 1) return t({ de: '1 Lücke', en: '1 gap' });
  return tf({ de: (n: number) => `${n} Lücken`, en: (n: number) => `${n} gaps` }, count);
}

function recordingHint(gaps: readonly RecordingGap[], brief: number): string {
  const sentences = [gaps.length > 0 ? gapList(gaps) : noGaps()];
  if (brief === 1) {
    sentences.push(
      t({ de: 'Dazu 1 kurzer Aussetzer unter einer Minute.', en: 'Plus 1 brief interruption under a minute.' }),
    );
  } else if (brief > 1) {
    sentences.push(
      tf(
        {
          de: (n: number) => `Dazu ${n} kurze Aussetzer, jeder unter einer Minute.`,
          en: (n: number) => `Plus ${n} brief interruptions, each under a minute.`,
        },
        brief,
      ),
    );
  }
  sentences.push(
    t({
      de: 'Ob der Rechner ohne laufenden novlet benutzt wurde, kann novlet nicht erkennen.',
      en: 'Whether the computer was used while novlet was not running is something novlet cannot tell.',
    }),
  );
  return sentences.join(' ');
}

function noGaps(): string {
  return t({ de: 'novlet lief ohne Pause und ohne Lücke.', en: 'novlet ran without a pause and without a gap.' });
}

function gapList(gaps: readonly RecordingGap[]): string {
  const listed = gaps.slice(0, GAP_LIST_MAX).map(({ text }) => text);
  const more = gaps.length - listed.length;
  if (more > 0) {
    listed.push(
      tf(
        {
          de: (n: number) => `und ${n} weitere – Streifen links in „Aktiv“`,
          en: (n: number) => `and ${n} more – strip at the left of “Active”`,
        },
        more,
      ),
    );
  }
  return `${listed.join(' · ')}.`;
}
