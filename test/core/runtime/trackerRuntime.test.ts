import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { gitCallError, type RunGit } from '../../../src/core/git/runGit.js';
import type { ApiServer } from '../../../src/core/http/apiServer.js';
import { TrackerLog } from '../../../src/core/log/processLog.js';
import { BACKLOG_FILE_NAME } from '../../../src/core/store/backlog.js';
import { defaultRunGit } from '../../../src/platform/git/defaultRunGit.js';
import { GitRepo } from '../../support/gitRepo.js';
import { holdDatabase, later, rows, TestMachine, window } from './machine.js';

const FILES = { files: { enabled: true, includeFolders: ['/work'] } };

test('a pause ends every track but the one of the machine, and a resume begins them anew', async (t) => {
  const machine = new TestMachine(t);
  machine.capturing = [{ processName: 'meet' }];
  const runtime = await machine.start({ config: FILES });
  await machine.pass(60);
  runtime.pause(null);
  assert.equal(machine.watchers.size, 0);
  await machine.pass(600);
  assert.equal(runtime.status().recording, false);
  runtime.resume();
  await machine.pass(60);

  assert.deepEqual(rows(runtime, 'user.active', 'endReason'), ['0-60 quit', '662-720 null']);
  assert.deepEqual(rows(runtime, 'window.active'), ['2-60', '662-720']);
  assert.deepEqual(rows(runtime, 'audio.capture'), ['5-60', '665-720']);
  assert.deepEqual(rows(runtime, 'wifi.connected'), ['5-60', '665-720']);
  assert.deepEqual(rows(runtime, 'tracker.paused'), ['60-660']);
  assert.equal(rows(runtime, 'computer.active').length, 1);
  assert.equal(machine.watchers.size, 1);
});

test('a timed pause outlives a restart and ends by itself', async (t) => {
  const machine = new TestMachine(t);
  const first = await machine.start();
  first.pause(15);
  await first.stop('quit');
  const second = await machine.start({ databaseIsSound: first.leftDatabaseSound });
  await machine.pass(14 * 60);
  assert.equal(second.isPaused, true);
  assert.deepEqual(rows(second, 'window.active'), []);
  await machine.pass(3 * 60);
  assert.equal(second.isPaused, false);
  assert.deepEqual(rows(second, 'tracker.paused'), ['0-900']);
  assert.deepEqual(rows(second, 'window.active').length, 1);
});

test('a pause during a slow start stays a pause', async (t) => {
  const machine = new TestMachine(t);
  const subscribed = later();
  machine.watching = subscribed.promise;
  const runtime = await machine.create({ config: FILES });
  runtime.start();
  runtime.pause(null);
  subscribed.resolve();
  await runtime.whenServing();
  await machine.pass(60);
  assert.equal(machine.watchers.size, 0);
  assert.deepEqual(rows(runtime, 'window.active'), []);
  runtime.resume();
  await machine.pass(1);
  assert.equal(machine.watchers.size, 1);
});

test('a stop during a slow start leaves nothing behind', async (t) => {
  const machine = new TestMachine(t);
  const subscribed = later();
  machine.watching = subscribed.promise;
  let apiStarts = 0;
  const startApi = async () => {
    apiStarts += 1;
    return { port: 1, close: async () => {} };
  };
  const runtime = await machine.create({ config: FILES, parts: { startApi } });
  runtime.start();
  await machine.pass(2);
  await runtime.stop('quit');
  subscribed.resolve();
  await runtime.whenServing();
  await machine.pass(60);
  assert.equal(apiStarts, 0);
  assert.equal(machine.watchers.size, 0);
  assert.throws(() => runtime.store.count(), /closed/);
});

test('an API server that comes up after the stop is closed at once, and a stuck one does not hold the stop', async (t) => {
  const machine = new TestMachine(t);
  const listening = later<ApiServer>();
  const runtime = await machine.create({ parts: { startApi: () => listening.promise } });
  runtime.start();
  await machine.pass(1);
  await runtime.stop('quit');
  let closed = false;
  const close = () => {
    closed = true;
    return new Promise<void>(() => {});
  };
  listening.resolve({ port: 1, close });
  await machine.pass(1);
  assert.equal(closed, true);

  const second = await machine.start({ parts: { startApi: async () => ({ port: 41337, close }) } });
  assert.equal(second.apiPort, 41337);
  const stopped = second.stop('quit');
  await machine.pass(1);
  await stopped;
  assert.throws(() => second.store.count(), /closed/);
});

test('the machine sleeps, announced or not: nothing reaches across the night', async (t) => {
  for (const announced of [true, false]) {
    await t.test(announced ? 'announced' : 'not announced', async (t) => {
      const machine = new TestMachine(t);
      machine.capturing = [{ processName: 'meet' }];
      const runtime = await machine.start();
      await machine.pass(60);
      if (announced) machine.power('suspend');
      machine.sleep(8 * 3600);
      if (announced) machine.power('resume');
      await machine.pass(60);
      const morning = 60 + 8 * 3600;
      for (const type of [
        'computer.active',
        'user.active',
        'window.active',
        'audio.capture',
        'wifi.connected',
      ] as const) {
        const [before = '', after = '', ...more] = rows(runtime, type);
        assert.deepEqual(more, [], type);
        assert.ok(Number(before.split('-').at(-1)) <= 60, `${type}: ${before}`);
        assert.ok(Number(after.split('-')[0]) >= morning, `${type}: ${after}`);
      }
    });
  }
});

test('a clock that is set back costs nothing of what was recorded, nor of what comes', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  await machine.pass(60);
  machine.clock.set(machine.clock.now() - 3_600_000);
  await machine.pass(60);
  assert.deepEqual(rows(runtime, 'user.active'), ['-3538--3480', '0-60']);
  assert.deepEqual(rows(runtime, 'window.active'), ['-3538--3480', '2-60']);
  assert.equal(rows(runtime, 'computer.active').length, 2);
});

test('while another program holds the database the recording goes on', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  await machine.pass(60);
  const giveBack = holdDatabase(machine);
  machine.window = window('browser');
  await machine.pass(60);
  assert.throws(() => runtime.pause(null), /locked/);
  await machine.pass(60);
  assert.throws(() => runtime.resume(), /locked/);
  await machine.pass(60);
  assert.ok(runtime.status().errors.some(({ code }) => code === 'write_failed'));
  giveBack();
  await machine.pass(60);

  assert.deepEqual(runtime.status().errors, []);
  assert.deepEqual(rows(runtime, 'window.active', 'ProcessName'), ['2-62 editor', '62-120 browser', '182-300 browser']);
  assert.deepEqual(rows(runtime, 'user.active', 'endReason'), ['0-120 quit', '182-300 null']);
  assert.deepEqual(rows(runtime, 'tracker.paused'), ['120-180']);
  assert.equal(rows(runtime, 'computer.active').length, 1);
  await runtime.stop('quit');
  assert.equal((await machine.start()).isPaused, false, 'the end of the pause was stored later');
});

test('a start while another program holds the database records like any other', async (t) => {
  const machine = new TestMachine(t);
  const first = await machine.start();
  first.pause(15);
  await first.stop('quit');
  machine.sleep(3600);
  const giveBack = holdDatabase(machine);
  const second = await machine.start();
  await machine.pass(60);
  giveBack();
  await machine.pass(60);
  assert.deepEqual(rows(second, 'tracker.paused'), ['0-900']);
  assert.deepEqual(rows(second, 'window.active'), ['3602-3720']);
  assert.equal(rows(second, 'computer.active').at(-1)?.split('-')[1], '3720');
});

test('an error that holds is there again after a suspend, one that a poll reports is not', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start({ parts: { startApi: () => Promise.reject(new Error('No free port')) } });
  machine.windowFailure = new Error('no display');
  await machine.pass(2);
  const errors = () => runtime.status().errors.map(({ code, detail }) => `${code} ${detail}`);
  const apiError = 'listen_failed Error: No free port';
  assert.deepEqual(errors(), [apiError, 'window_poll_failed Error: no display']);
  machine.power('suspend');
  assert.deepEqual(errors(), []);
  machine.sleep(3600);
  machine.power('resume');
  assert.deepEqual(errors(), [apiError]);
  assert.deepEqual(rows(runtime, 'tracker.error', 'code').sort(), [
    '0-2 listen_failed',
    '2-2.001 window_poll_failed',
    '3602-3602.001 listen_failed',
  ]);
});

test('a locked session is not polled, and the lock itself is recorded', async (t) => {
  const machine = new TestMachine(t);
  machine.capturing = [{ processName: 'meet' }];
  const runtime = await machine.start();
  await machine.pass(20);
  machine.locked = true;
  machine.power('lock');
  await machine.pass(600);
  machine.locked = false;
  machine.network = { ssid: 'home' };
  machine.power('unlock');
  await machine.pass(20);
  assert.deepEqual(rows(runtime, 'session.locked'), ['20-620']);
  assert.deepEqual(rows(runtime, 'audio.capture'), ['5-20', '625-640']);
  assert.deepEqual(rows(runtime, 'wifi.connected', 'SSID'), ['5-5 office', '620-620 home']);
});

test('a platform without windows stops asking for them', async (t) => {
  const machine = new TestMachine(t);
  machine.windowStatus = { status: 'unsupported', detail: 'no windows here' };
  const runtime = await machine.start();
  await machine.pass(60);
  assert.deepEqual(rows(runtime, 'window.active'), []);
  assert.deepEqual(rows(runtime, 'tracker.error'), []);
  assert.equal(runtime.lastWindowPollMs, null);
});

test('a demo serves its data and records nothing', async (t) => {
  const machine = new TestMachine(t);
  const repositories = [{ workTree: 'C:\\dev\\shop', key: 'shop', isMain: true }];
  const startApi = async () => ({ port: 41337, close: async () => {} });
  const runtime = await machine.start({ demo: { repositories }, parts: { startApi }, config: FILES });
  runtime.pause(null);
  await machine.pass(600);
  const { recording, paused, apiPort, collectors } = runtime.status();
  assert.deepEqual({ recording, paused, apiPort }, { recording: true, paused: false, apiPort: 41337 });
  assert.equal(runtime.store.count(), 0);
  assert.deepEqual(
    collectors.filter(({ status }) => status === 'ok').map(({ id }) => id),
    ['api', 'store'],
  );
  assert.deepEqual(runtime.repositories(), repositories);
  assert.deepEqual(runtime.trackedFoldersOverride, [{ path: 'C:\\dev', level: 1 }]);
});

test('a commit is recorded and served to the paired calendar', async (t) => {
  const machine = new TestMachine(t);
  const shop = path.join(machine.userDataPath, 'repos', 'shop');
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', shop, '-c', 'user.name=Kim', '-c', 'user.email=kim@example.com', ...args]);
  mkdirSync(shop, { recursive: true });
  git('init', '--quiet');
  git('commit', '--quiet', '--allow-empty', '--message', 'Open the shop');
  machine.clock.set(Date.now());

  const origin = 'https://calendar.example.com';
  const runtime = await machine.create({
    config: {
      git: { roots: [path.dirname(shop)], authorEmails: ['kim@example.com'] },
      api: { enabled: true, port: 45_000, allowedOrigins: [origin] },
    },
  });
  runtime.start();
  await machine.until(() => runtime.apiPort !== null);
  const { token } = runtime.tokens.create(origin);
  const range = `from=${new Date(Date.now() - 60_000).toISOString()}&to=${new Date(Date.now() + 60_000).toISOString()}`;
  const answer = await fetch(`http://127.0.0.1:${runtime.apiPort}/api/v1/signals?types=git.commit&${range}`, {
    headers: { origin, authorization: `Bearer ${token}` },
  });
  const text = await answer.text();
  assert.equal(answer.status, 200, text);
  assert.match(text, /Open the shop/);
  assert.deepEqual(
    runtime.repositories().map(({ workTree, isMain }) => [workTree, isMain]),
    [[shop, true]],
  );
});

test("why the agents' usage cannot be computed is logged once for each cause", async (t) => {
  const machine = new TestMachine(t);
  const log = new TrackerLog({ path: path.join(machine.userDataPath, 'tracker.log') });
  const runtime = await machine.start({ log });
  for (const cause of ['locked', 'locked', 'damaged']) {
    const query = t.mock.method(runtime.store, 'queryRange', () => assert.fail(cause));
    assert.throws(() => runtime.agentUsageReports([{ beginMs: 0, endMs: 1 }], [['model']]));
    query.mock.restore();
  }
  assert.deepEqual(readFileSync(log.path, 'utf8').match(/(?<=WARN {2}usage ).*/g), ['locked', 'damaged']);
});

test('a repository that fails is logged without any part of its name', async (t) => {
  const machine = new TestMachine(t);
  const repo = GitRepo.create(path.join(machine.userDataPath, 'repos', "Kunde O'Hara GmbH"), machine.clock.now());
  repo.commit('Open the shop');
  const log = new TrackerLog({ path: path.join(machine.userDataPath, 'tracker.log') });
  const runGit: RunGit = (args, workTree) => Promise.reject(gitCallError(args, workTree, 'fatal'));
  const config = { git: { roots: [path.dirname(repo.path)] } };
  const runtime = await machine.start({ config, log, platform: { ...machine.platform(), runGit } });
  await machine.until(() => runtime.status().errors.length > 0);
  const logged = readFileSync(log.path, 'utf8');
  assert.match(logged, /code=poll_failed.*<path>/);
  assert.doesNotMatch(logged, /Kunde|Hara|GmbH/);
});

test('a worktree is read every few seconds, which ends no error and costs no repository its poll', async (t) => {
  const machine = new TestMachine(t);
  const repos = path.join(machine.userDataPath, 'repos');
  const [shop, broken] = ['shop', 'broken'].map((name) => GitRepo.create(path.join(repos, name), machine.clock.now()));
  for (const repo of [shop, broken]) repo?.commit('Begin');
  rmSync(path.join(repos, 'broken', '.git', 'HEAD'));
  const slow = later();
  const inAgent = t.mock.fn(() => slow.promise);
  const runGit: RunGit = async (args, workTree) => {
    if (workTree.endsWith('agent')) await inAgent();
    return defaultRunGit(args, workTree);
  };
  const config = { git: { roots: [repos] } };
  const runtime = await machine.start({ config, platform: { ...machine.platform(), runGit } });
  const commits = () => rows(runtime, 'git.commit', 'ChangeSetComment').map((row) => row.replace(/^\S+ /, ''));
  await machine.until(() => runtime.status().errors.length > 0);

  shop?.git('worktree', 'add', '--quiet', '../agent');
  const agent = new GitRepo(path.join(repos, 'agent'), machine.clock.now());
  agent.commit('By the agent');
  await machine.pass(10);
  await machine.until(() => inAgent.mock.callCount() > 0);
  // The poll of all repositories falls due while git is still busy with the worktree.
  shop?.commit('In the clone');
  await machine.pass(50);
  assert.deepEqual(commits(), ['Begin']);
  slow.resolve();
  await machine.until(() => commits().length === 3);
  agent.commit('By the agent again');
  await machine.pass(5);
  await machine.until(() => commits().length === 4);
  assert.equal(rows(runtime, 'tracker.error').length, 1);
});

test('what a locked database never took waits in a file for the next start', async (t) => {
  const machine = new TestMachine(t);
  const first = await machine.start({ config: FILES });
  await machine.pass(10);
  const giveBack = holdDatabase(machine);
  await machine.pass(50);
  const file = path.join(machine.userDataPath, BACKLOG_FILE_NAME);
  assert.ok(existsSync(file), 'also for a run that is killed');
  const change = { root: '/work', path: '/work/a.ts', kind: 'update', atMs: machine.clock.now() } as const;
  for (const tell of machine.watchers) tell([change]);
  assert.throws(() => first.pause(null), /locked/);
  await machine.end(first.stop('quit'));
  giveBack();

  const second = await machine.start();
  assert.deepEqual(rows(second, 'user.active', 'endReason'), ['0-60 quit']);
  assert.ok(rows(second, 'tracker.error', 'code').includes('12-60 write_failed'));
  assert.equal(rows(second, 'file.changed').length, 1);
  assert.equal(second.isPaused, true);
  assert.equal(existsSync(file), false);
});

test('what the program writes itself is no work, but a watched folder among its files is', async (t) => {
  const machine = new TestMachine(t);
  const { userDataPath: own } = machine;
  const runtime = await machine.start({ config: { files: { enabled: true, includeFolders: [path.dirname(own)] } } });
  const changed = [
    { root: path.dirname(own), path: path.join(own, 'signals.sqlite-wal') },
    { root: path.dirname(own), path: `${own}-notes` },
    { root: path.join(own, 'watched'), path: path.join(own, 'watched', 'file') },
  ];
  const changes = changed.map((change) => ({ ...change, kind: 'update', atMs: machine.clock.now() }) as const);
  for (const tell of machine.watchers) tell(changes);
  await machine.pass(60);
  const recorded = rows(runtime, 'file.changed', 'FilePath').map((row) => row.split(' ')[1]);
  assert.deepEqual(recorded.sort(), [`${own}-notes`, path.join(own, 'watched', 'file')].sort());
});

test('a stop waits a moment for a lock to pass', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  const giveBack = holdDatabase(machine);
  await machine.pass(10);
  const stopped = runtime.stop('quit');
  await machine.pass(0);
  giveBack();
  await machine.end(stopped);
  assert.equal(existsSync(path.join(machine.userDataPath, BACKLOG_FILE_NAME)), false);
  assert.deepEqual(rows(await machine.create(), 'user.active'), ['0-10']);
});

test('file changes that wait for a locked database go on counting in the next runtime, and after a kill', async (t) => {
  const machine = new TestMachine(t);
  const config = { files: { ...FILES.files, burstThreshold: 10 } };
  const save = (root: string, ...names: readonly (string | number)[]) => {
    const atMs = machine.clock.now();
    const changes = names.map((name) => ({ root, path: `${root}/${name}`, kind: 'update', atMs }) as const);
    for (const tell of machine.watchers) tell(changes);
  };
  const first = await machine.start({ config });
  save('/work', 'a');
  save('/build', 'stored');
  await machine.pass(60);
  const giveBack = holdDatabase(machine);
  save('/work', 'a', 'a');
  save('/build', ...Array(11).keys());
  await machine.pass(90);
  assert.match(readFileSync(path.join(machine.userDataPath, BACKLOG_FILE_NAME), 'utf8'), /file\.changed/);
  await machine.end(first.stop('quit'));

  const second = await machine.start({ config, databaseIsSound: true });
  save('/work', 'a');
  await machine.pass(60);
  giveBack();
  await machine.pass(60);
  assert.deepEqual(rows(second, 'file.changed', 'count').sort(), ['0-150 4', '0-60 12']);
  assert.deepEqual(second.status().errors, []);
});

test('a pause that a locked database refuses outlives a kill at once', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  const giveBack = holdDatabase(machine);
  assert.throws(() => runtime.pause(null), /locked/);
  // It finds what a start after a kill would find.
  const next = await machine.start({ databaseIsSound: true });
  giveBack();
  assert.equal(next.isPaused, true);
});
