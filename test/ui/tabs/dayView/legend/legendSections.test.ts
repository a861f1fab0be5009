import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildDayModel } from '../../../../../src/ui/shared/dayModel.js';
import { buildLegendSections } from '../../../../../src/ui/tabs/dayView/legend/legendSections.js';
import { fullDay } from '../../../../support/fullDay.js';
import { uiDay } from '../../../../support/uiDay.js';

const day = fullDay('2026-09-16');
const { legend } = buildDayModel(day);
const rowsOf = (lane: string, of = legend) =>
  buildLegendSections(day, of).find(({ key }) => key === lane)?.entries ?? [];

test('a lane without data has no section, and every application has a row', () => {
  const empty = uiDay('2026-09-16');
  assert.deepEqual(buildLegendSections(empty, buildDayModel(empty).legend), []);
  assert.ok(legend.windows.rest.length > 0);
  assert.deepEqual(new Set(rowsOf('fenster').map(({ key }) => key)), new Set(legend.windows.colorIndexByKey.keys()));
});

test('a workspace of two agents has one key and one colour, and the time of each agent', () => {
  const texts = (lane: string) => rowsOf(lane).map((row) => `${row.label} ${row.amountText} ${row.extra?.title}`);
  assert.deepEqual(texts('claude'), ['billing 3:43 2 Sessions', 'checkout 1:30 1 Session']);
  assert.deepEqual(texts('codex'), ['checkout 2:35 1 Session']);
  const [claude, codex] = [rowsOf('claude')[1], rowsOf('codex')[0]];
  assert.deepEqual([claude?.key, claude?.colour], [codex?.key, codex?.colour]);
});

test('files above the folders count for the shares, and only the machines are not ranked', () => {
  const entries = legend.files.legend.entries.slice(0, 2).map((entry, i) => ({ ...entry, changes: 4 + 2 * i }));
  const files = { ...legend.files, legend: { entries, rest: [], aboveLevelChanges: 10 } };
  assert.deepEqual(
    rowsOf('dateien', { ...legend, files }).map(({ share }) => share),
    [0.3, 0.2],
  );
  const sources = { entries: legend.sources.entries.map((entry, count) => ({ ...entry, count })) };
  assert.deepEqual(
    rowsOf('rechner', { ...legend, sources }).map(({ key }) => key),
    ['local', 'buildbox', 'pi'],
  );
});
