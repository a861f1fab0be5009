import type { AttrSession, AttrSignal } from '../../shared/attribution/attrSignal.js';
import { buildContextCatalog, type ContextCatalog } from '../../shared/attribution/contextCatalog.js';
import { DAY_BUCKET_MARGIN_MS, sessionsForWindow } from '../../shared/attribution/dayBuckets.js';
import { startOfNextLocalDay } from '../../shared/attribution/localDays.js';
import { buildMinuteEvidence, type MinuteEvidence } from '../../shared/booking/minuteEvidence.js';
import { digestEvidence } from '../../shared/brain/digest.js';
import { dayKeyOf } from '../../shared/i18n/formatters.js';
import { dateTimeFormat } from '../../shared/i18n/texts.js';
import type { RepoInfo } from '../../shared/model/repo.js';

/** What was recorded on one local day and in the hour before and after it. */
export interface RecordedDay {
  readonly dayStartMs: number;
  /** By begin. */
  readonly signals: readonly AttrSignal[];
  /** The begin of the first row that was not read, on a day with too many. */
  readonly cutAtMs?: number | undefined;
  /** May hold those of other days as well. */
  readonly sessions: readonly AttrSession[];
  readonly repos: readonly RepoInfo[];
  /** Ends the intervals that are still open. */
  readonly nowMs: number;
}

/** A recorded day with its own sessions only, and with its work contexts. */
export interface AttributedDay extends RecordedDay {
  readonly dayEndMs: number;
  readonly catalog: ContextCatalog;
}

/** What the days between two midnights, the second one's included, can look at. */
export function withMargin(firstDayMs: number, lastDayMs = firstDayMs) {
  return { fromMs: firstDayMs - DAY_BUCKET_MARGIN_MS, toMs: startOfNextLocalDay(lastDayMs) + DAY_BUCKET_MARGIN_MS };
}

export function attributeDay(day: RecordedDay): AttributedDay {
  const { fromMs, toMs } = withMargin(day.dayStartMs);
  const own = { ...day, sessions: sessionsForWindow(day.sessions, fromMs, toMs).filter((session) => !!session) };
  return { ...own, dayEndMs: startOfNextLocalDay(day.dayStartMs), catalog: buildContextCatalog(own) };
}

export function evidenceOf(day: AttributedDay): { readonly minutes: MinuteEvidence[]; readonly digest: string[] } {
  const minutes = buildMinuteEvidence({ ...day, fromMs: day.dayStartMs, toMs: day.dayEndMs });
  return { minutes, digest: digestEvidence(minutes, day.dayStartMs, (key) => day.catalog.byKey.get(key)?.label) };
}

/** Such as "2026-09-21 (Monday)": a model reads English whatever the window speaks. */
export function dayLabel(dayStartMs: number): string {
  return `${dayKeyOf(dayStartMs)} (${dateTimeFormat({ weekday: 'long' }, 'en').format(dayStartMs)})`;
}
