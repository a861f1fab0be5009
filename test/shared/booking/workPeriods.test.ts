import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { MinuteDistribution } from '../../../src/shared/booking/minuteDistributions.js';
import type { MinuteEvidence } from '../../../src/shared/booking/minuteEvidence.js';
import { periodShares } from '../../../src/shared/booking/periodShares.js';
import { proposeFromEvidence } from '../../../src/shared/booking/proposal.js';
import { blocksToLabels, quarterBlocks } from '../../../src/shared/booking/proposedBlocks.js';
import { rasterRows } from '../../../src/shared/booking/rasterRows.js';
import { type WorkPeriod, workPeriods } from '../../../src/shared/booking/workPeriods.js';
import { at, span } from '../../support/at.js';

const MINUTE_MS = 60_000;
const MIDNIGHT = { gridOriginMs: 0 };

/** The minutes from 08:00 to 12:00, present during times such as `09:00-09:30`. */
function presence(...times: string[]): MinuteEvidence[] {
  const spans = times.map(span);
  return Array.from({ length: 240 }, (_, i) => at('08:00') + i * MINUTE_MS).map((minuteMs) => ({
    minuteMs,
    present: spans.some(({ beginMs, endMs }) => beginMs <= minuteMs && minuteMs < endMs),
    tokens: new Map(),
  }));
}

function period(times: string): WorkPeriod {
  const { beginMs, endMs } = span(times);
  return { beginMs, endMs, presentMinutes: 0, gridBeginMs: beginMs, gridEndMs: endMs };
}

/** The votes of the quarters of an hour from 09:00 on: `A 10 B 5` are ten minutes for A, then five for B. */
function votes(...quarters: string[]): MinuteDistribution[] {
  return quarters.flatMap((quarter, i) =>
    (quarter.match(/\w \d+/g) ?? [])
      .flatMap((vote) => Array<string>(Number(vote.slice(2))).fill(vote.charAt(0)))
      .map((key, minute) => ({
        minuteMs: at('09:00') + (i * 15 + minute) * MINUTE_MS,
        present: true,
        shares: new Map([[key, 1]]),
      })),
  );
}

test('a quarter of an hour without the user ends a period', () => {
  const counts = (...times: string[]) => workPeriods(presence(...times), MIDNIGHT).map((each) => each.presentMinutes);
  assert.deepEqual(counts('09:00-09:30', '09:44-10:00'), [46]);
  assert.deepEqual(counts('09:00-09:30', '09:45-10:00'), [30, 15]);
  assert.deepEqual(workPeriods([], MIDNIGHT), []);
});

test('a period begins and ends on the nearest lines of the raster', () => {
  const grid = (times: string) =>
    workPeriods(presence(times), MIDNIGHT).map(({ gridBeginMs, gridEndMs }) => [gridBeginMs, gridEndMs]);
  assert.deepEqual(grid('09:07-09:52'), [[at('09:00'), at('09:45')]]);
  assert.deepEqual(grid('09:08-09:53'), [[at('09:15'), at('10:00')]]);
  const [brief] = workPeriods(presence('10:01-10:06'), MIDNIGHT);
  assert.ok(brief && brief.gridBeginMs === brief.gridEndMs);
  assert.deepEqual([periodShares(brief, []), quarterBlocks(brief, [])], [[], []]);
});

test('the cells of a period are shared by votes, and what is less than a cell goes to the largest part', () => {
  const shares = (times: string, ...quarters: string[]) =>
    periodShares(period(times), votes(...quarters)).map(
      ({ key, minutes, share }) => `${key} ${minutes} ${share.toFixed(3)}`,
    );
  assert.deepEqual(shares('09:00-10:00', 'A 40 B 15 C 5'), ['A 45 0.667', 'B 15 0.250']);
  assert.deepEqual(shares('09:00-10:00', 'A 25 B 20 C 15'), ['A 30 0.417', 'B 15 0.333', 'C 15 0.250']);
  assert.deepEqual(shares('09:00-09:30', 'C 1 B 1 A 1'), ['A 30 0.333']);
  // Three equal remainders: the most votes first, then the key.
  assert.deepEqual(shares('09:00-10:30', 'A 16 B 10 C 10'), ['A 45 0.444', 'B 30 0.278', 'C 15 0.278']);
  // One of 49 cells: a forty-ninth is no binary fraction.
  assert.deepEqual(shares('09:00-21:15', 'A 48 B 1'), ['A 720 0.980', 'B 15 0.020']);
  assert.deepEqual(periodShares(period('09:00-10:00'), []), [
    { key: 'unbekannt', minutes: 60, share: 1, centreMs: at('09:30') },
  ]);
});

test('every cell goes to the template with the most votes in it', () => {
  const blocks = quarterBlocks(period('09:00-10:00'), votes('A 10 B 5', '', 'B 8', 'A 3 B 3'));
  assert.deepEqual(blocks, [
    { ...span('09:00-09:30'), key: 'A', share: 10 / 15 },
    { ...span('09:30-10:00'), key: 'B', share: 11 / 14 },
  ]);
  const late = quarterBlocks(period('09:00-10:00'), votes('', 'A 1', '', ''));
  assert.deepEqual(late, [{ ...span('09:00-10:00'), key: 'A', share: 1 }]);
  // The raster cut the first minutes off.
  const cut = quarterBlocks({ ...period('09:10-09:45'), gridBeginMs: at('09:15') }, votes('B 15', 'A 4', 'A 5'));
  assert.deepEqual(
    cut.map(({ key }) => key),
    ['B', 'A'],
  );
});

test('blocks become labels, also where the user was absent', () => {
  const blocks = [
    { ...span('09:00-09:02'), key: 'A', share: 0.5 },
    { ...span('09:01-09:02'), key: 'B', share: 1 },
  ];
  const labels = blocksToLabels(blocks, presence('09:01-09:03').slice(60, 64));
  assert.deepEqual(
    labels.map(({ key, confidence }) => [key, confidence]),
    [
      ['A', 0.5],
      ['B', 1],
      ['unbekannt', 0],
      ['abwesend', 0],
    ],
  );
});

test('a cell of the raster tells how many of its minutes said something', () => {
  const silent = { minuteMs: at('09:20'), present: true, shares: new Map() };
  const absent = { minuteMs: at('09:50'), present: false, shares: new Map() };
  assert.deepEqual(rasterRows([...votes('A 2 B 1'), silent, absent], MIDNIGHT), [
    {
      ...span('09:00-09:15'),
      presentMinutes: 3,
      votingMinutes: 3,
      minutes: new Map([
        ['A', 2],
        ['B', 1],
      ]),
    },
    { ...span('09:15-09:30'), presentMinutes: 1, votingMinutes: 0, minutes: new Map() },
  ]);
});

test('a day becomes a proposal from its evidence alone', () => {
  const evidence = presence('09:00-10:00', '10:30-11:00').map((minute) => ({
    ...minute,
    tokens: new Map(minute.minuteMs < at('09:50') ? [['repo', 2]] : []),
  }));
  const anchor = { token: 'repo', weight: 1, source: 'erklaert', support: 0 } as const;
  const anchors = [{ ...anchor, templateKey: 'A' }];
  const options = { dayStartMs: 0, templates: [], periodOptions: { gridOriginMs: 7 } };
  const proposal = proposeFromEvidence({ evidence, anchors, ...options });
  assert.deepEqual(proposal.blocks, [
    { ...span('09:00-10:00'), key: 'A', share: 1 },
    { ...span('10:30-11:00'), key: 'unbekannt', share: 1 },
  ]);
  assert.deepEqual(
    proposal.periods.map(({ shares }) => shares.map(({ minutes }) => minutes)),
    [[60], [30]],
  );
  assert.deepEqual([proposal.votingMinutes, proposal.rows.length], [50, 6]);
  const empty = { periods: [], blocks: [], rows: [], votingMinutes: 0 };
  assert.deepEqual(proposeFromEvidence({ evidence: [], anchors, ...options }), empty);
});
