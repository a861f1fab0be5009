import { FileChangeAggregator } from '../src/core/files/fileChangeAggregator.js';
import { ForegroundTracker } from '../src/core/foreground/foregroundTracker.js';
import { AudioCaptureTracker } from '../src/core/microphone/audioCaptureTracker.js';
import { ComputerActiveTracker } from '../src/core/presence/computerActiveTracker.js';
import { SessionLockedTracker } from '../src/core/presence/sessionLockedTracker.js';
import { UserActiveTracker } from '../src/core/presence/userActiveTracker.js';
import type { FileChangeEvent } from '../src/core/providers/ports.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { WifiTracker } from '../src/core/wlan/wifiTracker.js';
import { compileExclusions, DEFAULT_EXCLUSIONS } from '../src/shared/config/exclusions.js';
import { FakeClock } from '../src/shared/model/clock.js';
import { measureMs, printFigure, printRatio } from '../test/support/benchmark.js';

const HOUR_MS = 3_600_000;
const WORK_MS = 10 * HOUR_MS;

// One window an hour for ten hours, then nobody until the next morning.
const rarely = await recordDay({ pollMs: 8000 });
const often = await recordDay({ pollMs: 2000 });
printFigure(
  `${often.rows} rows for a quiet day in ${often.polls} polls`,
  often.rows / rarely.rows,
  `times those of ${rarely.polls} polls`,
  1,
);
printFigure(`${often.writes} writes for them`, often.writes / often.polls, 'times the polls', 1);

for (const [name, distinct] of [
  ['a build', 100_000],
  ['saves of 150 files', 150],
] as const) {
  const events = changes(500_000, distinct);
  const baselineMs = measureMs(() => countPlainly(events));
  printRatio(
    `500,000 file events of ${name}`,
    measureMs(() => aggregate(events)),
    'counting them in a map',
    baselineMs,
    8,
  );
}

/** Drives all interval trackers through 24 hours as the runtime does. */
async function recordDay({ pollMs }: { readonly pollMs: number }) {
  const store = SqliteStore.open(':memory:');
  const clock = new FakeClock(0);
  const exclusions = compileExclusions(DEFAULT_EXCLUSIONS);
  const status = () => ({ status: 'ok' }) as const;
  const common = { store, clock };
  const computer = new ComputerActiveTracker({ ...common, heartbeatSec: 30, getUptimeSec: () => 0, platform: 'linux' });
  const user = new UserActiveTracker({ ...common, idleThresholdSec: 300, pollSec: pollMs / 1000 });
  const session = new SessionLockedTracker(common);
  const foreground = new ForegroundTracker({
    ...common,
    exclusions,
    minSegmentSec: 30,
    mergeGapSec: 5,
    recordTitles: true,
  });
  const nobodyListens = { listCapturing: async () => [], status };
  const microphone = new AudioCaptureTracker({ ...common, exclusions, provider: nobodyListens });
  const home = { current: async () => ({ ssid: 'Home' }), scan: async () => [], status };
  const wifi = new WifiTracker({ ...common, provider: home, recordNearby: false });

  computer.start();
  user.start();
  let polls = 0;
  for (let nowMs = 0; nowMs < 24 * HOUR_MS; nowMs += pollMs) {
    clock.set(nowMs);
    polls += 1;
    user.poll(Math.max(0, nowMs - WORK_MS) / 1000, false);
    session.poll(false);
    const title = `Window ${Math.floor(nowMs / HOUR_MS)}`;
    const window = { processId: 7, processName: 'editor', path: '/usr/bin/editor', title };
    await foreground.sampleFrom(async () => window, { userActive: user.isActive(), locked: session.isLocked });
    await microphone.poll();
    if (nowMs % 24_000 === 0) computer.heartbeat();
    if (nowMs % 64_000 === 0) await wifi.poll();
  }
  const result = { polls, rows: store.count(), writes: store.writeCount };
  store.close();
  return result;
}

function changes(count: number, distinct: number): FileChangeEvent[] {
  return Array.from({ length: count }, (_, index) => {
    const file = index % distinct;
    return {
      path: `/work/app/lib/${file % 500}/dist/${file}.js`,
      kind: 'update',
      atMs: index % 60_000,
      root: '/work/app',
    };
  });
}

function aggregate(events: readonly FileChangeEvent[]): void {
  const store = SqliteStore.open(':memory:');
  const aggregator = new FileChangeAggregator({ store, bucketMinutes: 5, burstThreshold: 200 });
  for (let at = 0; at < events.length; at += 1000) aggregator.add(events.slice(at, at + 1000));
  aggregator.flush(60_000);
  if (aggregator.pendingBucketCount !== 1) throw new Error('the events lie in one bucket');
  store.close();
}

function countPlainly(events: readonly FileChangeEvent[]): number {
  const counts = new Map<string, number>();
  for (const { path } of events) counts.set(path, (counts.get(path) ?? 0) + 1);
  return counts.size;
}
