import type { TrackerConfig } from '../../shared/config/schema.js';
import {
  countBucketOf,
  type EventAttributes,
  MAX_REPORTED_RETENTION_DAYS,
  RECORDING_SWITCHES,
  uptimeBucketOf,
} from './catalogue.js';

/** What the daily event tells beside the configuration. */
export interface DailyFacts {
  readonly autostart: boolean;
  readonly paused: boolean;
  readonly pairedClients: number;
  readonly uptimeSec: number;
}

export function dailyAttributes(config: TrackerConfig, facts: DailyFacts): EventAttributes<'app_daily'> {
  return {
    ...switchesOf(config),
    autostart: facts.autostart,
    paused: facts.paused,
    remote_hosts: countBucketOf(config.remote.hosts.length),
    paired_clients: countBucketOf(facts.pairedClients),
    retention_days: Math.min(MAX_REPORTED_RETENTION_DAYS, Math.max(1, Math.round(config.retentionDays))),
    theme: config.ui.theme,
    uptime_hours: uptimeBucketOf(facts.uptimeSec),
  };
}

/** The switches that differ, each with its new state. */
export function featureToggles(before: TrackerConfig, after: TrackerConfig): EventAttributes<'feature_toggled'>[] {
  const [was, is] = [switchesOf(before), switchesOf(after)];
  return RECORDING_SWITCHES.filter((feature) => was[feature] !== is[feature]).map((feature) => ({
    feature,
    enabled: is[feature],
  }));
}

function switchesOf(config: TrackerConfig): Record<(typeof RECORDING_SWITCHES)[number], boolean> {
  return {
    windows: config.windows.enabled,
    files: config.files.enabled,
    git: config.git.enabled,
    claude: config.claude.enabled,
    codex: config.codex.enabled,
    copilot: config.copilot.enabled,
    microphone: config.microphone.enabled,
    wifi: config.wifi.enabled,
    wifi_nearby: config.wifi.recordNearby,
    api: config.api.enabled,
  };
}
