import assert from 'node:assert/strict';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { type TestContext, test } from 'node:test';
import { formatErrorChange } from '../../../src/core/log/logFields.js';
import { readRemoteFilesState } from '../../../src/core/remote/files/filesState.js';
import { RemoteSettingsService } from '../../../src/core/remote/settings/remoteSettingsService.js';
import { corruptIndexEntryCount } from '../../../src/core/store/damage.js';
import { HOUR_MS, MINUTE_MS } from '../../../src/shared/base/time.js';
import { GitRepo } from '../../support/gitRepo.js';
import { RemoteMachine } from '../../support/remoteMachine.js';
import { SshServer } from '../../support/sshServer.js';
import { rows, START_MS, TestMachine } from './machine.js';

// The whole runtime, the real client and a real server.

const SESSIONS = 6;
const HISTORY_MS = START_MS - 3 * HOUR_MS;
/** What `recorded` answers once the history is imported. */
const HISTORY = { commits: 2, logins: 1, files: 0, sessions: SESSIONS, tokens: SESSIONS * 10 };
const FIND = 'exec /usr/bin/find "$@"';

test('the history is imported, and an hour without a connection is one error and loses nothing', async (t) => {
  const { here, there, server, repo, runtime, round, recorded } = await start(t);
  await round();
  assert.deepEqual(recorded(), HISTORY);
  assert.equal(runtime.remoteHostStatuses()[0]?.repos, 1);

  server.isReachable = false;
  server.breakLine();
  await here.until(() => runtime.status().errors.length > 0);
  for (let minute = 1; minute <= 60; minute++) {
    here.sleep(60);
    there.append(`work/${minute}.txt`, 'x', here.clock.now());
    await round();
  }
  there.setTime(here.clock.now());
  there.talk('s0', START_MS + MINUTE_MS);
  repo.commit('meanwhile');
  assert.match(runtime.remoteHostStatuses()[0]?.text ?? '', /^getrennt seit 10:00 – Der Rechner ist nicht erreichbar/);
  assert.ok(server.connections < 20, `${server.connections} attempts`);

  server.isReachable = true;
  here.sleep(300);
  await round();
  await round();
  assert.deepEqual(recorded(), { ...HISTORY, commits: 3, files: 60, tokens: HISTORY.tokens + 10 });
  assert.deepEqual(
    new Set(rows(runtime, 'tracker.error', 'code').map((row) => row.split(' ')[1])),
    new Set(['ssh_network']),
  );
  assert.deepEqual(runtime.status().errors, []);
});

test('a line that breaks in the middle of an answer counts nothing twice', async (t) => {
  const { here, there, server, runtime, round, recorded } = await start(t);
  for (let turn = 1; turn <= 30; turn++) there.talk('s3', HISTORY_MS + turn * MINUTE_MS, 'x'.repeat(100_000));
  server.breaksAfterBytes = 2_000_000;
  await round();
  assert.deepEqual(
    runtime.status().errors.map(({ collector, code }) => `${collector} ${code}`),
    ['remote:lab ssh_network'],
  );
  here.sleep(5);
  await round();
  assert.deepEqual(recorded(), { ...HISTORY, tokens: HISTORY.tokens + 300 });
});

test('a host that hangs holds up nothing here, and a pause ends its first import until it is over', async (t) => {
  const { here, server, runtime, round, recorded, hangInImport } = await start(t);
  const { importing, release } = await hangInImport();
  await here.pass(7);
  assert.ok(Number(runtime.lastWindowPollMs) >= START_MS + 5000);
  runtime.pause(null);
  release();
  await here.end(importing);
  assert.deepEqual([server.connections, recorded().logins, runtime.status().errors], [1, 0, []]);
  assert.ok(recorded().sessions < SESSIONS);
  runtime.resume();
  await round();
  assert.deepEqual(recorded(), HISTORY);
});

test('what is deleted during the first import stays deleted, and the deletion does not wait for it', async (t) => {
  const nothing = { commits: 0, logins: 0, files: 0, sessions: 0, tokens: 0 };
  for (const kind of ['range', 'everything'] as const) {
    await t.test(kind, async (inner) => {
      const { here, there, runtime, round, recorded, hangInImport } = await start(inner);
      const { importing, release } = await hangInImport();
      await here.end(kind === 'range' ? runtime.deleteRange(0, START_MS) : runtime.wipeAll());
      await here.end(importing);
      release();
      await round();
      assert.deepEqual(recorded(), nothing);
      there.talk('s0', START_MS + 2 * HOUR_MS);
      await round();
      assert.deepEqual(recorded(), { ...nothing, sessions: 1, tokens: 10 });
    });
  }
});

test('the poll of the files does not note again what changed in a deleted range', async (t) => {
  const { here, there, runtime, round, recorded } = await start(t);
  await round();
  there.append('work/read.txt', 'x', START_MS + 1000);
  there.setTime(START_MS + 2000);
  here.sleep(2);
  await round();
  assert.equal(recorded().files, 1);
  there.append('work/unread.txt', 'x', START_MS + 1000);
  await here.end(runtime.deleteRange(START_MS, START_MS + 2000));
  there.append('work/later.txt', 'x', START_MS + 2000);
  await round();
  const { seen } = readRemoteFilesState(runtime.store.kvGet('remote.lab.files.state'));
  assert.deepEqual([[...seen.keys()], recorded().files], [[`${there.home}/work/later.txt`], 1]);
});

test('a recovery brings back nothing that was deleted', async (t) => {
  const { here, runtime, round, recorded, recover } = await start(t);
  await round();
  await here.end(runtime.deleteRange(HISTORY_MS - HOUR_MS, START_MS - HOUR_MS));
  await recover();
  await round();
  assert.deepEqual(recorded(), { commits: 0, logins: 0, files: 0, sessions: 0, tokens: 0 });
});

test('after a recovery a host without its history has its sessions again, and no older ones', async (t) => {
  const { there, round, recorded, recover } = await start(t, { importHistory: false });
  await round();
  for (const session of ['s0', 'new']) there.talk(session, START_MS + MINUTE_MS);
  await round();
  const before = recorded();
  assert.deepEqual([before.sessions, before.tokens], [2, 20]);
  await recover();
  await round();
  assert.deepEqual(recorded(), before);
});

test('a host without GNU tools says so instead of passing for an empty one', async (t) => {
  const { here, there, runtime, round } = await start(t);
  for (const tool of ['find', 'head', 'tail', 'base64']) there.tool(tool, `exec busybox ${tool} "$@"`);
  await round();
  assert.match(runtime.remoteHostStatuses()[0]?.text ?? '', /^verbunden, Fehler: Error: (find|head)/);
  const { checks } = await here.end(new RemoteSettingsService({ createShell: () => there.shell() }).test('lab'));
  assert.deepEqual(
    checks.filter(({ status }) => status === 'error').map(({ id }) => id),
    ['find', 'tools'],
  );
});

test('an answer that is too large is the failure of its part', async (t) => {
  const { there, runtime, round } = await start(t);
  there.tool('who', 'head -c 2000000 /dev/zero');
  await round();
  assert.deepEqual(
    runtime.status().errors.map(({ collector, code }) => `${collector} ${code}`),
    ['remote:lab:sessions poll_failed'],
  );
});

test('a folder that is too slow to search or list is the failure of its part, and costs no known repository a commit', async (t) => {
  const { here, there, server, repo, runtime, round, recorded } = await start(t, {
    git: { roots: ['~/slow', '~/src'] },
    codex: { sessionsDir: '~/slow' },
    files: { enabled: true, includeFolders: ['~/slow', '~/work'], excludeGlobs: ['known/**'] },
  });
  const known = GitRepo.create(`${there.home}/slow/known`, HISTORY_MS);
  await round();
  // The signal tells the real `timeout` that its time is up.
  there.tool('timeout', 'export DEADLINE=$$; exec /usr/bin/timeout "$@"');
  const slow = `echo >>~/tries; kill -ALRM $DEADLINE; sleep 70`;
  there.tool('find', `[ "$1 $2" = "-H $HOME/slow" ] && { ${slow}; }; ${FIND}`);
  const failuresAfter = async (seconds: number) => {
    here.sleep(seconds);
    await round();
    return runtime.status().errors.map(({ collector, detail }) => `${collector} ${detail?.replace(there.home, '~')}`);
  };
  for (const each of [repo, known]) each.commit('later');
  there.append('work/new.txt', 'x', START_MS + 1000);
  const failures = [
    'remote:lab:codex Error: listing "~/slow" took longer than 55 s',
    'remote:lab:files Error: listing "~/slow" took longer than 55 s',
    'remote:lab:git Error: 1 repository error(s), first: "~/slow": the search took longer than 55 s',
  ];
  assert.deepEqual([await failuresAfter(3600), await failuresAfter(60)], [failures, failures]);
  assert.deepEqual(recorded(), { ...HISTORY, commits: 4, files: 1 });
  assert.deepEqual([readFileSync(`${there.home}/tries`).length, server.connections], [3, 1]);

  there.tool('find', FIND);
  there.append('slow/late.txt', 'x', START_MS + 1000);
  assert.deepEqual([await failuresAfter(600), await failuresAfter(3000)], [failures.slice(2), []]);
  assert.deepEqual(recorded(), { ...HISTORY, commits: 4, files: 2 });
});

test('a search or a listing that was cut at its limit says so, and what it found is read', async (t) => {
  const { there, runtime, round, recorded } = await start(t);
  // All but the first lie inside it, so that they cost no request.
  const search = `*'-name .git'*) ${records('d $2/app/%g', 2000)};;`;
  there.tool(
    'find',
    `/usr/bin/find "$@"; case "$*" in ${search} *tool-results*) ${records('l 1 1 %g', 50_000)};; esac`,
  );
  await round();
  assert.deepEqual(
    runtime.status().errors.map(({ detail }) => detail?.replace(there.home, '~')),
    [
      'Error: the listing of "~/.claude/projects" was cut at 50000 entries, its folders are read one by one',
      'Error: 1 repository error(s), first: "~/src": the search was cut at 2000 repositories',
    ],
  );
  assert.deepEqual(recorded(), HISTORY);
});

test('a damaged work tree costs no commit of another one', async (t) => {
  const damages = [
    ['src/linked/.git', 'gitdir: /srv/\0\0\n'],
    ['src/linked/.git', `gitdir: /${'x'.repeat(200_000)}\n`],
    ['src/linked/.git/commondir', '\0\0\0\0\0\0'],
  ] as const;
  for (const [file, content] of damages) {
    await t.test(`${content.length} bytes in ${file}`, async (inner) => {
      const { there, round, recorded } = await start(inner);
      there.append(file, content);
      await round();
      assert.deepEqual(recorded(), HISTORY);
    });
  }
});

test('files that change during a pause stay out, also when it spans a restart, and the rest is read late', async (t) => {
  const { here, there, repo, runtime, round, recorded, restart } = await start(t);
  const change = (name: string) => {
    here.sleep(600);
    there.append(`work/${name}`, 'x', here.clock.now());
    there.setTime(here.clock.advance(MINUTE_MS));
  };
  await round();
  change('before');
  runtime.pause(null);
  change('paused');
  repo.commit('paused');
  await restart(() => change('paused-and-not-running'));
  change('paused-again');
  const resumed = await restart();
  resumed.resume();
  change('between');
  resumed.pause(15);
  const last = await restart(() => ['paused-for-a-time', 'after'].map(change));
  await round();
  const paths = rows(last, 'file.changed', 'FilePath').map((row) => row.split('/').at(-1));
  assert.deepEqual([paths, recorded().commits], [['before', 'between', 'after'], 3]);
});

test('files that changed during a pause stay out also when its row goes with a later day', async (t) => {
  const { here, there, runtime, round } = await start(t);
  await round();
  runtime.pause(null);
  there.append('work/paused.txt', 'x', here.clock.advance(HOUR_MS));
  const nextDayMs = here.clock.advance(HOUR_MS);
  await here.pass(30);
  await here.end(runtime.deleteRange(nextDayMs, here.clock.now()));
  runtime.resume();
  there.append('work/resumed.txt', 'x', here.clock.now());
  there.setTime(here.clock.now());
  await round();
  assert.match(rows(runtime, 'file.changed', 'FilePath').join(), /^\S+ \S+resumed.txt$/);
});

test('no failure brings the name of a folder over there into the log', async (t) => {
  const folder = 'work/Kunde "Müller" GmbH';
  const files = { enabled: true, includeFolders: [`~/${folder}`] };
  const { here, there, runtime, round } = await start(t, { files });
  const logged = async () => {
    here.sleep(60);
    await round();
    const changes = runtime.status().errors.map((interval) => formatErrorChange({ kind: 'opened', interval }));
    return changes.map(({ message }) => message.replace(/^.*?Error: /, ''));
  };
  assert.deepEqual(await logged(), ['folder not found on the machine: "<path>"']);
  there.append(`${folder}/old`, 'x', HISTORY_MS);
  await round();
  there.tool('find', `case "$*" in *-newermt*) ${records('f 1 1 %g', 5001)}; exit;; esac; ${FIND}`);
  assert.deepEqual(await logged(), ['more changed files than one poll reads in "<path>", the rest was skipped']);
  there.tool('date', 'echo never');
  assert.deepEqual(await logged(), ['unexpected answer while listing "<path>": "NOW=never"']);
});

/** Prints numbered records as `find` does, with a tab for each blank. */
function records(format: string, count: number): string {
  return `seq -f "${format}" ${count} | tr ' \\n' '\\t\\0'`;
}

async function start(t: TestContext, settings: object = {}) {
  const there = RemoteMachine.of(t);
  const server = await SshServer.inFrontOf(t, there);
  const repo = GitRepo.create(`${there.home}/src/app`, HISTORY_MS);
  for (const subject of ['first', 'second']) repo.commit(subject);
  for (let i = 0; i < SESSIONS; i++) there.talk(`s${i}`, HISTORY_MS);
  there.append('work/old.txt', 'x', HISTORY_MS);
  there.setTime(START_MS);
  there.tool('last', `echo "$(id -un) pts/1 laptop ${new Date(HISTORY_MS).toISOString()} - down (01:00)"`);
  there.tool('who', 'true');

  const here = new TestMachine(t);
  here.createRemoteShell = () => there.shell({ deps: { now: () => here.clock.now() } });
  const host = {
    id: 'lab',
    sshAlias: 'lab',
    label: 'Lab',
    git: { roots: ['~/src'] },
    files: { enabled: true, includeFolders: ['~/work'] },
    ...settings,
  };
  const config = { remote: { hosts: [host] } };
  let runtime = await here.start({ config });
  const restart = async (meanwhile: () => unknown = () => {}) => {
    await here.end(runtime.stop('quit'));
    meanwhile();
    runtime = await here.start({ config });
    return runtime;
  };
  const range = [HISTORY_MS - HOUR_MS, START_MS + 9 * HOUR_MS] as const;
  const recorded = () => {
    const counts = runtime.store.countsByType('lab');
    const models = [...runtime.agentUsage(...range).values()].flatMap(({ byModel }) => Object.values(byModel));
    return {
      commits: counts.get('git.commit') ?? 0,
      logins: counts.get('ssh.session') ?? 0,
      files: counts.get('file.changed') ?? 0,
      sessions: runtime.agentSessions(...range).filter(({ source }) => source === 'lab').length,
      tokens: models.reduce((sum, { output }) => sum + output, 0),
    };
  };
  /** Starts a round that gets no answer while it reads the transcripts. */
  const hangInImport = async () => {
    const hanging = `${there.folder}/hanging`;
    there.tool(
      'tail',
      `case "$*" in *s3.jsonl) touch ${hanging}; while [ -e ${hanging} ]; do sleep 0.05; done;; esac; exec /usr/bin/tail "$@"`,
    );
    const importing = runtime.runPendingNow();
    await here.until(() => existsSync(hanging));
    return { importing, release: () => [`${there.tools}/tail`, hanging].map((file) => rmSync(file)) };
  };
  const round = () => here.end(runtime.runPendingNow());
  /** Goes on with a runtime that had to rebuild the database. */
  const recover = async () => {
    await restart(() => corruptIndexEntryCount(runtime.databasePath, { hide: 1 }));
    assert.equal(runtime.storeStartup.kind, 'recovered');
  };
  return { here, there, server, repo, runtime, recorded, hangInImport, restart, round, recover };
}
