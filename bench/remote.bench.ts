import path from 'node:path';
import { RemoteFilePoller } from '../src/core/remote/files/filePoller.js';
import { RemoteHostUnit } from '../src/core/remote/host/remoteHostUnit.js';
import { RemoteFs } from '../src/core/remote/remoteFs.js';
import { RemoteSessionStates, remoteAgentSessions } from '../src/core/remote/remoteSessions.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { FrameReader } from '../src/platform/ssh/framing.js';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../src/shared/base/time.js';
import { RemoteHostSchema } from '../src/shared/config/remoteHosts.js';
import { FakeClock, systemClock } from '../src/shared/model/clock.js';
import { measureMs, printFigure, printRatio } from '../test/support/benchmark.js';
import { RemoteMachine } from '../test/support/remoteMachine.js';
import { benchFolder } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const MIB = 1024 * 1024;
const BEGIN_MS = Date.UTC(2026, 0, 1, 8);

// First, while the process has no memory to spare from the others.
await onMachine(importHistory);
findFrames();
readDay();
await listManyEntries();
await onMachine(pollIdleHost);
await onMachine(pollQuietFolders);

async function onMachine(measure: (machine: RemoteMachine, store: SqliteStore) => Promise<void>): Promise<void> {
  const machine = new RemoteMachine(benchFolder());
  const store = SqliteStore.open(path.join(machine.folder, 'signals.sqlite'));
  try {
    await measure(machine, store);
  } finally {
    machine.close();
    store.close();
  }
}

function findFrames(): void {
  const nonce = 'ab'.repeat(12);
  const stream = Buffer.concat([Buffer.alloc(16 * MIB, 'x\x1e'), Buffer.from(`\x1e${nonce} 0 \x1e\n`)]);
  for (const chunkBytes of [32 * 1024, 64 * 1024]) {
    const ms = measureMs(() => {
      const reader = new FrameReader();
      reader.begin(nonce);
      for (let at = 0; at < stream.length; at += chunkBytes) reader.push(stream.subarray(at, at + chunkBytes));
    });
    printRatio(`An answer of 16 MiB in chunks of ${chunkBytes / 1024} KiB`, ms, 'the 100 ms allowed', 100, 1);
  }
}

function readDay(): void {
  const store = SqliteStore.open(':memory:');
  for (let session = 0; session < 5_000; session++) {
    const times = Array.from({ length: 200 }, (_, turn) => BEGIN_MS + session * HOUR_MS + turn * MINUTE_MS);
    store.kvSet(`remote.lab.claude.session.s${session}`, { messageTimes: times, promptTimes: times });
    store.kvSet(`remote.lab.claude.tail./home/k/s${session}.jsonl`, {});
  }
  const stored = new RemoteSessionStates(store);
  const read = () => remoteAgentSessions(stored, { blockGapMinutes: 30 }, BEGIN_MS + DAY_MS, BEGIN_MS + 2 * DAY_MS);
  read();
  printRatio('A day among 5,000 remote sessions, read again', measureMs(read), 'the 10 ms allowed', 10, 1);
  const afterWrite = () => {
    store.kvSet('other', 1);
    read();
  };
  printRatio('The same after a write', measureMs(afterWrite), 'the 50 ms allowed', 50, 1);
  store.close();
}

async function listManyEntries(): Promise<void> {
  const records = Array.from({ length: 500 }, (_, project) => [
    `d\t4096\t1800000000.5\tproject-${project}\0`,
    ...Array.from({ length: 99 }, (_, at) => `f\t1234\t1800000000.123456789\tproject-${project}/session-${at}.jsonl\0`),
  ]);
  const stdout = Buffer.from(`OK\n${records.flat().join('')}`);
  const fs = new RemoteFs({ exec: async () => ({ stdout, stderr: '', exitCode: 0 }) }, { home: () => '/home/k' });
  const ms = await longestStallMs(() => fs.prefetch('~/projects', { maxDepth: 4, includeDirectories: true }));
  printRatio('The longest stall in a listing of 50,000 entries', ms, 'the 150 ms allowed', 150, 1);
}

async function importHistory(machine: RemoteMachine, store: SqliteStore): Promise<void> {
  for (let session = 0; session < 100; session++) {
    for (let turn = 0; turn < 256; turn++) {
      machine.talk(`s${session}`, BEGIN_MS + session * DAY_MS + turn * MINUTE_MS, 'word '.repeat(4096));
    }
  }
  const unit = hostUnit(machine, store);
  const before = process.memoryUsage.rss();
  let most = before;
  let bytes = 0;
  const timer = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 100);
  const ms = await longestStallMs(async () => {
    bytes = (await unit.scanClaude()).claude?.bytesRead ?? 0;
  });
  clearInterval(timer);
  const what = `importing ${Math.round(bytes / MIB)} MB with ${Math.round((most - before) / MIB)} MB more memory`;
  printRatio(`The longest stall while ${what}`, ms, 'the 50 ms allowed', 50, 1);
}

async function pollIdleHost(machine: RemoteMachine, store: SqliteStore): Promise<void> {
  for (let session = 0; session < 2_000; session++) {
    // Without a byte in them, taking them in costs no request.
    machine.append(`.claude/projects/app/s${session}.jsonl`, '');
    machine.append(`.claude/projects/app/s${session}/tool-results/output`);
  }
  for (let repo = 0; repo < 200; repo++) machine.append(`src/r${repo}/.git/logs/HEAD`, '');
  const shell = machine.shell();
  const unit = hostUnit(machine, store, shell);
  const round = () =>
    Promise.all([unit.pollGit(), unit.scanClaude(), unit.scanCodex(), unit.scanCopilot(), unit.pollSessions()]);
  await round();
  const { generation } = store;
  shell.scripts.length = 0;
  await round();
  const what = 'A round over 2,000 unchanged transcripts and 200 repositories';
  printFigure(what, shell.scripts.length, 'requests', 10);
  printFigure(what, store.generation - generation, 'writes', 0);
}

async function pollQuietFolders(machine: RemoteMachine, store: SqliteStore): Promise<void> {
  const roots = Array.from({ length: 10 }, (_, at) => path.dirname(machine.append(`folder-${at}/file`, 'x', BEGIN_MS)));
  store.kvSet('files.state', {
    watermarks: Object.fromEntries(roots.map((root) => [root, Date.now()])),
    seen: Object.fromEntries(Array.from({ length: 5_000 }, (_, at) => [`${roots[0]}/${at}`, Date.now() + DAY_MS])),
  });
  const clock = new FakeClock();
  const poller = new RemoteFilePoller({ executor: machine.shell(), store, clock, roots, excludeGlobs: [] });
  const { generation } = store;
  for (let poll = 0; poll < 60; poll++) {
    await poller.poll(() => {});
    clock.advance(MINUTE_MS);
  }
  printFigure('60 polls of 10 folders without a change', store.generation - generation, 'writes', 6);
}

function hostUnit(machine: RemoteMachine, store: SqliteStore, shell = machine.shell()): RemoteHostUnit {
  const config = RemoteHostSchema.parse({ id: 'lab', sshAlias: 'lab', label: 'Lab', git: { roots: ['~/src'] } });
  return new RemoteHostUnit({ config, store, clock: systemClock, shell });
}
