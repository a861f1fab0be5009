import { MINUTE_MS } from '../base/time.js';
import type { SignalType } from '../model/signals.js';
import type { LocalCollectorId } from '../model/trackerErrors.js';
import {
  type BilingualText,
  dateTimeFormat,
  getFormatLocale,
  getLanguage,
  nameLocale,
  numberFormat,
  t,
  tf,
} from './texts.js';

/** Stands for a value that cannot be shown. */
const NOTHING = '–';

export type Currency = 'EUR' | 'USD';

let costCurrency: Currency = 'EUR';

/** Sets the sign of every cost: `USD`, else `EUR`. No amount is converted. */
export function setCostCurrency(currency: unknown): void {
  costCurrency = currency === 'USD' ? 'USD' : 'EUR';
}

/** The value with at most `digits` decimals, rounded half away from zero. */
export function formatNumber(value: number, digits = 0, useGrouping = true): string {
  if (!Number.isFinite(value)) {
    return NOTHING;
  }
  const factor = 10 ** digits;
  // A negative value that rounds to zero would keep its sign.
  const rounded = (Math.sign(value) * Math.round(Math.abs(value) * factor)) / factor || 0;
  return numberFormat({ maximumFractionDigits: digits, useGrouping }).format(rounded);
}

export function formatCount(count: number): string {
  return formatNumber(count);
}

/** A count before its words, for a sentence of one language: "1 Datei", "3 Dateien". */
export function formatCounted(count: number, one: string, many: string): string {
  return `${formatCount(count)} ${count === 1 ? one : many}`;
}

/** At most five characters for a narrow table head. */
export function formatCompactCount(count: number): string {
  return Math.abs(count) >= 10_000 && Number.isFinite(count)
    ? `${formatScaled(count / 1000, false)}k`
    : formatCount(count);
}

/** A share from 0 to 1 as a whole percentage. */
export function formatPercent(share: number): string {
  const format = numberFormat({ style: 'percent', maximumFractionDigits: 0 });
  if (!(Number.isFinite(share) && share > 0)) {
    return format.format(0);
  }
  const percentage = Math.min(Math.round(share * 100), 100);
  return percentage === 0 ? `< ${format.format(0.01)}` : format.format(percentage / 100);
}

export function formatBytes(bytes: number): string {
  if (!(Number.isFinite(bytes) && bytes >= 0)) {
    return NOTHING;
  }
  if (bytes < 1024) {
    return `${formatNumber(bytes, 0, false)} B`;
  }
  const [value, unit] = scale(bytes, 1024, ['kB', 'MB', 'GB', 'TB']);
  return `${formatScaled(value, false)} ${unit}`;
}

/** The shortest honest form of a token count: one tooltip may show hundreds and tens of millions side by side. */
export function formatTokens(tokens: number): string {
  if (!(Number.isFinite(tokens) && tokens >= 0)) {
    return NOTHING;
  }
  if (tokens < 1000) {
    return formatCount(tokens);
  }
  const [value, unit] = scale(tokens, 1000, [
    { de: ' Tsd.', en: 'k' },
    { de: ' Mio.', en: 'M' },
    { de: ' Mrd.', en: 'B' },
  ]);
  return formatScaled(value, true) + t(unit);
}

/** A count of AI credits, which are counted and not priced. */
export function formatCredits(credits: number | null): string {
  if (credits === null || !Number.isFinite(credits)) {
    return NOTHING;
  }
  if (credits > 0 && credits < 0.005) {
    return t({ de: '< 0,01 Credits', en: '< 0.01 credits' });
  }
  const count = formatNumber(credits, 2);
  return count === '1' ? t({ de: '1 Credit', en: '1 credit' }) : `${count} ${t({ de: 'Credits', en: 'credits' })}`;
}

export function formatCost(amount: number | null, currency: Currency = costCurrency): string {
  if (amount === null || !Number.isFinite(amount)) {
    return NOTHING;
  }
  if (amount > 0 && amount < 0.005) {
    return `< ${signedAmount(0.01, currency)}`;
  }
  const rounded = Math.round(Math.abs(amount) * 100) / 100;
  return (amount < 0 && rounded !== 0 ? '-' : '') + signedAmount(rounded, currency);
}

/** A length such as "12 s", "45 min" or "2 h 05 min". */
export function formatDuration(ms: number): string {
  if (!(Number.isFinite(ms) && ms > 0)) {
    return NOTHING;
  }
  if (ms < MINUTE_MS) {
    return `${Math.max(1, Math.round(ms / 1000))} s`;
  }
  const minutes = Math.round(ms / MINUTE_MS);
  return minutes < 60 ? `${minutes} min` : `${formatNumber(Math.floor(minutes / 60))} h ${twoDigits(minutes % 60)} min`;
}

/** The local time of day, such as "08:05" or "8:05 AM". */
export function formatClock(ms: number): string {
  return Number.isFinite(ms) ? clockText(ms) : NOTHING;
}

export function formatClockSeconds(ms: number): string {
  return Number.isFinite(ms) ? clockText(ms, { second: '2-digit' }) : NOTHING;
}

/** A clock text that depends on no date and no time zone. */
export function formatTimeOfDay(hours: number, minutes: number): string {
  const moment = Date.UTC(2026, 0, 1, Math.trunc(hours), Math.trunc(minutes));
  return clockText(moment, { timeZone: 'UTC' });
}

export function formatRange(beginMs: number, endMs: number | null): string {
  return endMs === null || !Number.isFinite(endMs)
    ? formatClock(beginMs)
    : `${formatClock(beginMs)}–${formatClock(endMs)}`;
}

export function formatDateDigits(ms: number, timeZone?: string): string {
  return dateTimeFormat({ day: '2-digit', month: '2-digit', year: 'numeric', ...(timeZone && { timeZone }) }).format(
    ms,
  );
}

export function formatDayMonthDigits(ms: number, timeZone?: string): string {
  return dateTimeFormat({ day: '2-digit', month: '2-digit', ...(timeZone && { timeZone }) }).format(ms);
}

export function formatDateTime(ms: number | null | undefined): string {
  return typeof ms === 'number' && Number.isFinite(ms) ? `${formatDateDigits(ms)} ${formatClock(ms)}` : NOTHING;
}

/** A day with its weekday, such as "Sonntag, 20.09.2026". */
export function formatDayLong(dayKey: string): string {
  const startMs = dayKeyToStartMs(dayKey);
  return startMs === null ? dayKey : `${weekdayName(new Date(startMs).getDay(), 'long')}, ${formatDateDigits(startMs)}`;
}

/** The name of a weekday, counted from 0 for Sunday, in the language of the texts. */
export function weekdayName(weekday: number, width: 'long' | 'short'): string {
  // 4 January 2026 was a Sunday.
  const moment = Date.UTC(2026, 0, 4 + (Math.trunc(weekday) % 7));
  const name = dateTimeFormat({ weekday: width, timeZone: 'UTC' }, nameLocale()).format(moment);
  return width === 'short' ? name.replace(/\.$/, '') : name;
}

/** The local day of a moment as `YYYY-MM-DD`. */
export function dayKeyOf(ms: number, otherwise = new Date(ms)): string {
  const date = Number.isFinite(ms) ? new Date(ms) : otherwise;
  const year = String(date.getFullYear()).padStart(4, '0');
  return `${year}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

export function todayKey(nowMs = Date.now()): string {
  return dayKeyOf(nowMs);
}

/** The local midnight that begins a day, or null for a text that is no day key. */
export function dayKeyToStartMs(dayKey: string | null | undefined): number | null {
  return midnightAfter(dayKey, 0);
}

/** The span of several local days, both named ones included. A day with a clock change has 23 or 25 hours. */
export function dayKeysToRange(
  firstKey: string | null | undefined,
  lastKey: string | null | undefined,
): { fromMs: number; toMs: number } | null {
  const fromMs = midnightAfter(firstKey, 0);
  const toMs = midnightAfter(lastKey, 1);
  return fromMs === null || toMs === null ? null : { fromMs, toMs };
}

/** The day that many days later, or earlier for a negative number. */
export function shiftDayKey(dayKey: string, days: number): string {
  const shiftedMs = midnightAfter(dayKey, Math.trunc(days));
  return shiftedMs === null ? dayKey : dayKeyOf(shiftedMs);
}

/** A table whose texts follow the language of the moment, although it is built only once. */
export function textTable<Key extends string>(
  texts: Readonly<Record<Key, BilingualText>>,
): Readonly<Record<Key, string>> {
  const table = Object.create(null);
  for (const [key, text] of Object.entries<BilingualText>(texts)) {
    Object.defineProperty(table, key, { enumerable: true, get: () => t(text) });
  }
  return Object.freeze(table);
}

export const SIGNAL_LABELS = textTable<SignalType>({
  'computer.active': { de: 'Rechner an', en: 'Computer on' },
  'user.active': { de: 'Benutzer aktiv', en: 'User active' },
  'session.locked': { de: 'Gesperrt', en: 'Locked' },
  'window.active': { de: 'Fenster', en: 'Window' },
  'file.changed': { de: 'Datei geändert', en: 'File changed' },
  'git.commit': { de: 'Commit', en: 'Commit' },
  'git.checkout': { de: 'Branchwechsel', en: 'Branch switch' },
  'git.event': { de: 'Git-Ereignis', en: 'Git event' },
  'agent.block': { de: 'Agent-Block', en: 'Agent block' },
  'audio.capture': { de: 'Mikrofon aktiv', en: 'Microphone active' },
  'wifi.connected': { de: 'WLAN verbunden', en: 'Wi-Fi connected' },
  'wifi.scan': { de: 'WLAN-Suche', en: 'Wi-Fi scan' },
  'ssh.session': { de: 'SSH-Sitzung', en: 'SSH session' },
  'tracker.paused': { de: 'novlet pausiert', en: 'novlet paused' },
  'tracker.error': { de: 'Aufzeichnungsfehler', en: 'Recording error' },
});

/** The names of the collectors of this machine, and of the parts of a remote host. */
export const COLLECTOR_LABELS = textTable<LocalCollectorId | 'sessions'>({
  config: { de: 'Konfiguration', en: 'Configuration' },
  computerActive: { de: 'Rechner an', en: 'Computer on' },
  userActive: { de: 'Benutzer aktiv', en: 'User active' },
  sessionLocked: { de: 'Sperren', en: 'Lock' },
  windows: { de: 'Fenster', en: 'Windows' },
  files: { de: 'Dateien', en: 'Files' },
  git: { de: 'Git', en: 'Git' },
  claude: { de: 'Claude Code', en: 'Claude Code' },
  codex: { de: 'Codex', en: 'Codex' },
  copilot: { de: 'Copilot', en: 'Copilot' },
  microphone: { de: 'Mikrofon', en: 'Microphone' },
  wifi: { de: 'WLAN', en: 'Wi-Fi' },
  sessions: { de: 'SSH-Sitzungen', en: 'SSH sessions' },
  api: { de: 'Localhost-API', en: 'Localhost API' },
  store: { de: 'Datenbank', en: 'Database' },
});

export const COLLECTOR_STATE_LABELS = textTable({
  ok: { de: 'läuft', en: 'running' },
  disabled: { de: 'ausgeschaltet', en: 'off' },
  error: { de: 'Fehler', en: 'error' },
  unsupported: { de: 'nicht unterstützt', en: 'not supported' },
  untested: { de: 'ungeprüft', en: 'untested' },
});

export function signalLabel(type: string): string {
  return labelIn(SIGNAL_LABELS, type);
}

export function collectorStateLabel(state: string): string {
  return labelIn(COLLECTOR_STATE_LABELS, state);
}

/** The display name of a collector; a remote host is named by its id. */
export function collectorLabel(collector: string): string {
  const remote = /^remote:([a-z0-9-]+)(?::(git|claude|codex|copilot|sessions|files))?$/.exec(collector);
  if (remote === null) {
    return labelIn(COLLECTOR_LABELS, collector);
  }
  const [, hostId = '', part] = remote;
  const host = tf({ de: (id: string) => `Rechner ${id}`, en: (id: string) => `Computer ${id}` }, hostId);
  return part === undefined ? host : `${host} – ${labelIn(COLLECTOR_LABELS, part)}`;
}

/** The sentence beside a state that is not `ok`: a limit of the platform is not a fault of the user. */
export function collectorStateExplanation(state: string, platform: string, collector: string): string {
  switch (state) {
    case 'untested':
      return platform === 'darwin' && collector === 'windows'
        ? t({
            de: 'Auf macOS nicht geprüft: ohne Bildschirmaufnahme-Berechtigung bleiben Fenstertitel leer.',
            en: 'Not tested on macOS: without the screen recording permission, window titles stay empty.',
          })
        : t({
            de: 'Auf dieser Plattform nicht geprüft. Aufzeichnung läuft, kann aber unvollständig sein.',
            en: 'Not tested on this platform. Recording runs but may be incomplete.',
          });
    case 'unsupported':
      return platform === 'linux' && collector === 'windows'
        ? t({
            de: 'Unter Wayland liefert das System kein aktives Fenster. Nur X11 wird unterstützt.',
            en: 'Under Wayland the system reports no active window. Only X11 is supported.',
          })
        : t({
            de: 'Diese Plattform liefert die nötigen Angaben nicht.',
            en: 'This platform does not provide the information needed.',
          });
    case 'disabled':
      return t({
        de: 'In den Einstellungen ausgeschaltet oder pausiert.',
        en: 'Turned off or paused in the settings.',
      });
    case 'error':
      return t({
        de: 'Die Quelle kann derzeit nicht arbeiten. Details stehen daneben.',
        en: 'The source cannot work right now. The details are next to it.',
      });
    default:
      return '';
  }
}

function labelIn(table: Readonly<Record<string, string>>, key: string): string {
  return table[key] ?? key;
}

/** Divides by `step` once and then until the value fits its unit or the units end. */
function scale<Unit>(value: number, step: number, units: readonly [Unit, ...Unit[]]): [number, Unit] {
  let [unit] = units;
  let scaled = value / step;
  for (const next of units.slice(1)) {
    if (scaled < step) {
      break;
    }
    scaled /= step;
    unit = next;
  }
  return [scaled, unit];
}

/** One decimal below 100 and none from there on. */
function formatScaled(value: number, useGrouping: boolean): string {
  return formatNumber(value, Math.abs(value) < 100 ? 1 : 0, useGrouping);
}

function signedAmount(amount: number, currency: Currency): string {
  const text = numberFormat({ minimumFractionDigits: 2, maximumFractionDigits: 2 }).format(amount);
  if (getLanguage() === 'en') {
    return (currency === 'USD' ? '$' : '€') + text;
  }
  return currency === 'USD' ? `$ ${text}` : `${text} €`;
}

/** A time never breaks between its figures and an "AM". */
function clockText(ms: number, more?: Intl.DateTimeFormatOptions): string {
  return dateTimeFormat({ hour: hourForm(), minute: '2-digit', ...more })
    .format(ms)
    .replace(/\s/g, '\u00a0');
}

let knownHourForm: { locale: string; form: 'numeric' | '2-digit' } | null = null;

/** Regions with a 12-hour clock do not pad the hour. Asking a formatter costs five times as much as formatting. */
function hourForm(): 'numeric' | '2-digit' {
  const locale = getFormatLocale();
  if (knownHourForm?.locale !== locale) {
    const cycle = dateTimeFormat({ hour: 'numeric' }).resolvedOptions().hourCycle;
    knownHourForm = { locale, form: cycle === 'h11' || cycle === 'h12' ? 'numeric' : '2-digit' };
  }
  return knownHourForm.form;
}

/** The local midnight `days` calendar days after the one that begins a day, or null for a text that is no day key. */
function midnightAfter(dayKey: string | null | undefined, days: number): number | null {
  const match = /^(\d{4})-(\d{2})-(\d{2})$/.exec(dayKey ?? '');
  if (match === null) {
    return null;
  }
  const date = new Date(2000, 0, 1);
  // The constructor would read a year below 100 as one of the 20th century.
  date.setFullYear(Number(match[1]), Number(match[2]) - 1, Number(match[3]) + days);
  const ms = date.getTime();
  return Number.isNaN(ms) ? null : ms;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
