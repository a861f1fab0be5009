import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { UiSignal } from '../../../src/shared/bridge/day.js';
import {
  buildAppSummary,
  buildWindowTitleSummary,
  type WindowMatch,
  windowPieces,
} from '../../../src/ui/shared/windowSummary.js';
import { at, span } from '../../support/at.js';
import { windowRow } from '../../support/dayRows.js';

function piecesOf(signals: readonly UiSignal[], selection: readonly string[] = [], match?: WindowMatch) {
  return windowPieces({ signals, fromMs: 0, toMs: at('24:00'), nowMs: at('12:00') }, selection.map(span), match);
}

const minutes = (ms: number) => ms / at('0:01');

test('a title of two applications is one row, and stands under each with its own time', () => {
  const pieces = piecesOf([
    windowRow('09:00-09:05', 'Browser', 'Plan'),
    windowRow('09:05-09:20', 'Editor', 'Plan'),
    windowRow('09:15-09:25', 'Editor', 'Plan'),
    windowRow('10:00-11:00', 'Browser', ''),
    windowRow('11:00-11:01', 'Clock', ''),
  ]);
  const { rows, apps, totalMs } = buildWindowTitleSummary(pieces);
  assert.deepEqual(rows, [{ title: 'Plan', ms: at('0:25'), app: 'Editor', spans: [span('09:00-09:25')] }]);
  assert.deepEqual([apps, minutes(totalMs)], [['Browser', 'Editor'], 25]);
  assert.deepEqual(
    buildAppSummary(pieces).rows.map(({ key, ms, titles }) => [key, minutes(ms), titles.map((row) => minutes(row.ms))]),
    [
      ['Browser', 65, [5]],
      ['Editor', 20, [20]],
      ['Clock', 1, []],
    ],
  );
});

test('windows are cut to the day, and an open one runs until now', () => {
  const open = (times: string) => ({ ...windowRow(times, 'Editor', 'a'), endMs: null });
  const lastNight = { ...windowRow('00:00-00:10', 'Editor', 'a'), beginMs: -at('1:00') };
  const { totalMs, firstMs, lastMs } = buildAppSummary(piecesOf([lastNight, open('11:30-0'), open('12:30-0')]));
  assert.deepEqual([minutes(totalMs), firstMs, lastMs], [40, 0, at('12:00')]);
  assert.equal(buildAppSummary(piecesOf([lastNight], ['05:00-06:00'])).firstMs, null);
});

test('switches count neither across the gap of a selection nor between equal neighbours', () => {
  const signals = [
    windowRow('09:00-09:10', 'A', 'a'),
    windowRow('09:10-09:20', 'B', 'b'),
    windowRow('09:20-09:25', 'A', 'a'),
    windowRow('09:25-09:30', 'A', 'other'),
  ];
  const switches = (...selection: string[]) => buildAppSummary(piecesOf(signals, selection)).switches;
  assert.deepEqual(
    [switches(), switches('09:00-09:05', '09:15-09:25'), switches('09:00-09:15', '09:15-09:30')],
    [2, 1, 2],
  );
});

test('blanked windows are one nameless entry, behind its equals, and no search finds them', () => {
  const signals = [
    windowRow('09:00-09:10', 'Bank', 'Account', { redacted: true }),
    windowRow('10:00-10:10', 'Zed', 'z'),
  ];
  const { rows } = buildAppSummary(piecesOf(signals));
  assert.deepEqual(
    rows.map(({ app, titles }) => [app, titles.length]),
    [
      ['Zed', 1],
      ['', 0],
    ],
  );
  assert.deepEqual(buildWindowTitleSummary(piecesOf(signals)).apps, ['Zed']);
  assert.equal(minutes(buildAppSummary(piecesOf(signals, [], () => true)).totalMs), 10);
});

test('titles beyond the caps are only counted', () => {
  const pieces = piecesOf(Array.from({ length: 250 }, (_, n) => windowRow(`0:${n}-0:${n + 1}`, 'Editor', `t${n}`)));
  const { rows, more } = buildWindowTitleSummary(pieces);
  const [editor] = buildAppSummary(pieces).rows;
  assert.deepEqual([rows.length, more, editor?.titles.length, editor?.moreTitles], [200, 50, 8, 242]);
});
