import assert from 'node:assert/strict';
import { rmSync } from 'node:fs';
import { type TestContext, test } from 'node:test';
import { rememberDeletedGitRange } from '../../../../src/core/git/deletedRanges.js';
import { RemoteHostUnit } from '../../../../src/core/remote/host/remoteHostUnit.js';
import { markRemoteWiped } from '../../../../src/core/remote/remoteState.js';
import { createScopedStore } from '../../../../src/core/remote/scopedStore.js';
import { MemoryStore } from '../../../../src/core/store/memoryStore.js';
import { DAY_MS, HOUR_MS } from '../../../../src/shared/base/time.js';
import { RemoteHostSchema } from '../../../../src/shared/config/remoteHosts.js';
import { FakeClock } from '../../../../src/shared/model/clock.js';
import { GitRepo } from '../../../support/gitRepo.js';
import { RemoteMachine } from '../../../support/remoteMachine.js';

const NOW_MS = Date.UTC(2026, 6, 6, 10);

test('without the history, and after a wipe, only what comes from then on is recorded', async (t) => {
  for (const importHistory of [false, true]) {
    const { machine, unit, store, clock, types } = hostUnit(t, { importHistory, git: { roots: ['~'] } });
    const repo = GitRepo.create(`${machine.home}/app`, NOW_MS - DAY_MS);
    repo.commit('old');
    if (importHistory) {
      markRemoteWiped(store, 'lab');
      const everything = { fromMs: 0, untilMs: NOW_MS, deletedMs: NOW_MS };
      rememberDeletedGitRange(createScopedStore(store, 'lab'), everything);
      // The host may have been out of reach since.
      repo.nowMs = clock.advance(HOUR_MS);
      repo.commit('after the wipe');
    }
    machine.talk('s', NOW_MS - DAY_MS);
    machine.tool('last', `echo "$(id -un) pts/1 laptop 2026-07-05T10:00:00Z - 2026-07-05T11:00:00Z"`);
    const round = () => Promise.all([unit.pollGit(), unit.scanClaude(), unit.pollSessions()]);
    await round();
    const commits = importHistory ? 1 : 0;
    assert.deepEqual(types(), importHistory ? { 'git.commit': commits } : {});
    repo.nowMs = clock.advance(1000);
    repo.commit('new');
    GitRepo.create(`${machine.home}/later`, clock.now()).commit('before its first look');
    machine.talk('s', clock.now());
    clock.advance(HOUR_MS);
    await round();
    assert.deepEqual(types(), { 'git.commit': commits + 2, 'agent.block': 1 });
  }
});

test('a fork on a host does not repeat its origin', async (t) => {
  const { machine, unit, types } = hostUnit(t, { importHistory: true });
  const prompt = { type: 'user', uuid: 'u', timestamp: new Date(NOW_MS), message: { content: 'hello' } };
  for (const session of ['origin', 'fork']) {
    machine.append(`.claude/projects/app/${session}.jsonl`, `${JSON.stringify(prompt)}\n`);
    assert.equal((await unit.scanClaude()).claude?.linesParsed, 1);
    assert.deepEqual(types(), { 'agent.block': 1 });
  }
});

test('a host without its history gets none of it with a fork, and loses nothing that came while it was seeded', async (t) => {
  const { machine, unit, restart, shell, store, clock, types } = hostUnit(t, { importHistory: false });
  machine.talk('origin', NOW_MS - DAY_MS);
  const exec = shell.exec.bind(shell);
  const seeding = t.mock.method(shell, 'exec', (script: string, limits: object) => {
    if (script.includes('origin.jsonl')) machine.talk('meanwhile', clock.advance(1000));
    return exec(script, limits);
  });
  await unit.scanClaude();
  seeding.mock.restore();
  const scanFork = async (session: string, host: RemoteHostUnit) => {
    machine.talk(session, NOW_MS - DAY_MS);
    await host.scanClaude();
    return types();
  };
  assert.deepEqual(await scanFork('fork', unit), { 'agent.block': 1 });
  // A host that was seeded by an earlier version.
  store.kvDelete('remote.lab.claude.deletedRanges');
  assert.deepEqual(await scanFork('later', restart()), { 'agent.block': 1 });
});

test('a seed with a file that fails is repeated in full', async (t) => {
  const { machine, unit, types } = hostUnit(t, { importHistory: false });
  machine.talk('s', NOW_MS - DAY_MS);
  machine.tool(
    'base64',
    'case "$(cat)" in *hello*) echo "*";; /*) echo "$HOME" | tr -d "\\n" | /usr/bin/base64 -w0;; esac',
  );
  await assert.rejects(unit.scanClaude(), /^Error: 1 transcript error\(s\), first: .*invalid base64/);
  rmSync(`${machine.tools}/base64`);
  await unit.scanClaude();
  assert.deepEqual(types(), {});
});

test('a search that the connection cut short is repeated at once, a complete one after an hour', async (t) => {
  const { machine, unit, shell, clock } = hostUnit(t, { git: { roots: ['~'] } });
  GitRepo.create(`${machine.home}/app`, NOW_MS).commit('first');
  machine.client(`export SHELL_PID=$$; ${machine.login}`);
  machine.tool('tail', 'kill $SHELL_PID');
  await assert.rejects(unit.pollGit(), { name: 'RemoteShellError' });
  assert.equal(unit.repoCount, null);
  rmSync(`${machine.tools}/tail`);
  const searches = async (afterMs: number) => {
    clock.advance(afterMs);
    shell.scripts.length = 0;
    await unit.pollGit();
    return shell.scripts.filter((script) => script.includes('-name .git')).length;
  };
  unit.start();
  assert.deepEqual([await searches(0), await searches(HOUR_MS - 1), await searches(1)], [1, 0, 1]);
  assert.equal(unit.repoCount, 1);
});

test('a stop ends the ticks that wait, and a part that is off needs no machine', async (t) => {
  const { unit, shell } = hostUnit(t, {});
  const waiting = [unit.scanClaude(), unit.scanCodex(), unit.pollSessions()];
  unit.stop();
  await Promise.all(waiting.map((tick) => assert.rejects(tick, { kind: 'closed' })));
  assert.deepEqual([await unit.pollGit(), await unit.pollFiles(), shell.scripts], [{}, {}, []]);
  assert.equal((await unit.scanCopilot()).copilot?.filesSeen, 0);
  unit.close();
  await assert.rejects(unit.scanCopilot(), { kind: 'closed' });
});

test('a round without news costs one request per part and writes nothing', async (t) => {
  const { machine, unit, shell, store } = hostUnit(t, {
    git: { roots: ['~'] },
    files: { enabled: true, includeFolders: ['~/app'] },
  });
  GitRepo.create(`${machine.home}/app`, NOW_MS).commit('first');
  machine.setTime(Date.now() + HOUR_MS);
  machine.talk('s', NOW_MS);
  machine.append('.claude/projects/app/s/tool-results/big');
  machine.append('.claude/projects/app/s/subagents/workflows/wf_1/agent-a.jsonl', '{}\n');
  machine.append('.codex/sessions/2026/07/06/rollout-a.jsonl', '{}\n');
  machine.append('.copilot/session-state/a/events.jsonl', '{}\n');
  const round = () =>
    Promise.all([
      unit.pollGit(),
      unit.scanClaude(),
      unit.scanCodex(),
      unit.scanCopilot(),
      unit.pollSessions(),
      unit.pollFiles(),
    ]);
  machine.tool('last', 'true');
  machine.tool('who', 'true');
  await round();
  const { generation } = store;
  shell.scripts.length = 0;
  await round();
  assert.deepEqual([shell.scripts.length, store.generation], [6, generation]);
});

function hostUnit(t: TestContext, host: object) {
  const machine = RemoteMachine.of(t);
  const shared = { store: new MemoryStore(), clock: new FakeClock(NOW_MS), shell: machine.shell() };
  const config = RemoteHostSchema.parse({ id: 'lab', sshAlias: 'lab', label: 'Lab', ...host });
  const types = () => Object.fromEntries(shared.store.countsByType('lab'));
  const restart = () => new RemoteHostUnit({ ...shared, config });
  return { ...shared, machine, types, restart, unit: restart() };
}
