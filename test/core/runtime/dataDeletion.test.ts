import assert from 'node:assert/strict';
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { remoteSourcesInKv } from '../../../src/core/runtime/dataDeletion.js';
import type { TrackerRuntime } from '../../../src/core/runtime/trackerRuntime.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { quarantineDirName } from '../../../src/core/store/recovery.js';
import { SIGNAL_TYPES, type SignalType } from '../../../src/shared/model/signals.js';
import { GitRepo } from '../../support/gitRepo.js';
import { note, signal } from '../../support/signals.js';
import { holdDatabase, rows, START_MS, TestMachine, window } from './machine.js';

const HOUR_MS = 3_600_000;

/** A transcript of Claude Code below the folder, and the configuration that reads it. */
function transcripts(machine: TestMachine) {
  const projectsDir = path.join(machine.userDataPath, 'projects');
  const file = path.join(projectsDir, 'shop', 'session.jsonl');
  mkdirSync(path.dirname(file), { recursive: true });
  const prompt = (atMs: number) => {
    const message = { type: 'user', timestamp: new Date(atMs), cwd: '/work/shop', message: { content: 'next' } };
    appendFileSync(file, `${JSON.stringify(message)}\n`);
  };
  return { prompt, config: { claude: { projectsDir, blockGapMinutes: 600 } } };
}

/** When an interval of the type is open in memory; null for points, and for what is read from files and repositories. */
const OPEN_WHILE: Readonly<Record<SignalType, keyof typeof SITUATIONS | null>> = {
  'computer.active': 'working',
  'user.active': 'working',
  'session.locked': 'locked',
  'window.active': 'working',
  'file.changed': 'working',
  'git.commit': null,
  'git.checkout': null,
  'git.event': null,
  'agent.block': null,
  'audio.capture': 'working',
  'wifi.connected': 'working',
  'wifi.scan': null,
  'ssh.session': null,
  'tracker.paused': 'paused',
  'tracker.error': 'failing',
};

const SITUATIONS = {
  working: (machine: TestMachine) => {
    machine.capturing = [{ processName: 'meet' }];
  },
  locked: (machine: TestMachine) => {
    machine.locked = true;
  },
  paused: (_machine: TestMachine, runtime: TrackerRuntime) => runtime.pause(null),
  failing: (machine: TestMachine) => {
    machine.windowFailure = new Error('no display');
  },
};

test('nothing that is open brings its deleted begin back', async (t) => {
  for (const [situation, begin] of Object.entries(SITUATIONS)) {
    for (const kind of ['range', 'everything'] as const) {
      await t.test(`${kind} while ${situation}`, async (inner) => {
        const machine = new TestMachine(inner);
        const runtime = await machine.start({ config: { files: { enabled: true, includeFolders: ['/work'] } } });
        const changeFile = () => {
          const change = { root: '/work', path: '/work/a', kind: 'update', atMs: machine.clock.now() } as const;
          for (const tell of machine.watchers) tell([change]);
        };
        const missingIn = (fromMs: number, toMs: number) => {
          const counts = runtime.countsInRange(fromMs, toMs);
          return SIGNAL_TYPES.filter((type) => OPEN_WHILE[type] === situation && !counts.has(type));
        };
        begin(machine, runtime);
        await machine.pass(20);
        changeFile();
        await machine.pass(20);
        const endMs = kind === 'range' ? START_MS + 30_000 : machine.clock.now();
        assert.deepEqual(missingIn(START_MS, endMs), []);

        await machine.end(kind === 'range' ? runtime.deleteRange(START_MS, endMs) : runtime.wipeAll());
        await machine.pass(1);
        changeFile();
        await machine.pass(90);
        assert.deepEqual([...runtime.countsInRange(0, endMs)], []);
        assert.deepEqual(missingIn(endMs, machine.clock.now()), []);
      });
    }
  }
});

test('a deleted range stays deleted: open tracks go on behind it and sessions lose only their part', async (t) => {
  const machine = new TestMachine(t);
  const { prompt, config } = transcripts(machine);
  for (const hours of [-3, -2, -1]) prompt(START_MS + hours * HOUR_MS);
  const runtime = await machine.start({ config });
  await machine.pass(120);
  runtime.store.upsert(signal({ id: 'reaches in', beginMs: START_MS - 4 * HOUR_MS, endMs: START_MS }));
  runtime.store.upsert(signal({ id: 'nas|row', beginMs: START_MS - 1.5 * HOUR_MS, source: 'nas' }));
  runtime.store.saveNote(note({ id: 'inside', time: START_MS }));
  runtime.store.saveNote(note({ id: 'before', time: START_MS - 3 * HOUR_MS }));

  const result = await machine.end(runtime.deleteRange(START_MS - 2.5 * HOUR_MS, START_MS + 60_000, true));
  assert.equal(result.deletedNotes, 1);
  assert.equal(result.deletedBackups, 1);
  assert.notEqual(runtime.latestBackup(), null);
  await machine.pass(120);
  await runtime.runPendingNow();

  assert.equal(runtime.store.get('reaches in'), null);
  assert.equal(runtime.store.get('nas|row'), null);
  for (const type of ['computer.active', 'user.active', 'window.active'] as const) {
    assert.deepEqual(rows(runtime, type), ['60-240'], type);
  }
  assert.deepEqual(rows(runtime, 'agent.block'), ['-10800--10799.999']);

  // The transcript is read from its start once more, as after the loss of its position.
  for (const key of runtime.store.kvKeys('claude.')) {
    if (!key.endsWith('deletedRanges')) runtime.store.kvDelete(key);
  }
  await runtime.stop('quit');
  const next = await machine.start({ config });
  await next.runPendingNow();
  assert.deepEqual(
    next.agentSessions(0, START_MS).map(({ prompts }) => prompts),
    [[START_MS - 3 * HOUR_MS]],
  );
});

test('after the deletion of everything there is only what comes next', async (t) => {
  const machine = new TestMachine(t);
  const { prompt, config } = transcripts(machine);
  prompt(START_MS - HOUR_MS);
  const repos = path.join(machine.userDataPath, 'repos');
  const repo = GitRepo.create(path.join(repos, 'shop'), START_MS - HOUR_MS);
  repo.commit('Open the shop');
  const hosts = [{ id: 'nas', sshAlias: 'nas', label: 'NAS', enabled: false }];
  const runtime = await machine.start({ config: { ...config, git: { roots: [repos] }, remote: { hosts } } });
  await machine.pass(60);
  await machine.until(() => runtime.agentSessions(0, START_MS).length === 1);
  const quarantine = path.join(machine.userDataPath, 'corrupt-2026-07-01T08-00-00-000Z');
  mkdirSync(quarantine);
  runtime.store.kvSet('remote.nas.claude.session.s', {});
  runtime.store.saveNote(note());
  runtime.pause(null);
  await machine.pass(60);

  const result = await machine.end(runtime.wipeAll());
  assert.deepEqual([result.deletedNotes, result.deletedBackups, result.seededAtNow], [0, 1, true]);
  assert.ok(result.clearedStateKeys >= 3);
  assert.equal(existsSync(quarantine), false);
  assert.equal(runtime.store.notesBetween(0, START_MS).length, 1);
  assert.deepEqual(remoteSourcesInKv(runtime.store), ['nas']);
  assert.equal(runtime.store.kvGet('remote.nas.remote.seedPending.claude'), true);

  runtime.resume();
  await machine.pass(60);
  prompt(machine.clock.now());
  await machine.pass(60);
  // A scan that began before the prompt may still be running, and no other starts beside it.
  await machine.until(() => {
    void runtime.runPendingNow();
    return rows(runtime, 'agent.block').length > 0;
  });
  assert.deepEqual(rows(runtime, 'computer.active', 'beginSource'), ['120-240 trackerStart']);
  assert.deepEqual(rows(runtime, 'tracker.paused'), ['120-120']);
  assert.deepEqual(rows(runtime, 'agent.block', 'promptCount'), ['180-180.001 1']);
  repo.nowMs = machine.clock.now();
  const later = GitRepo.create(path.join(repos, 'later'), machine.clock.now());
  for (const each of [repo, later]) each.commit('Made before its next look');
  // As after a recovery, which loses how far each reflog was read.
  for (const key of runtime.store.kvKeys('git.re')) runtime.store.kvDelete(key);
  await runtime.stop('quit');
  const next = await machine.start({ config: { git: { roots: [repos] } } });
  await machine.end(next.runPendingNow());
  assert.equal(rows(next, 'git.commit').length, 2);
  assert.deepEqual([...next.countsInRange(0, START_MS + 120_000)], []);
});

test('rows go only together with the marks that keep them away', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  runtime.store.upsert(signal({ id: 'kept', beginMs: START_MS }));
  const powerCut = t.mock.method(runtime.store, 'kvSet', () => {
    throw new Error('power cut');
  });
  await assert.rejects(machine.end(runtime.deleteRange(START_MS - 1, START_MS + 1)), /power cut/);
  await assert.rejects(machine.end(runtime.wipeAll()), /power cut/);
  powerCut.mock.restore();
  assert.notEqual(runtime.store.get('kept'), null);
});

test('rows that waited for a locked database are deleted with the others', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  await machine.pass(60);
  const giveBack = holdDatabase(machine);
  machine.window = window('browser');
  await machine.pass(60);
  await assert.rejects(machine.end(runtime.deleteRange(START_MS, START_MS + 60_000)), /locked/);
  giveBack();
  await machine.end(runtime.deleteRange(START_MS, START_MS + 120_000));
  await machine.pass(60);
  assert.deepEqual(rows(runtime, 'window.active', 'ProcessName'), ['120-180 browser']);
});

test('a wipe that fails loses no file change', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start({ config: { files: { enabled: true, includeFolders: ['/work'] } } });
  const giveBack = holdDatabase(machine);
  for (const tell of machine.watchers) tell([{ root: '/work', path: '/work/a', kind: 'update', atMs: START_MS }]);
  await assert.rejects(machine.end(runtime.wipeAll()), /locked/);
  giveBack();
  await machine.pass(60);
  assert.deepEqual(rows(runtime, 'file.changed', 'FilePath'), ['0-0 /work/a']);
});

test('a deletion waits for no repository, and the next start finishes what a quit cut short', async (t) => {
  const machine = new TestMachine(t);
  const repo = GitRepo.create(path.join(machine.userDataPath, 'repos', 'shop'), START_MS - HOUR_MS);
  repo.commit('Open the shop');
  const config = { git: { roots: [path.dirname(repo.path)] } };
  const runGit = t.mock.fn(() => new Promise<never>(() => {}));
  const first = await machine.create({ config, platform: { ...machine.platform(), runGit } });
  first.start();
  await machine.until(() => runGit.mock.callCount() > 0);
  first.store.upsert(signal({ id: 'secret', beginMs: START_MS - HOUR_MS }));
  const backup = first.latestBackup()?.path ?? '';

  const wiping = first.wipeAll();
  assert.deepEqual([first.store.get('secret'), existsSync(backup)], [null, false]);
  await machine.pass(5);
  const { deletedBackups, seededAtNow } = await wiping;
  assert.deepEqual([deletedBackups, seededAtNow], [1, null]);
  // What a poll and a backup that were under way may leave.
  first.store.upsert(signal({ id: 'late', type: 'git.checkout', beginMs: START_MS - HOUR_MS }));
  writeFileSync(backup, 'secret');
  await first.stop('quit');

  const second = await machine.start({ config, backedUp: false });
  await machine.until(() => second.latestBackup() !== null && second.repositories().length === 1);
  assert.equal(readFileSync(backup, 'utf8').includes('secret'), false);
  assert.deepEqual([second.store.get('late'), second.store.kvGet('tracker.deletions')], [null, undefined]);
  assert.deepEqual(rows(second, 'user.active')[0], '0-5', 'what came after the deletion stays');
});

test('a range goes from the damaged databases of its day and later ones', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  const folders = [-48, -25, 0].map((hours) =>
    path.join(machine.userDataPath, quarantineDirName(START_MS + hours * HOUR_MS)),
  );
  for (const folder of folders) mkdirSync(folder);
  await machine.end(runtime.deleteRange(START_MS - 24 * HOUR_MS, START_MS - 23 * HOUR_MS));
  assert.deepEqual(folders.map(existsSync), [true, false, false]);
});

test('deleting the last seconds ends the rows that were written before them', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  await machine.pass(13);
  await machine.end(runtime.deleteRange(START_MS + 12_500, START_MS + 13_000));
  assert.match(rows(runtime, 'computer.active', 'endReason').join(), /-12\.5 quit,13-13 null$/);
  assert.deepEqual(rows(runtime, 'user.active', 'endReason'), ['0-12 quit']);
});

test('remote hosts are found by what they left in the store', () => {
  const store = new MemoryStore();
  for (const key of ['remote.nas.git.repo.x', 'remote.nas.b', 'remote.build-1.a', 'remote.home', 'remote.Bad.x', 'x']) {
    store.kvSet(key, 1);
  }
  assert.deepEqual(remoteSourcesInKv(store), ['build-1', 'nas']);
});
