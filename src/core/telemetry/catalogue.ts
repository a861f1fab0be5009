// Everything that usage data can say. No field holds free text, so nothing that was typed or recorded can leave the
// machine, whatever a caller hands over. The technical notes of the privacy card tell the user the same list.
import { z } from 'zod';

export const TELEMETRY_CHANNELS = ['stable', 'preview', 'dev'] as const;
export const TELEMETRY_PLATFORMS = ['win32', 'darwin', 'linux'] as const;
export const TELEMETRY_ARCHES = ['x64', 'arm64', 'other'] as const;
export const TELEMETRY_LANGUAGES = ['de', 'en'] as const;
export const TELEMETRY_THEMES = ['system', 'light', 'dark'] as const;
export const COUNT_BUCKETS = ['0', '1', '2-5', '6+'] as const;
/** In hours. */
export const UPTIME_BUCKETS = ['0-1', '1-8', '8-24', '24-72', '72+'] as const;
export const UPDATE_PHASES = ['ready', 'error', 'applied'] as const;
export const PAIRING_ACTIONS = ['created', 'revoked'] as const;
export const PROCESS_KINDS = ['renderer', 'child'] as const;

/** The switches that stand in the configuration. */
export const RECORDING_SWITCHES = [
  'windows',
  'files',
  'git',
  'claude',
  'codex',
  'copilot',
  'microphone',
  'wifi',
  'wifi_nearby',
  'api',
] as const;

export const TELEMETRY_FEATURES = [...RECORDING_SWITCHES, 'autostart'] as const;

export const TELEMETRY_COLLECTORS = [
  'config',
  'store',
  'userActive',
  'computerActive',
  'windows',
  'files',
  'git',
  'claude',
  'codex',
  'copilot',
  'microphone',
  'wifi',
  'api',
  'remote',
  'other',
] as const;

/** A copy on purpose: a new code of the tracker is sent only once somebody has put it here. */
export const TELEMETRY_ERROR_CODES = [
  'invalid_config',
  'database_locked',
  'database_recovered',
  'integrity_check_failed',
  'integrity_check_unfinished',
  'backup_failed',
  'prune_failed',
  'checkpoint_failed',
  'heartbeat_failed',
  'idle_poll_failed',
  'power_event_failed',
  'window_poll_failed',
  'watch_failed',
  'aggregate_failed',
  'flush_failed',
  'discover_failed',
  'poll_failed',
  'scan_failed',
  'git_unavailable',
  'listen_failed',
  'ssh_auth',
  'ssh_hostKey',
  'ssh_network',
  'ssh_config',
  'ssh_unknown',
  'other',
] as const;

export const PROCESS_GONE_REASONS = [
  'abnormal-exit',
  'killed',
  'crashed',
  'oom',
  'launch-failed',
  'integrity-failure',
  'memory-eviction',
  'other',
] as const;

export const MAX_REPORTED_RETENTION_DAYS = 3650;

/** What every event carries. The service adds them; a call site never does. */
export const CommonFieldsSchema = z.strictObject({
  channel: z.enum(TELEMETRY_CHANNELS),
  platform: z.enum(TELEMETRY_PLATFORMS),
  arch: z.enum(TELEMETRY_ARCHES),
  language: z.enum(TELEMETRY_LANGUAGES),
});

export const COMMON_FIELD_NAMES: readonly string[] = Object.keys(CommonFieldsSchema.shape);

export const TELEMETRY_EVENTS = {
  app_started: z.strictObject({ first_run_after_install: z.boolean(), os_major: z.int().min(1).max(99).optional() }),
  app_daily: z.strictObject({
    windows: z.boolean(),
    files: z.boolean(),
    git: z.boolean(),
    claude: z.boolean(),
    codex: z.boolean(),
    copilot: z.boolean(),
    microphone: z.boolean(),
    wifi: z.boolean(),
    wifi_nearby: z.boolean(),
    api: z.boolean(),
    autostart: z.boolean(),
    paused: z.boolean(),
    remote_hosts: z.enum(COUNT_BUCKETS),
    paired_clients: z.enum(COUNT_BUCKETS),
    retention_days: z.int().min(1).max(MAX_REPORTED_RETENTION_DAYS),
    theme: z.enum(TELEMETRY_THEMES),
    uptime_hours: z.enum(UPTIME_BUCKETS),
  }),
  telemetry_enabled: z.strictObject({}),
  feature_toggled: z.strictObject({ feature: z.enum(TELEMETRY_FEATURES), enabled: z.boolean() }),
  pairing_changed: z.strictObject({ action: z.enum(PAIRING_ACTIONS) }),
  update: z.strictObject({ phase: z.enum(UPDATE_PHASES) }),
  collector_error: z.strictObject({ collector: z.enum(TELEMETRY_COLLECTORS), code: z.enum(TELEMETRY_ERROR_CODES) }),
  process_gone: z.strictObject({ kind: z.enum(PROCESS_KINDS), reason: z.enum(PROCESS_GONE_REASONS) }),
};

export type TelemetryEventName = keyof typeof TELEMETRY_EVENTS;
export type EventAttributes<Name extends TelemetryEventName> = z.infer<(typeof TELEMETRY_EVENTS)[Name]>;

export const TELEMETRY_EVENT_NAMES = Object.keys(TELEMETRY_EVENTS) as readonly TelemetryEventName[];

/** An event that may leave. */
export interface TelemetryEvent {
  readonly name: TelemetryEventName;
  readonly attributes: Readonly<Record<string, string | number | boolean>>;
}

export type EventVerdict =
  | ({ readonly ok: true } & TelemetryEvent)
  | { readonly ok: false; readonly reason: 'unknown_event' | 'invalid_attributes' };

/** One wrong, missing or unlisted field fails the whole event. What passes is a fresh record. Never throws. */
export function validateEvent(name: unknown, attributes: unknown, common: unknown): EventVerdict {
  const known = memberOf(TELEMETRY_EVENT_NAMES, name);
  if (known === undefined) return { ok: false, reason: 'unknown_event' };
  try {
    const fields = { ...CommonFieldsSchema.parse(common), ...TELEMETRY_EVENTS[known].parse(attributes ?? {}) };
    const present = Object.entries(fields).filter(([, value]) => value !== undefined);
    return { ok: true, name: known, attributes: Object.fromEntries(present) };
  } catch {
    return { ok: false, reason: 'invalid_attributes' };
  }
}

export function eventFieldNames(name: TelemetryEventName): readonly string[] {
  return Object.keys(TELEMETRY_EVENTS[name].shape);
}

export function countBucketOf(count: number): (typeof COUNT_BUCKETS)[number] {
  if (!Number.isFinite(count) || count <= 0) return '0';
  if (count < 2) return '1';
  return count <= 5 ? '2-5' : '6+';
}

export function uptimeBucketOf(seconds: number): (typeof UPTIME_BUCKETS)[number] {
  const hours = Number.isFinite(seconds) ? seconds / 3600 : 0;
  if (hours < 1) return '0-1';
  if (hours < 8) return '1-8';
  if (hours < 24) return '8-24';
  return hours < 72 ? '24-72' : '72+';
}

/** The id of a remote host comes from its SSH alias, so all of them are one. */
export function collectorOf(collector: string): (typeof TELEMETRY_COLLECTORS)[number] {
  return collector.startsWith('remote:') ? 'remote' : (memberOf(TELEMETRY_COLLECTORS, collector) ?? 'other');
}

export function errorCodeOf(code: string): (typeof TELEMETRY_ERROR_CODES)[number] {
  return memberOf(TELEMETRY_ERROR_CODES, code) ?? 'other';
}

/** A clean exit is nothing to report. */
export function processGoneReasonOf(reason: string): (typeof PROCESS_GONE_REASONS)[number] | undefined {
  return reason === 'clean-exit' ? undefined : (memberOf(PROCESS_GONE_REASONS, reason) ?? 'other');
}

export function archOf(arch: string): (typeof TELEMETRY_ARCHES)[number] {
  return memberOf(TELEMETRY_ARCHES, arch) ?? 'other';
}

/** Windows 11 still calls its kernel 10. */
const FIRST_BUILD_OF_WINDOWS_11 = 22_000;

/** The major version of Windows or of the Darwin kernel, from the kernel's release text. */
export function osMajorOf(platform: string, release: string): number | undefined {
  const [major = Number.NaN, , build = Number.NaN] = release.split('.').map((piece) => Number.parseInt(piece, 10));
  if (Number.isNaN(major)) return undefined;
  if (platform === 'win32') return major === 10 && build >= FIRST_BUILD_OF_WINDOWS_11 ? 11 : major;
  return platform === 'darwin' && major >= 1 && major <= 99 ? major : undefined;
}

function memberOf<Member>(set: readonly Member[], value: unknown): Member | undefined {
  return set.find((member) => member === value);
}
