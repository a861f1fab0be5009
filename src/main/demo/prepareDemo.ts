import { rmSync } from 'node:fs';
import path from 'node:path';
import type { DemoOptions } from '../../core/demo/launch.js';
import { type DemoSeed, seedDatabase } from '../../core/demo/seedDemo.js';
import { withDemoRemoteHosts } from '../../core/demo/startConfig.js';
import { formatFields } from '../../core/log/logFields.js';
import type { TrackerLog } from '../../core/log/processLog.js';
import { say } from '../../core/log/say.js';
import { DATABASE_FILE_NAME, type TrackerRuntimeOptions } from '../../core/runtime/runtimeOptions.js';
import type { UiDemo } from '../../shared/bridge/status.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import { getLanguage } from '../../shared/i18n/texts.js';
import { USER_DATA_FOLDER_DEMO } from '../userDataFolder.js';

/** The demo's flags, with the folder of its data found. */
export interface DemoStart extends DemoOptions {
  readonly demoDir: string;
}

export interface PreparedDemo {
  /** What makes a runtime show the seeded days and record nothing. */
  readonly runtime: Required<Pick<TrackerRuntimeOptions, 'config' | 'demo'>>;
  readonly window: UiDemo;
}

/** Replaces the database of the last demo, with all that was noted in it, by the days as their files are now. */
export async function prepareDemo(
  userDataPath: string,
  start: DemoStart,
  config: TrackerConfig,
  log: Pick<TrackerLog, 'write'>,
): Promise<PreparedDemo> {
  // One slip in the wiring would cost somebody their recordings.
  if (path.basename(userDataPath) !== USER_DATA_FOLDER_DEMO) throw new Error("this is not the demo's data folder");
  const databasePath = path.join(userDataPath, DATABASE_FILE_NAME);
  for (const suffix of ['', '-wal', '-shm']) {
    // Retries are only made for a removal that is recursive.
    rmSync(databasePath + suffix, { force: true, recursive: true, maxRetries: 5, retryDelay: 100 });
  }
  const { anchor, demoDir } = start;
  const seed = await seedDatabase(databasePath, { demoDir, anchor, language: start.language ?? getLanguage() });
  log.write('info', 'demo', formatFields({ anchor, days: seed.days.length, repositories: seed.repositories.length }));
  say(
    `demo: seeded ${seed.days.length} days around ${anchor} into ${databasePath}; ` +
      'no collector, retention, backup, update or telemetry runs.',
  );
  return demoOfSeed(seed, start, config);
}

export function demoOfSeed(
  { days, device, remoteHosts, repositories }: DemoSeed,
  { anchor, display }: Pick<DemoOptions, 'anchor' | 'display'>,
  config: TrackerConfig,
): PreparedDemo {
  return {
    runtime: { config: withDemoRemoteHosts(config, remoteHosts), demo: { repositories, deviceName: device } },
    window: { anchor, days, display },
  };
}
