import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { DayViewHost } from '../../../../src/ui/tabs/dayView/contract.js';
import { AxisSelection } from '../../../../src/ui/tabs/dayView/selection.js';
import { DrawState } from '../../../../src/ui/tabs/dayView/viewState.js';

const MORNING = [{ beginMs: 1, endMs: 2 }];
const EVENING = [{ beginMs: 8, endMs: 9 }];
const CODE = { lane: 'fenster', key: 'Code' } as const;

/** A view that has drawn nothing. */
function bareView() {
  const view = {
    panel: { querySelectorAll: () => [] },
    legendPart: { applyFilter: () => {} },
    drawn: new DrawState(),
    selection: [],
    searchTerms: [],
    highlightSources: new Map(),
    highlight: null,
    stickyFilter: null,
  } as unknown as DayViewHost;
  return { view, part: new AxisSelection(view) };
}

test('a band and the legend highlight that it brought come and go together', () => {
  const { view, part } = bareView();
  const state = () => [view.highlight?.id, view.stickyFilter?.key];
  part.setHighlight('app:Code', MORNING, CODE);
  assert.deepEqual(state(), ['app:Code', 'Code']);
  part.setHighlight('kw:cart', MORNING);
  assert.deepEqual(state(), ['kw:cart', undefined]);

  part.setHighlight('app:Code', MORNING, CODE);
  view.stickyFilter = { lane: 'fenster', key: 'Slack' };
  part.followFilter();
  assert.deepEqual(state(), [undefined, 'Slack']);
  for (const _ of ['on', 'off']) part.setHighlight('kw:cart', MORNING);
  assert.deepEqual(state(), [undefined, 'Slack']);
});

test('after a rebuild a band follows its row, and outlives it only while it is hidden or awaited', () => {
  const cases: [id: string, rebuilt: Partial<DayViewHost>, ranges: typeof MORNING | undefined][] = [
    ['kw:cart', { selection: EVENING, highlightSources: new Map([['kw:cart', { ranges: EVENING }]]) }, EVENING],
    ['kw:cart', {}, undefined],
    ['kw:cart', { searchTerms: ['x'] }, MORNING],
    ['kw:cart', { searchTerms: ['x'], selection: EVENING }, undefined],
    ['kw:cart', { aiPending: true }, undefined],
    ['ai-session:1', { aiPending: true, selection: EVENING }, MORNING],
  ];
  for (const [id, rebuilt, ranges] of cases) {
    const { view, part } = bareView();
    part.setHighlight(id, MORNING);
    Object.assign(view, rebuilt);
    part.refreshHighlight();
    assert.deepEqual(view.highlight?.ranges, ranges, `${id} ${Object.keys(rebuilt)}`);
  }
});
