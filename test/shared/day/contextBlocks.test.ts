import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  buildContextBlocks,
  buildContextLegend,
  type ContextSegment,
  REDACTED_APP_KEY,
} from '../../../src/shared/day/contextBlocks.js';
import { at, span } from '../../support/at.js';

function segment(key: string, times: string, fields: Partial<ContextSegment> = {}): ContextSegment {
  return { ...span(times), context: { key, label: key.toUpperCase(), kind: 'workspace' }, appKey: key, ...fields };
}

function blocksOf(segments: ContextSegment[], options = {}) {
  return buildContextBlocks(segments, { dayStartMs: 0, ...options });
}

test('a slice goes to the context with the most time in it, from one minute on', () => {
  const cases: { segments: ContextSegment[]; blocks: [string, string][] }[] = [
    { segments: [segment('a', '10:00:00-10:00:59')], blocks: [] },
    { segments: [segment('a', '10:00-10:01')], blocks: [['a', '10:00-10:05']] },
    { segments: [segment('a', '10:00-10:05')], blocks: [['a', '10:00-10:05']] },
    { segments: [segment('b', '10:02-10:04'), segment('a', '10:00-10:02')], blocks: [['a', '10:00-10:05']] },
    {
      segments: [segment('a', '10:03-10:12'), segment('b', '10:12-10:15')],
      blocks: [
        ['a', '10:00-10:10'],
        ['b', '10:10-10:15'],
      ],
    },
    { segments: [{ ...segment('a', '10:00-10:05'), endMs: null }], blocks: [] },
  ];
  for (const { segments, blocks } of cases) {
    assert.deepEqual(
      blocksOf(segments).map(({ contextKey, beginMs, endMs }) => ({ contextKey, beginMs, endMs })),
      blocks.map(([contextKey, times]) => ({ contextKey, ...span(times) })),
    );
  }
});

test('one foreign slice does not cut a block, two in a row do', () => {
  const winnersOf = (slices: string) =>
    blocksOf(
      [...slices].flatMap((key, index) =>
        key === '-' ? [] : [{ ...segment(key, '00:00-00:00'), beginMs: index * 300_000, endMs: (index + 1) * 300_000 }],
      ),
    )
      .map(({ contextKey, beginMs, endMs }) => contextKey.repeat((endMs - beginMs) / 300_000))
      .join('|');
  assert.deepEqual(['aabaa', 'aa-aa', 'aabbaa', 'ababa', 'baba'].map(winnersOf), [
    'aaaaa',
    'aaaaa',
    'aa|bb|aa',
    'aaaaa',
    'bbb|a',
  ]);
});

test('a block tells what was really in front inside the range', () => {
  const [block] = blocksOf(
    [
      segment('a', '10:00-10:06', { title: 'main.ts', appLabel: 'Editor' }),
      segment('geschwaerzt', '10:06-10:07', { appKey: REDACTED_APP_KEY }),
      segment('a', '10:07-10:08', { title: 'other.ts' }),
    ],
    { fromMs: at('10:02') },
  );
  assert.deepEqual(block, {
    ...span('10:00-10:10'),
    contextKey: 'a',
    label: 'A',
    kind: 'workspace',
    foregroundMs: at('00:06'),
    contextMs: at('00:05'),
    apps: [
      { key: 'a', label: 'Editor', ms: at('00:05') },
      { key: REDACTED_APP_KEY, label: '', ms: at('00:01') },
    ],
    titles: [
      { title: 'main.ts', ms: at('00:04') },
      { title: 'other.ts', ms: at('00:01') },
    ],
    segmentCount: 3,
  });
});

test('the legend adds up the blocks of a context, longest first', () => {
  const legend = buildContextLegend(
    blocksOf([segment('a', '10:00-10:20'), segment('b', '10:20-10:50'), segment('a', '10:50-11:10')]),
  );
  assert.deepEqual(
    legend.entries.map(({ key, durationMs }) => [key, durationMs]),
    [
      ['a', at('00:40')],
      ['b', at('00:30')],
    ],
  );
});
