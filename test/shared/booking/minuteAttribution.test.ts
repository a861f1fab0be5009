import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookingAnchor, combineAnchors } from '../../../src/shared/booking/anchors.js';
import { attributeMinutes } from '../../../src/shared/booking/attributeMinutes.js';
import type { AttributionOptions } from '../../../src/shared/booking/emissions.js';
import { minuteDistributions } from '../../../src/shared/booking/minuteDistributions.js';
import type { MinuteEvidence } from '../../../src/shared/booking/minuteEvidence.js';
import { segmentsOf } from '../../../src/shared/booking/minuteLabels.js';

const MINUTE_MS = 60_000;
const MODEL = {
  templates: [
    { key: 'T1', score: 2 },
    { key: 'T2', score: 1 },
  ],
};

function anchor(token: string, templateKey: string, weight = 1): BookingAnchor {
  return { token, templateKey, weight, source: 'erklaert', support: 0 };
}

/** Minutes written as `a3` for a token with its weight, `a2+b1` for two, `.` for silence and `-` for absence. */
function minutes(text: string): MinuteEvidence[] {
  return text.split(' ').map((minute, i) => ({
    minuteMs: i * MINUTE_MS,
    present: minute !== '-',
    tokens: new Map((minute.match(/[a-z]\d+/g) ?? []).map((token) => [token.charAt(0), Number(token.slice(1))])),
  }));
}

const ANCHORS = combineAnchors([anchor('a', 'T1'), anchor('b', 'T2')], []);

function labels(text: string, options: AttributionOptions = {}) {
  return attributeMinutes(minutes(text), ANCHORS, MODEL, options);
}

function keys(text: string, options?: AttributionOptions): string {
  return labels(text, options)
    .map(({ key }) => key)
    .join(' ');
}

test('a template is only left for evidence that is worth two changes', () => {
  const options = { priorWeight: 0 };
  assert.equal(keys('a3 a3 b8 a3 a3', options), 'T1 T1 T1 T1 T1');
  assert.equal(keys('a3 a3 b9 a3 a3', options), 'T1 T1 T2 T1 T1');
  const glance = labels('a3 a3 b8 a3 a3', options)[2];
  assert.deepEqual([glance?.confidence, glance?.evidence], [0, ['b']]);
});

test('silence ends a template after a while, absence never does', () => {
  const between = (count: number, minute: string) => keys(`a3 a3 a3 ${`${minute} `.repeat(count)}a3 a3 a3`);
  assert.doesNotMatch(between(17, '.'), /unbekannt/);
  assert.match(between(18, '.'), /^T1 T1 T1 (unbekannt ){18}T1 T1 T1$/);
  assert.match(between(300, '-'), /^T1 T1 T1 (abwesend ){300}T1 T1 T1$/);
});

test('a label names what speaks for it first', () => {
  const [label] = labels('a1+b1+c3+d2', { priorWeight: 0, maxEvidence: 3 });
  assert.deepEqual(label, { minuteMs: 0, key: 'T1', confidence: 0.4, evidence: ['a', 'c', 'd'] });
  assert.deepEqual(labels('a1', { maxEvidence: 0 })[0]?.evidence, []);
  assert.deepEqual(attributeMinutes([], ANCHORS, MODEL), []);
});

test('each minute is shared by what its tokens say', () => {
  const shares = (text: string, options: AttributionOptions = {}, anchors = ANCHORS) =>
    minuteDistributions(minutes(text), anchors, MODEL, options).map((minute) =>
      Object.fromEntries([...minute.shares].map(([key, share]) => [key, Number(share.toFixed(9))])),
    );
  const half = combineAnchors([anchor('a', 'T1'), anchor('b', 'T2', 0.5)], []);
  assert.deepEqual(shares('a2+b1 . - c9', {}, half), [{ T1: 0.8, T2: 0.2 }, {}, {}, { unbekannt: 1 }]);
  // As much as the unknown: the prior decides.
  assert.deepEqual(shares('b1', { priorWeight: 0 }, half), [{ unbekannt: 1 }]);
  assert.deepEqual(shares('b1', {}, half), [{ T2: 1 }]);
  assert.deepEqual(shares('c1', { priorWeight: 0.6 }), [{ T1: 0.666666667, T2: 0.333333333 }]);
});

test('neighbouring minutes with one key make a segment', () => {
  const label = (minute: number, key: string, ...evidence: string[]) => ({
    minuteMs: minute * MINUTE_MS,
    key,
    confidence: 1,
    evidence,
  });
  const segments = segmentsOf([
    label(0, 'T1', 'b', 'a'),
    label(1, 'T1', 'c'),
    label(2, 'T1', 'c'),
    label(4, 'T1'),
    label(5, 'T2'),
  ]);
  assert.deepEqual(segments, [
    { beginMs: 0, endMs: 3 * MINUTE_MS, key: 'T1', evidence: ['c', 'a', 'b'] },
    { beginMs: 4 * MINUTE_MS, endMs: 5 * MINUTE_MS, key: 'T1', evidence: [] },
    { beginMs: 5 * MINUTE_MS, endMs: 6 * MINUTE_MS, key: 'T2', evidence: [] },
  ]);
});
