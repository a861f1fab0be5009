import type { UiPairing } from '../../../shared/bridge/pairing.js';
import { formatCount } from '../../../shared/i18n/formatters.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { shortOrigin } from '../../pairing/questionCard.js';
import { append, el } from '../../shared/elements.js';
import { ago } from './ago.js';
import { calendarsByUse, isReading } from './pairedCalendars.js';

export interface StatusLine {
  readonly tone: 'ok' | 'warn' | 'quiet';
  readonly title: string;
  readonly detail: string;
  /** The title without the time in it, where it has one. */
  readonly timeless?: string;
}

/** Tells whether a calendar reads. */
export function describeStatus(pairing: UiPairing, isQuestionWaiting: boolean, nowMs: number): StatusLine {
  const calendars = calendarsByUse(pairing);
  const count = tf(COUNT, calendars.length);
  if (!pairing.apiEnabled) {
    return {
      tone: 'warn',
      title: t({ de: 'Kein Kalender kann lesen', en: 'No calendar can read' }),
      detail: `${t({ de: 'Die Verbindung zum Kalender ist ausgeschaltet', en: 'The connection to the calendar is switched off' })} · ${count}`,
    };
  }
  const [latest] = calendars;
  if (latest === undefined) {
    const title = t({ de: 'Noch kein Kalender gekoppelt', en: 'No calendar paired yet' });
    return { tone: 'quiet', title, detail: t(isQuestionWaiting ? QUESTION_WAITS : WHAT_FOR) };
  }
  const { lastUsedMs } = latest.token;
  if (lastUsedMs === null) {
    const hint = t({
      de: 'Der Kalender hat noch nicht gefragt – den Eintrag im Kalender prüfen',
      en: 'The calendar has not asked yet – check the entry in the calendar',
    });
    const title = t({ de: 'Gekoppelt, aber noch nicht gelesen', en: 'Paired, but not read yet' });
    return { tone: 'warn', title, detail: `${hint} · ${count}` };
  }
  const address = shortOrigin(latest.origin.origin);
  const when = ago(lastUsedMs, nowMs);
  return isReading(latest.token, nowMs)
    ? { tone: 'ok', title: tf(READS, address), detail: `${tf(LAST_READ, when)} · ${count}` }
    : { tone: 'quiet', title: tf(HAS_READ, address, when), detail: count, timeless: tf(HAS_READ, address, '') };
}

export function buildStatus({ tone, title, detail }: StatusLine): HTMLElement {
  const dots = { ok: 'dot is-recording', warn: 'dot is-paused', quiet: 'dot' };
  return append(
    el('div', `pairing-status is-${tone}`),
    el('span', dots[tone]),
    append(el('p', 'pairing-status-text'), el('b', '', title), el('span', 'hint', detail)),
  );
}

/** "zuletzt vor 5 s"; the rows of the calendars say it as well. */
export const LAST_READ = { de: (when: string) => `zuletzt ${when}`, en: (when: string) => `last read ${when}` };

const COUNT = {
  de: (n: number) => `${formatCount(n)} Kalender gekoppelt`,
  en: (n: number) => (n === 1 ? '1 calendar paired' : `${formatCount(n)} calendars paired`),
};
const READS = { de: (address: string) => `${address} liest`, en: (address: string) => `${address} is reading` };
const HAS_READ = {
  de: (address: string, when: string) => `${address} hat zuletzt ${when} gelesen`,
  en: (address: string, when: string) => `${address} last read ${when}`,
};
const QUESTION_WAITS = {
  de: 'Eine Anfrage wartet oben auf deine Antwort.',
  en: 'A question waits for your answer above.',
};
const WHAT_FOR = {
  de: 'Die Tagesansicht zeigt, was Novlet aufzeichnet. Im Orvane Kalender wird daraus deine Zeiterfassung.',
  en: 'The day view shows what Novlet records. In the Orvane calendar it becomes your timesheet.',
};
