import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { appendFileSync, mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import type { JsonRecord } from '../../../src/core/agents/parseHelpers.js';
import type { FsPort } from '../../../src/core/fs/fsPort.js';
import { localFs } from '../../../src/core/fs/localFs.js';
import { ClaudeHistoryParser } from '../../../src/core/taskboard/history/claudeHistoryParser.js';
import { HistoryReader } from '../../../src/core/taskboard/history/historyReader.js';
import { ProcessLister } from '../../../src/core/taskboard/lister.js';
import { TaskBoard } from '../../../src/core/taskboard/taskBoard.js';
import { DAY_MS, HOUR_MS } from '../../../src/shared/base/time.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { tempFolder } from '../../support/tempFolder.js';
import { claude, codex, createCodexState, jsonLines, START_MS, stateOf, uuid } from './records.js';

type Watch = (target: string, offset?: number) => unknown;

/** The machine's files, with a word from the test before each read. */
function watchedFs(before: Watch): FsPort {
  return {
    path,
    stat: (file) => localFs.stat(file),
    read: async (file, offset, length) => {
      await before(file, offset);
      return localFs.read(file, offset, length);
    },
    readdir: (folder) => localFs.readdir(folder),
  };
}

class WatchedLister extends ProcessLister {
  constructor(private readonly before: Watch) {
    super();
  }

  override async entries(folder: string, suffix: string) {
    await this.before(folder);
    return super.entries(folder, suffix);
  }
}

function machine(t: TestContext, before: Watch = () => {}, firstAnswerMs = 60_000) {
  const home = tempFolder(t);
  const clock = new FakeClock(START_MS);
  const sources = { claudeProjectsDir: path.join(home, 'projects'), codexHome: path.join(home, 'codex') };
  const desktopIndexRoots = [path.join(home, 'desktop')];
  const warnings: string[] = [];
  const board = new TaskBoard({
    warn: (message) => warnings.push(message),
    now: () => clock.now(),
    firstAnswerMs,
    desktopIndexRoots,
    fs: watchedFs(before),
    lister: new WatchedLister(before),
  });
  t.after(() => board.stop());
  const write = (name: string, text: string, ageMs = 0) => {
    const file = path.join(home, name);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, text);
    utimesSync(file, new Date(START_MS - ageMs), new Date(START_MS - ageMs));
    return file;
  };
  const session = (name: string, title: string, ageMs = 0, more = {}) =>
    write(
      `projects/${name}.jsonl`,
      jsonLines([claude.user(title, more), claude.says('Done.', 'end_turn')], START_MS - ageMs),
      ageMs,
    );
  const poll = () => {
    clock.advance(3000);
    return board.snapshot(sources);
  };
  return { board, sources, write, session, poll, warnings };
}

test('every record is fed once: across half a line, a failed read and a file that was cut', async (t) => {
  const file = path.join(tempFolder(t), 'session.jsonl');
  const seen: unknown[] = [];
  let failures = 1;
  const reader = new HistoryReader(
    () => ({
      record: ({ n }) => {
        seen.push(n);
        if (n === 'bad') throw new Error('the parser failed');
      },
      result: () => new ClaudeHistoryParser().result(0, 0),
    }),
    watchedFs((_, offset = 0) => {
      if (offset > 1_000_000 && failures-- > 0) throw new Error('locked');
    }),
  );
  const fed = async () => {
    const answer = await reader.read(file, 0);
    if (answer instanceof Error) seen.push(answer.message);
    return [...seen.splice(0), ...(answer === 'gone' ? [answer] : [])];
  };
  assert.deepEqual(await fed(), ['gone']);
  writeFileSync(file, '\uFEFF{"n":1}\r\n\n[2]\nno JSON\n{"n":');
  assert.deepEqual(await fed(), [1]);
  appendFileSync(file, `2}\n{"n":3,"long":"${'ä'.repeat(600_000)}"}\n`);
  assert.deepEqual(await fed(), [2, 'locked']);
  assert.deepEqual(await fed(), [3]);
  writeFileSync(file, '{"n":4}\n{"n":"bad"}\n');
  assert.deepEqual(await fed(), [4, 'bad', 'the parser failed']);
  assert.deepEqual(await fed(), ['the parser failed']);
  writeFileSync(file, '{"n":5}\n');
  assert.deepEqual(await fed(), [5]);
});

test('the board holds each Claude Code session of the last 30 days once, as the desktop app names it', async (t) => {
  const { board, session, write, poll } = machine(t);
  session(`a/${uuid(1)}`, 'Newest copy', 2000, { cwd: 'C:\\work\\billing\\' });
  session(`b/${uuid(1)}`, 'Older copy', 3000);
  session('a/cites', 'Only cites it', 1000, { sessionId: uuid(1) });
  session('a/other', 'Named by its records', 4000, { sessionId: uuid(2) });
  session(`a/${uuid(3)}`, 'Too old', 31 * DAY_MS);
  session(`a/${uuid(4)}`, 'Archived');
  session(`a/${uuid(1)}/subagents/${uuid(5)}`, 'Subagent');
  write(
    'desktop/x/2.json',
    JSON.stringify({ cliSessionId: uuid(2), sessionId: `local_${uuid(9)}`, title: 'From the app' }),
  );
  write('desktop/x/4.json', JSON.stringify({ cliSessionId: uuid(4), isArchived: true }));
  write('desktop/x/half.json', '{"cliSess');

  const { tasks, sources, loading } = await poll();
  assert.deepEqual(
    tasks.map(({ title, project, canOpen }) => [title, project, canOpen]),
    [
      ['Newest copy', 'billing', false],
      ['From the app', '', true],
    ],
  );
  assert.deepEqual([sources.map(({ state }) => state), loading], [['ok', 'unavailable'], null]);
  assert.equal(board.openUrl(`claude:${uuid(2)}`), `claude://code/continue?session=local_${uuid(9)}`);
  assert.ok(!('activity' in (tasks[0] ?? {})));
  assert.equal((await board.detail(`claude:${uuid(1)}`))?.activity.length, 2);
});

test('a living Claude Code process tells that its session asks, and that it was not closed', async (t) => {
  const { board, write, poll } = machine(t);
  const id = `claude:${uuid(1)}`;
  write(`projects/a/${uuid(1)}.jsonl`, jsonLines([claude.user('Ask me')], START_MS - HOUR_MS / 2));
  const [asks, closed, quiet] = ['attention ask', 'idle cutOff unanswered', 'unknown request'];
  const waiting = { pid: process.pid, sessionId: uuid(1), status: 'waiting', waitingFor: 'input needed' };
  const cases: readonly (readonly [string, JsonRecord, string, sinceBootMs?: number])[] = [
    ['a question', {}, asks],
    ['a permission', { waitingFor: 'permission prompt' }, asks],
    ['a menu that the user opened', { waitingFor: 'dialog open' }, quiet],
    ['a long thought', { status: 'busy' }, 'running request'],
    ['another session', { sessionId: uuid(2) }, closed],
    ['a killed process', { pid: spawnSync(process.execPath, ['-v']).pid }, closed],
    ['no process id', { pid: 0 }, closed],
    ['a process id from before the boot', {}, closed, -HOUR_MS],
  ];
  for (const [name, different, state, sinceBootMs = os.uptime() * 1000] of cases) {
    const file = write('sessions/1.json', JSON.stringify({ ...waiting, ...different }));
    const written = new Date(Date.now() - os.uptime() * 1000 + sinceBootMs);
    utimesSync(file, written, written);
    const shown = [(await poll()).tasks[0], await board.detail(id)];
    assert.deepEqual(
      shown.map((task) => task && stateOf(task)),
      [state, state],
      name,
    );
  }
});

test('a session that was sent to the background leaves the board for its copy, unless it goes on', async (t) => {
  const { session, write, poll } = machine(t);
  const movedTo = (number: number) => ({ type: 'continued-in', continuedInSessionId: uuid(number) });
  const titlesAfter = async (target: string, ...records: JsonRecord[]) => {
    appendFileSync(target, jsonLines(records));
    return (await poll()).tasks.map(({ title }) => title).sort();
  };
  write('desktop/x/4.json', JSON.stringify({ cliSessionId: uuid(4), isArchived: true }));
  const putAway = session(`a/${uuid(3)}`, 'Put away');
  const file = session(`a/${uuid(1)}`, 'Origin');
  // The copy is written only with the next prompt, but for its title.
  assert.deepEqual(await titlesAfter(putAway, movedTo(4)), ['Origin', 'Put away']);
  const copy = write(`projects/b/${uuid(2)}.jsonl`, jsonLines([{ type: 'custom-title', customTitle: 'Copy' }]));
  assert.deepEqual(await titlesAfter(file, movedTo(2), { type: 'last-prompt' }), ['Origin', 'Put away']);
  session(`a/${uuid(4)}`, 'Archived copy');
  assert.deepEqual(await titlesAfter(copy, claude.user('Go on'), movedTo(2)), ['Copy']);
  assert.deepEqual(await titlesAfter(file, claude.says('No response requested.', null, '<synthetic>')), ['Copy']);
  assert.deepEqual(await titlesAfter(file, claude.user('Go on here')), ['Copy', 'Origin']);
});

test('what cannot be read keeps its sessions as last known, and what is deleted leaves', async (t) => {
  let locked: string | null = null;
  const { board, session, poll } = machine(t, (target) => {
    if (target === locked) throw Object.assign(new Error('locked'), { code: 'EBUSY' });
  });
  const id = `claude:${uuid(1)}`;
  const file = session(`a/${uuid(1)}`, 'Invoices');
  const state = async () => {
    const { tasks, unreadable, hasGaps } = await poll();
    return [tasks.map(({ status, lastKnown }) => `${status} ${lastKnown}`), unreadable, hasGaps];
  };
  assert.deepEqual(await state(), [['idle false'], [], false]);
  appendFileSync(file, jsonLines([claude.user('And the credit notes')]));
  locked = file;
  assert.deepEqual(await state(), [['idle true'], [id], false]);
  assert.equal((await board.detail(id))?.completionTruncated, true);
  locked = path.dirname(file);
  assert.deepEqual(await state(), [['idle true'], [id], true]);
  locked = null;
  assert.deepEqual(await state(), [['running false'], [], false]);
  rmSync(file);
  assert.equal(await board.detail(id), null);
  assert.deepEqual(await state(), [[], [], false]);
});

test('the cause of a failure is told once and without a path, and a missing agent is none', async (t) => {
  let failure: { target: string; code?: string } | null = null;
  const { write, session, poll, warnings } = machine(t, (target) => {
    if (target === failure?.target) throw Object.assign(new Error(`cannot read '${target}'`), failure);
  });
  const told = async () => {
    await poll();
    await poll();
    return warnings.splice(0);
  };
  assert.deepEqual(await told(), []);
  write('codex/config.toml', '');
  assert.deepEqual(await told(), []);
  createCodexState(write('codex/state_5.sqlite', '')).exec('ALTER TABLE threads DROP COLUMN model').close();
  assert.deepEqual(await told(), ['agent=codex unreadable=all cause="no such column: model"']);
  const file = session(`Kunde/${uuid(1)}`, 'Invoices');
  failure = { target: path.dirname(file), code: 'EACCES' };
  assert.deepEqual(await told(), ['agent=claude unreadable=some cause=EACCES']);
  failure = { target: file };
  assert.deepEqual(await told(), [`agent=claude unreadable=some cause="cannot read '<path>'"`]);
});

test('a first read answers with the newest sessions, and gives way when the settings change', async (t) => {
  const reached = Promise.withResolvers<void>();
  const release = Promise.withResolvers<void>();
  const read: string[] = [];
  const { board, sources, session, poll } = machine(
    t,
    (target, offset) => {
      if (offset === undefined || read.push(target) < 2) return undefined;
      reached.resolve();
      return release.promise;
    },
    0,
  );
  for (const number of [3, 1, 2]) session(`a/${uuid(number)}`, `Session ${number}`, number * 1000);
  await poll();
  await reached.promise;
  const { tasks, loading } = await poll();
  assert.deepEqual([tasks.map(({ title }) => title), loading], [['Session 1'], { done: 1, total: 3 }]);

  const switchedOff = board.snapshot({ ...sources, claudeProjectsDir: null });
  release.resolve();
  assert.deepEqual((await switchedOff).tasks, []);
  assert.equal(read.length, 2);
});

test('Codex threads come from the newest state database, which may be locked for a moment', async (t) => {
  const { board, write, poll } = machine(t);
  write('codex/state_9.sqlite', 'no database');
  const db = createCodexState(write('codex/state_10.sqlite', ''));
  t.after(() => db.close());
  const thread = (
    number: number,
    source: string,
    archived: number,
    records: JsonRecord[] = [codex.event('task_started')],
  ) => {
    const rollout = write(`codex/sessions/${number}.jsonl`, jsonLines(records));
    db.prepare("INSERT INTO threads VALUES (?, '', 'First line\nsecond', '/work/search', ?, ?, 'gpt', 'p', ?, ?)").run(
      uuid(number),
      START_MS / 1000,
      `\\\\?\\${rollout}`,
      archived,
      source,
    );
  };
  thread(1, 'cli', 0);
  thread(2, 'cli', 1);
  thread(3, 'subagent', 0);
  const listed = async () => (await poll()).tasks.map(({ title, project, status }) => [title, project, status]);
  assert.deepEqual(await listed(), [['First line', 'search', 'running']]);
  assert.equal(board.openUrl(uuid(1)), `codex://threads/${uuid(1)}`);

  // The timer can only release the lock if the board does not wait on the thread.
  db.exec("BEGIN EXCLUSIVE; CREATE TABLE projects (id, name); INSERT INTO projects VALUES ('p', 'Portal')");
  setTimeout(() => db.exec('COMMIT'), 50);
  assert.deepEqual(await listed(), [['First line', 'Portal', 'running']]);
});
