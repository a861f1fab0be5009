import { linkSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { localFs } from '../src/core/fs/localFs.js';
import { ClaudeDesktopIndex } from '../src/core/taskboard/claudeDesktopIndex.js';
import { describeToolCall } from '../src/core/taskboard/history/toolLines.js';
import { ProcessLister } from '../src/core/taskboard/lister.js';
import { TaskBoard } from '../src/core/taskboard/taskBoard.js';
import { DAY_MS, MINUTE_MS } from '../src/shared/base/time.js';
import type { BoardSnapshot } from '../src/shared/taskboard/board.js';
import { claude, jsonLines, uuid } from '../test/core/taskboard/records.js';
import { measureMs, printFigure } from '../test/support/benchmark.js';
import { answeredTask, boardOf } from '../test/support/boardTasks.js';
import { PageStage } from '../test/support/pages.js';
import { trackerAnswers } from '../test/support/trackerAnswers.js';

const MIB = 1024 * 1024;

setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

const folder = mkdtempSync(path.join(os.tmpdir(), 'orvane-bench-'));
try {
  const quotes = '\\"'.repeat(MIB / 2);
  printFigure(
    'a script of 1 MB of quotes',
    measureMs(() => describeToolCall({ name: 'exec', input: quotes })),
    'ms',
    50,
  );
  await pollUnchanged();
  await readFirst();
  await readIndex();
  await drawCards();
} finally {
  rmSync(folder, { recursive: true, force: true });
}

async function pollUnchanged(): Promise<void> {
  const old = new Date(Date.now() - 40 * DAY_MS);
  const text = transcript(5, 100);
  const poll = boardOver('many', 5000, (file, number) => {
    writeFileSync(file, text);
    if (number >= 300) utimesSync(file, old, old);
  });
  while ((await poll()).loading);
  printFigure('a poll of 5,000 transcripts, 300 of them recent', await shortestMs(poll), 'ms', 60);
}

async function readFirst(): Promise<void> {
  const original = path.join(folder, 'original');
  writeFileSync(original, transcript(200, 20_000));
  const poll = boardOver('large', 500, (file) => linkSync(original, file));
  collectGarbage();
  const heapBefore = process.memoryUsage().heapUsed;
  const stalls = monitorEventLoopDelay({ resolution: 5 });
  stalls.enable();
  const begin = performance.now();
  await poll();
  printFigure('the first answer about 2 GB in 500 sessions', performance.now() - begin, 'ms', 300);
  while ((await poll()).loading) await wait(100);
  console.log(`all of it: ${((performance.now() - begin) / 1000).toFixed(1)} s`);
  printFigure('the longest stall', stalls.max / 1e6, 'ms', 100);
  collectGarbage();
  printFigure('memory kept', (process.memoryUsage().heapUsed - heapBefore) / MIB, 'MB', 40);
  await poll();
}

async function readIndex(): Promise<void> {
  const root = path.join(folder, 'desktop');
  mkdirSync(root);
  for (let number = 0; number < 1000; number++) {
    writeFileSync(
      path.join(root, `${number}.json`),
      JSON.stringify({ cliSessionId: uuid(number), more: 'x'.repeat(20_000) }),
    );
  }
  const index = new ClaudeDesktopIndex(localFs, new ProcessLister(), [root]);
  let nowMs = 0;
  const read = () => {
    nowMs += MINUTE_MS;
    return index.sessions(nowMs);
  };
  printFigure("1,000 unchanged files of the desktop app's index", await shortestMs(read), 'ms', 20);
}

async function drawCards(): Promise<void> {
  const stage = new PageStage();
  try {
    const nowMs = Date.now();
    const words = { lastMessage: 'word '.repeat(500), completionPreview: 'word '.repeat(100) };
    const tasks = Array.from({ length: 300 }, (_, n) =>
      answeredTask(uuid(n), nowMs - n * MINUTE_MS - (n < 100 ? 0 : 2 * DAY_MS), words),
    );
    const page = await stage.open({ answers: trackerAnswers({ 'taskboard:list': boardOf(nowMs, tasks) }) });
    await page.appears('.tab.is-active');
    page.window.push('tracker:select-tab', 'agenten');
    await page.appears('.agents-item');
    const draw = () =>
      page.window.check.run<number>(`(() => {
        const begin = performance.now();
        document.querySelector('.agents-head .seg[aria-pressed="false"]').click();
        document.body.getBoundingClientRect();
        return performance.now() - begin;
      })()`);
    const times: number[] = [];
    for (let round = 0; round < 10; round++) times.push(await draw());
    printFigure('drawing 100 waiting cards', Math.min(...times), 'ms', 60);
    const ask = () =>
      page.window.check.run('tracker.getAgentBoard().then(({ tasks }) => JSON.stringify(tasks).length)');
    printFigure('300 sessions to the window', await shortestMs(ask), 'ms', 40);
  } finally {
    await stage.close();
  }
}

/** Answers the poll of a board over so many transcripts. None of its answers comes from memory. */
function boardOver(
  name: string,
  count: number,
  write: (file: string, number: number) => void,
): () => Promise<BoardSnapshot> {
  const claudeProjectsDir = path.join(folder, name);
  for (let number = 0; number < count; number++) {
    const project = path.join(claudeProjectsDir, `project-${number % 50}`);
    mkdirSync(project, { recursive: true });
    write(path.join(project, `${uuid(number)}.jsonl`), number);
  }
  let nowMs = Date.now();
  const board = new TaskBoard({ now: () => nowMs, desktopIndexRoots: [] });
  return () => {
    nowMs += 3000;
    return board.snapshot({ claudeProjectsDir, codexHome: null });
  };
}

function transcript(steps: number, outputLength: number): string {
  const work = Array.from({ length: steps }, (_, n) => [
    claude.says(`Step ${n}: `.padEnd(200, 'word ')),
    claude.calls(`c${n}`, 'Bash', { command: 'npm test', description: 'Run the tests' }),
    claude.result(`c${n}`, 'x'.repeat(outputLength)),
  ]);
  return jsonLines([claude.user('Round the invoices'), ...work.flat(), claude.says('Done.', 'end_turn')]);
}

async function shortestMs(run: () => Promise<unknown>): Promise<number> {
  let shortest = Infinity;
  for (let round = 0; round < 10; round++) {
    const begin = performance.now();
    await run();
    shortest = Math.min(shortest, performance.now() - begin);
  }
  return shortest;
}
