import { AGENT_USAGE_DIMENSIONS, type AgentUsageDimension } from '../../shared/agents/usage.js';
import { dayCount } from '../../shared/analytics/aggregate/dayKeys.js';
import { ANALYTICS_MAX_DAYS } from '../../shared/analytics/constants.js';
import { DAY_MS } from '../../shared/base/time.js';
import { DELETE_SCOPES } from '../../shared/bridge/data.js';
import type { AgentUsageRequest, AnalyticsRequest, MsRange } from '../../shared/bridge/trackerApi.js';
import { dayKeysToRange } from '../../shared/i18n/formatters.js';
import { type BilingualText, tf } from '../../shared/i18n/texts.js';
import { invalid, isPlainObject, type ValidationResult, valid } from '../../shared/model/validation.js';
import { fieldOf, readInteger, readString, YES_OR_NO } from './payload.js';

const MIN_YEAR = 2000;
const MAX_YEAR = 2100;
/** The begin of 2100. */
const MAX_MS = 4_102_444_800_000;

const MAX_RANGE_DAYS = 400;
const MAX_AGENT_USAGE_RANGES = 50;
/** The longest range of the localhost API. */
const MAX_AGENT_USAGE_DAYS = 62;
const MAX_ACTIVE_DAYS = 14;

const DAY_KEY = /^(\d{4})-(\d{2})-(\d{2})$/;

const NO_PERIOD: BilingualText = { de: 'Kein Zeitraum angegeben.', en: 'No period given.' };
const BEGIN_AFTER_END: BilingualText = {
  de: 'Der Beginn muss vor dem Ende liegen.',
  en: 'The start must be before the end.',
};
const PERIOD_TOO_LONG = {
  de: (days: number) => `Der Zeitraum darf höchstens ${days} Tage umfassen.`,
  en: (days: number) => `The period may cover at most ${days} days.`,
};

/** Checks the key itself, not a payload that holds it. */
export function validateDayKey(value: unknown): ValidationResult<string> {
  const dayKey = readString(value, 10);
  if (!dayKey) return invalid('dayKey', { de: 'Kein Datum angegeben.', en: 'No date given.' });
  const [, year, month, day] = (DAY_KEY.exec(dayKey) ?? []).map(Number);
  if (year === undefined || month === undefined || day === undefined) {
    return invalid('dayKey', {
      de: 'Datum muss als JJJJ-MM-TT angegeben werden.',
      en: 'The date must be given as YYYY-MM-DD.',
    });
  }
  if (year < MIN_YEAR || year > MAX_YEAR || month < 1 || month > 12 || day < 1 || day > 31) {
    return invalid('dayKey', {
      de: 'Datum liegt außerhalb des unterstützten Bereichs.',
      en: 'The date is outside the supported range.',
    });
  }
  // A day that a month does not have rolls over into the next one.
  return new Date(Date.UTC(year, month - 1, day)).getUTCDate() === day
    ? valid(dayKey)
    : invalid('dayKey', { de: 'Dieses Datum gibt es nicht.', en: 'This date does not exist.' });
}

/** The local midnights around a day. */
export function dayKeyBounds(dayKey: string): MsRange {
  const bounds = dayKeysToRange(dayKey, dayKey);
  if (bounds === null) throw new RangeError(`"${dayKey}" is no day`);
  return bounds;
}

export function validateRange(payload: unknown): ValidationResult<MsRange> {
  if (!isPlainObject(payload)) return invalid('range', NO_PERIOD);
  const fromMs = readInteger(payload['fromMs'], 0, MAX_MS);
  const toMs = readInteger(payload['toMs'], 0, MAX_MS);
  if (fromMs === undefined || toMs === undefined) {
    return invalid('range', {
      de: 'Zeitraum muss aus zwei Zeitpunkten bestehen.',
      en: 'A period must consist of two points in time.',
    });
  }
  if (fromMs >= toMs) return invalid('range', BEGIN_AFTER_END);
  if (toMs - fromMs > MAX_RANGE_DAYS * DAY_MS) return invalid('range', tf(PERIOD_TOO_LONG, MAX_RANGE_DAYS));
  return valid({ fromMs, toMs });
}

export function validateAgentUsageRequest(payload: unknown): ValidationResult<AgentUsageRequest> {
  const entries = fieldOf(payload, 'ranges');
  if (!Array.isArray(entries)) return invalid('ranges', NO_PERIOD);
  if (entries.length === 0 || entries.length > MAX_AGENT_USAGE_RANGES) {
    return invalid('ranges', {
      de: `Zwischen 1 und ${MAX_AGENT_USAGE_RANGES} Zeiträume angeben.`,
      en: `Give between 1 and ${MAX_AGENT_USAGE_RANGES} periods.`,
    });
  }
  const ranges = validateEach(entries, validateRange, 'ranges');
  if (!ranges.ok) return ranges;
  const fromMs = Math.min(...ranges.value.map((range) => range.fromMs));
  const toMs = Math.max(...ranges.value.map((range) => range.toMs));
  if (toMs - fromMs > MAX_AGENT_USAGE_DAYS * DAY_MS) {
    return invalid('ranges', {
      de: `Die Zeiträume dürfen zusammen höchstens ${MAX_AGENT_USAGE_DAYS} Tage umfassen.`,
      en: `The periods may cover at most ${MAX_AGENT_USAGE_DAYS} days together.`,
    });
  }

  const groupBy = fieldOf(payload, 'groupBy');
  if (!Array.isArray(groupBy) || groupBy.length === 0 || groupBy.length > AGENT_USAGE_DIMENSIONS.length) {
    return invalid('groupBy', { de: 'Keine Gruppierung angegeben.', en: 'No grouping given.' });
  }
  return groupBy.every(isDimension)
    ? valid({ ranges: ranges.value, groupBy: [...new Set(groupBy)] })
    : invalid('groupBy', { de: 'Unbekannte Gruppierung.', en: 'Unknown grouping.' });
}

export function validateActiveDaysRequest(payload: unknown): ValidationResult<readonly string[]> {
  const entries = fieldOf(payload, 'dayKeys');
  if (!Array.isArray(entries) || entries.length === 0) {
    return invalid('dayKeys', { de: 'Keine Tage angegeben.', en: 'No days given.' });
  }
  if (entries.length > MAX_ACTIVE_DAYS) {
    return invalid('dayKeys', {
      de: `Höchstens ${MAX_ACTIVE_DAYS} Tage auf einmal.`,
      en: `At most ${MAX_ACTIVE_DAYS} days at once.`,
    });
  }
  const dayKeys = validateEach(entries, validateDayKey, 'dayKeys');
  return dayKeys.ok ? valid([...new Set(dayKeys.value)]) : dayKeys;
}

export function validateAnalyticsRequest(payload: unknown): ValidationResult<AnalyticsRequest> {
  if (!isPlainObject(payload)) return invalid('range', NO_PERIOD);
  const from = validateDayKey(payload['fromDayKey']);
  if (!from.ok) return invalid('fromDayKey', from.error.message);
  const to = validateDayKey(payload['toDayKey']);
  if (!to.ok) return invalid('toDayKey', to.error.message);
  // Day keys sort like their dates.
  if (from.value > to.value) return invalid('range', BEGIN_AFTER_END);
  if (dayCount(from.value, to.value) > ANALYTICS_MAX_DAYS) {
    return invalid('range', tf(PERIOD_TOO_LONG, ANALYTICS_MAX_DAYS));
  }
  const { refresh } = payload;
  if (refresh !== undefined && typeof refresh !== 'boolean') {
    return invalid('refresh', {
      de: 'Ungültiger Wert für "Neu berechnen".',
      en: 'Invalid value for "Recalculate".',
    });
  }
  return valid({ fromDayKey: from.value, toDayKey: to.value, ...(refresh && { refresh }) });
}

export type ValidDeleteRequest =
  | { readonly scope: 'today' | 'all'; readonly notes: boolean }
  | { readonly scope: 'range'; readonly notes: boolean; readonly range: MsRange };

export function validateDeleteRequest(payload: unknown): ValidationResult<ValidDeleteRequest> {
  if (!isPlainObject(payload)) {
    return invalid('scope', { de: 'Kein Löschauftrag angegeben.', en: 'No deletion request given.' });
  }
  const asked = readString(payload['scope'], 16);
  const scope = DELETE_SCOPES.find((known) => known === asked);
  if (scope === undefined) {
    return invalid('scope', { de: 'Unbekannter Löschbereich.', en: 'Unknown deletion scope.' });
  }
  const { notes = false } = payload;
  if (typeof notes !== 'boolean') return invalid('notes', YES_OR_NO);
  if (scope !== 'range') return valid({ scope, notes });
  const range = validateRange(payload);
  return range.ok ? valid({ scope, notes, range: range.value }) : range;
}

/** The values of a list, or the first refusal under the list's own name. */
function validateEach<Value>(
  entries: readonly unknown[],
  validate: (entry: unknown) => ValidationResult<Value>,
  field: string,
): ValidationResult<readonly Value[]> {
  const values: Value[] = [];
  for (const entry of entries) {
    const result = validate(entry);
    if (!result.ok) return invalid(field, result.error.message);
    values.push(result.value);
  }
  return valid(values);
}

function isDimension(value: unknown): value is AgentUsageDimension {
  return AGENT_USAGE_DIMENSIONS.some((dimension) => dimension === value);
}
