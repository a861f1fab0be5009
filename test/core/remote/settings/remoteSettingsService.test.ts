import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, symlinkSync } from 'node:fs';
import { type TestContext, test } from 'node:test';
import { probeChecklist } from '../../../../src/core/remote/settings/checklist.js';
import { parseProbe } from '../../../../src/core/remote/settings/probe.js';
import { RemoteSettingsService } from '../../../../src/core/remote/settings/remoteSettingsService.js';
import { setLanguage } from '../../../../src/shared/i18n/texts.js';
import { RemoteMachine, type WatchedShell } from '../../../support/remoteMachine.js';

test('a test that reaches the machine tells what is there and makes its alias a known one', async (t) => {
  const { machine, service } = settings(t);
  machine.client('echo "Host key verification failed." >&2; exit 255');
  const refused = await service.test('lab');
  assert.deepEqual([refused.ok, refused.checks.map(({ id }) => id)], [false, ['connection', 'hostKey']]);
  const allowed = () => Promise.all(['lab', 'listed', 'saved'].map((alias) => service.isAllowed(alias, ['saved'])));
  assert.deepEqual(await allowed(), [false, true, true]);

  machine.client(machine.login);
  machine.tool('git', 'case "$1" in --version) echo git version 2;; *) printf "k@example.com\\nCLAUDE=9";; esac');
  machine.talk('line\nend', 0);
  machine.append("it's/a/events.jsonl");
  const { checks, ...result } = await service.test('lab', { copilotSessionStateDir: "~/it's" });
  const counts = { claudeSessions: 1, codexSessions: 0, copilotSessions: 1 };
  assert.deepEqual(result, { ok: true, home: machine.home, gitEmail: 'k@example.com', ...counts });
  assert.equal(checks[7]?.message, 'Kein Ordner ~/.codex/sessions: noch keine Codex-Sitzungen auf diesem Rechner.');
  assert.deepEqual(await allowed(), [true, true, true]);
});

test('a test that takes long finds no fault with a clock that agrees', async (t) => {
  const { machine, service } = settings(t, () => Number(readFileSync(clock, 'utf8')));
  const clock = machine.append('clock', '1800000000000');
  machine.tool('date', `echo $(cat '${clock}')000000`);
  machine.tool('find', `echo 1800000012000 > '${clock}'`);
  const { checks } = await service.test('lab');
  assert.equal(checks.at(-1)?.message, 'Abweichung 0,0 s.');
});

test('the checklist of a machine without GNU tools says what that means, in both languages', (t) => {
  const probe = parseProbe(
    Buffer.from('HOME=/home/k\r\nFIND=BusyBox v1\nBASE64=\nCLAUDEDIR=yes\nCLAUDE=oops\nWTMPDB=/w\n'),
  );
  const lines = (skewMs: number) =>
    probeChecklist(probe, skewMs, {}).map(({ status, message }) => `${status} ${message}`);
  assert.deepEqual(
    [0, 4, 5, 6, 9].map((at) => lines(4999)[at]),
    [
      'ok Angemeldet als unbekanntes System, Home /home/k.',
      'error Nicht verfügbar: base64 -w0, head -z. GNU coreutils installieren.',
      'ok wtmpdb verfügbar.',
      'ok Ordner vorhanden.',
      'ok Abweichung 5,0 s.',
    ],
  );
  setLanguage('en');
  t.after(() => setLanguage('de'));
  assert.deepEqual(
    [2, 9].map((at) => lines(-12_400)[at]),
    ['error git is not installed: no commits.', 'warn The clock is 12 s behind: times are shown shifted. Check NTP.'],
  );
});

test('folders are browsed, suggested and checked', async (t) => {
  const { machine, service } = settings(t);
  for (const repo of ['b', 'Z', 'src/a', 'src/a/nested', 'node_modules/x']) machine.append(`${repo}/.git/HEAD`);
  machine.append('.hidden/file');
  symlinkSync(`${machine.home}/src`, `${machine.home}/link`);
  const { path, parent, entries } = await service.listDir('lab', '~/src/../');
  assert.deepEqual([path, parent], ['~', machine.folder]);
  assert.deepEqual(
    entries.map((entry) => entry.path),
    ['~/b', '~/node_modules', '~/src', '~/Z', '~/.hidden'],
  );
  assert.equal((await service.listDir('lab', '/')).parent, null);
  await assert.rejects(service.listDir('lab', '~/none'), { code: 'ENOENT' });
  for (let i = 0; i < 501; i++) mkdirSync(`${machine.home}/.hidden/${i}`);
  const many = await service.listDir('lab', '~/.hidden');
  assert.deepEqual([many.entries.length, many.truncated], [500, true]);

  assert.deepEqual(await service.suggestRepos('lab'), [
    { path: '~', repos: 2 },
    { path: '~/src', repos: 1 },
  ]);
  const checks = await Promise.all(
    ['~', '~/link', '~/.hidden', '~/.hidden/file', '~/x'].map((root) => service.checkRoot('lab', root)),
  );
  assert.deepEqual(
    checks.map(({ text }) => text),
    [
      'existiert, 3 Repos gefunden',
      'existiert, 1 Repo gefunden',
      'existiert, keine Repos gefunden',
      'ist kein Ordner',
      'existiert nicht',
    ],
  );
});

test('a search that takes too long does not pass for a machine that does not answer', async (t) => {
  const { machine, service, shells } = settings(t);
  // The signal tells the real `timeout` that its time is up.
  machine.tool('timeout', 'export DEADLINE=$$; exec /usr/bin/timeout "$@"');
  machine.tool('find', 'kill -ALRM $DEADLINE; sleep 70');
  const { exists, text } = await service.checkRoot('lab', '~');
  assert.deepEqual([exists, text], [true, 'existiert, die Suche nach Repos dauert aber zu lange']);
  await assert.rejects(service.suggestRepos('lab'), /^Error: Die Suche unter ~ dauert zu lange\./);
  assert.equal(shells[0]?.status().state, 'connected');
});

test('a connection is closed a minute after the last of its operations ended', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { service, shells } = settings(t);
  const [first, second] = [service.listDir('lab', '~'), service.checkRoot('lab', '~')];
  await first;
  t.mock.timers.tick(20_000);
  await second;
  t.mock.timers.tick(59_999);
  assert.deepEqual(
    shells.map((shell) => shell.status().state),
    ['connected'],
  );
  t.mock.timers.tick(1);
  assert.equal(shells[0]?.status().state, 'idle');
});

function settings(t: TestContext, now = Date.now) {
  const machine = RemoteMachine.of(t);
  const shells: WatchedShell[] = [];
  const createShell = () => {
    const shell = machine.shell();
    shells.push(shell);
    return shell;
  };
  const service = new RemoteSettingsService({ createShell, listSshHosts: async () => ['listed'], now });
  return { machine, shells, service };
}
