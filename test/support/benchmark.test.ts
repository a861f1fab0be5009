import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { setEnvironment } from '../shell/linux/privateBus.js';
import { printFigure, printRatio } from './benchmark.js';
import { tempFolder } from './tempFolder.js';

test('a figure over either of its bounds is marked and listed, and so is one that could not be measured', (t) => {
  const list = path.join(tempFolder(t), 'over.txt');
  setEnvironment(t, { BENCH_OVER_FILE: list });
  const log = t.mock.method(console, 'log', () => {});
  printFigure('within', 120, 'MB', 120);
  printFigure('large', 121, 'MB', 120);
  printFigure('unknown', Number.NaN, 'MB', 120);
  printRatio('within (below 2 s)', 1999, 'a copy', 1000, 2);
  printRatio('slower', 251, 'a copy', 250, 1);
  printRatio('slow (below 1000 ms)', 1012, 'a copy', 1000, 20);
  const marked = log.mock.calls.flatMap((call) => /^OVER {2}(\w+)/.exec(call.arguments[0])?.[1] ?? []);
  assert.deepEqual(marked, ['large', 'unknown', 'slower', 'slow']);
  assert.deepEqual(readFileSync(list, 'utf8').match(/(?<=^ {2})\w+/gm), marked);
});
