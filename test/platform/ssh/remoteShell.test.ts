import assert from 'node:assert/strict';
import { existsSync, writeFileSync } from 'node:fs';
import { test } from 'node:test';
import type { RemoteShellStatus } from '../../../src/core/remote/connection.js';
import { RemoteShell } from '../../../src/platform/ssh/remoteShell.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { RemoteMachine } from '../../support/remoteMachine.js';
import { SshServer } from '../../support/sshServer.js';

test('whatever start files print and scripts do, each script gets its answer', async (t) => {
  const machine = RemoteMachine.of(t);
  machine.setTime(1_800_000_007_000);
  machine.client(`export GIT_DIR=/elsewhere; printf 'Welcome\\nto this machine'; ${machine.login}`);
  const shell = machine.shell({ deps: { now: () => 1_800_000_000_000 } });
  const states: string[] = [];
  shell.onStatus(({ state }) => states.push(state));
  const scripts = ['cd /; exit 4', 'if (', 'cat', 'nonesuch', 'yes | head -c 9000 >&2', 'echo $PWD $LC_ALL $GIT_DIR'];
  const answers = await Promise.all(scripts.map((script) => shell.exec(script)));
  assert.deepEqual(
    answers.map(({ exitCode }) => exitCode),
    [4, 2, 0, 127, 0, 0],
  );
  assert.equal(answers[4]?.stderr.length, 4000);
  assert.equal(String(answers[5]?.stdout), `${machine.home} C\n`);
  assert.deepEqual(states, ['connecting', 'connected']);
  assert.deepEqual(shell.status(), {
    state: 'connected',
    home: machine.home,
    clockSkewMs: 7000,
    lastOkMs: 1_800_000_000_000,
  });
});

test('failures in a row make ever longer pauses, which no clock can stretch', async (t) => {
  const machine = RemoteMachine.of(t);
  machine.client('echo "ssh: connect to host lab port 22: Connection refused" >&2; exit 255');
  const clock = new FakeClock(1_000_000);
  const timers = new Map<() => void, number>();
  const setTimer = (run: () => void, ms: number) => {
    timers.set(run, ms);
    return () => timers.delete(run);
  };
  const shell = machine.shell({ deps: { now: () => clock.now(), setTimer } });
  for (const pauseMs of [5_000, 30_000, 120_000, 300_000, 300_000]) {
    await assert.rejects(shell.exec('true'), { kind: 'network', retryAtMs: undefined });
    assert.equal(shell.status().retryAtMs, clock.now() + pauseMs);
    clock.advance(pauseMs - 2100);
    await assert.rejects(shell.exec('true'), { kind: 'network', message: /Nächster Versuch in 3 s\.$/ });
    clock.advance(2100);
  }
  machine.client(machine.login);
  clock.set(0);
  await assert.rejects(shell.exec('true'), /Nächster Versuch/);
  for (const [run, ms] of timers) if (ms === 300_000) run();
  assert.equal((await shell.exec('true')).exitCode, 0);
});

test('each way to fail has its kind', async (t) => {
  const machine = RemoteMachine.of(t);
  const cases: [client: string, kind: string][] = [
    [`${machine.login} | sed -u s/READY/Welcome/`, 'protocol'],
    // A proxy outlives the client and holds its pipes.
    ['exec 3<&0; cat <&3 4>&1 >/dev/null & echo "Permission denied" >&2; exit 255', 'auth'],
    ['kill -9 $$', 'unknown'],
  ];
  for (const [client, kind] of cases) {
    machine.client(client);
    const shell = machine.shell();
    await assert.rejects(shell.exec('true'), { kind });
    assert.equal(shell.status().errorKind, kind);
  }
  machine.client('exec sleep 30');
  await assert.rejects(machine.shell({ connectTimeoutMs: 20 }).exec('true'), {
    kind: 'timeout',
    message: /beim Verbinden/,
  });
  for (const sshPath of ['/no/such/ssh', 'no-such-ssh']) {
    await assert.rejects(machine.shell({ sshPath }).exec('true'), { kind: 'config', message: /nicht gefunden/ });
  }
  assert.throws(() => new RemoteShell({ alias: '-oProxyCommand=x' }), /beginnen/);
});

test('an endless answer costs the connection but no pause, a late one both', async (t) => {
  const shell = RemoteMachine.of(t).shell();
  await assert.rejects(shell.exec('yes', { maxBytes: 1000 }), { kind: 'overflow' });
  assert.equal(shell.status().state, 'idle');
  await assert.rejects(shell.exec('sleep 1', { timeoutMs: 20 }), { kind: 'timeout' });
  await assert.rejects(shell.exec('true'), /Nächster Versuch/);
  shell.resetBackoff();
  assert.equal((await shell.exec('true')).exitCode, 0);
});

test('closing ends the running request and those that wait, and only a later one connects again', async (t) => {
  const shell = RemoteMachine.of(t).shell();
  await shell.exec('true');
  const states: string[] = [];
  shell.onStatus(({ state }) => states.push(state));
  const requests = [shell.exec('sleep 1'), shell.exec('true'), shell.exec('true')];
  await new Promise(setImmediate);
  shell.close();
  await Promise.all(requests.map((request) => assert.rejects(request, { kind: 'closed' })));
  assert.deepEqual(states, ['idle']);
  assert.equal(String((await shell.exec('echo again')).stdout), 'again\n');
});

test("the real client leaves the user's terminal settings alone, and its failures are understood", async (t) => {
  const machine = RemoteMachine.of(t);
  const server = await SshServer.inFrontOf(t, machine);
  const shell = machine.shell();
  const display = String((await shell.exec('printenv DISPLAY')).stdout);
  assert.equal(shell.home, machine.home);
  const traces = ['shared-connection', 'local-command'].filter((name) => existsSync(server.file(name)));
  assert.deepEqual({ display, traces }, { display: '', traces: [] });

  const dropped = new Promise<RemoteShellStatus>((resolve) => shell.onStatus(resolve));
  server.breakLine();
  assert.equal((await dropped).errorKind, 'network');
  writeFileSync(server.file('user.pub'), '');
  await assert.rejects(machine.shell().exec('true'), { kind: 'auth' });
  writeFileSync(server.file('known_hosts'), '');
  await assert.rejects(machine.shell().exec('true'), { kind: 'hostKey', hint: /`ssh lab`/ });
});
