import assert from 'node:assert/strict';
import { test } from 'node:test';
import { labelMinutesFromBookings } from '../../../src/shared/booking/bookedMinutes.js';
import { deriveBookingTemplates } from '../../../src/shared/booking/bookingTemplates.js';
import { evaluateDay, sumScores } from '../../../src/shared/booking/dayScore.js';
import { ABSENT_KEY, UNKNOWN_KEY } from '../../../src/shared/booking/minuteLabels.js';
import { evaluatePeriods, sumPeriodScores } from '../../../src/shared/booking/periodScore.js';
import { replayLeaveOneDayOut } from '../../../src/shared/booking/replay.js';
import { at, span } from '../../support/at.js';

const MINUTE_MS = 60_000;
const T1 = '["p","t1"]';
const T2 = '["p","t2"]';

function bookingRow(times: string, project: string) {
  const { beginMs, endMs } = span(times);
  return { APP_BeginTime: beginMs, APP_EndTime: endMs, project: { objectUuid: project } };
}

/** The booked minutes of times such as `09:00-10:00`. */
function booked(times: string, key: string): [number, string][] {
  const { beginMs, endMs } = span(times);
  return Array.from({ length: (endMs - beginMs) / MINUTE_MS }, (_, i) => [beginMs + i * MINUTE_MS, key]);
}

test('a minute is booked on the first booking that holds its begin', () => {
  const rows = [
    bookingRow('09:00:30-09:02', 'a'),
    bookingRow('09:01-09:04', 'b'),
    bookingRow('23:58-24:30', 'a'),
    { APP_BeginTime: 'soon', APP_EndTime: 0 },
  ];
  const minutes = labelMinutesFromBookings(rows, { discriminators: ['project'] }, 0, at('24:00'));
  assert.deepEqual(
    minutes.map(({ minuteMs, key }) => [minuteMs / MINUTE_MS, key]),
    [
      [541, '["a"]'],
      [542, '["b"]'],
      [543, '["b"]'],
      [1438, '["a"]'],
      [1439, '["a"]'],
    ],
  );
});

test('labels are scored against the bookings', () => {
  const keys = [T1, T2, UNKNOWN_KEY, ABSENT_KEY, T1, ABSENT_KEY];
  const labels = keys.map((key, i) => ({ minuteMs: i * MINUTE_MS, key, confidence: 1, evidence: i < 2 ? ['a'] : [] }));
  const truth = new Map(booked('00:00-00:04', T1));
  const score = evaluateDay(labels, truth, { discriminators: ['project', 'task'], templates: [] });
  assert.deepEqual(score, {
    minutesPresent: 4,
    minutesBooked: 4,
    minutesWithEvidence: 2,
    correctTemplate: 1,
    correctProject: 2,
    wrong: 0,
    unknown: 1,
    absent: 1,
    proposedUnbooked: 1,
    byTemplate: new Map([
      [T1, { booked: 4, correct: 1, proposed: 2 }],
      [T2, { booked: 0, correct: 0, proposed: 1 }],
    ]),
    confusion: [
      { truth: T1, label: T2, minutes: 1, tokens: new Map([['a', 1]]) },
      { truth: T1, label: ABSENT_KEY, minutes: 1, tokens: new Map() },
      { truth: T1, label: UNKNOWN_KEY, minutes: 1, tokens: new Map() },
    ],
  });
  const twice = sumScores([score, score]);
  assert.equal(twice.minutesPresent, 8);
  assert.deepEqual(twice.confusion[0], { truth: T1, label: T2, minutes: 2, tokens: new Map([['a', 2]]) });
});

test('blocks are scored by how they divide the booked time', () => {
  const { beginMs, endMs } = span('09:00-10:00');
  const period = { beginMs, endMs, presentMinutes: 60, gridBeginMs: beginMs, gridEndMs: endMs };
  const blocks = [
    { ...span('09:00-09:45'), key: 'A' },
    { ...span('09:45-10:00'), key: 'B' },
  ];
  const total = (truth: [number, string][]) => sumPeriodScores(evaluatePeriods([period], blocks, new Map(truth)));
  const counts = { periods: 1, minutes: 60 };
  assert.deepEqual(total([...booked('09:00-09:30', 'A'), ...booked('09:30-10:00', 'B')]), {
    ...counts,
    bookedMinutes: 60,
    unbookedMinutes: 0,
    correct: 45,
    allocationError: 15,
  });
  assert.deepEqual(total(booked('09:00-09:30', 'A')), {
    ...counts,
    bookedMinutes: 30,
    unbookedMinutes: 30,
    correct: 30,
    allocationError: 0,
  });
});

test('a day is never scored with what its own bookings taught', () => {
  const days = [0, 1].map((day) => {
    const dayStartMs = day * at('24:00');
    const minutes = booked('09:00-10:00', '["a"]').map(([minuteMs]) => dayStartMs + minuteMs);
    return {
      dayStartMs,
      evidence: minutes.map((minuteMs) => ({ minuteMs, present: true, tokens: new Map([['repo', 3]]) })),
      truth: new Map(minutes.map((minuteMs) => [minuteMs, '["a"]'])),
    };
  });
  const entity = { name: 'Booking', primaryKeyName: 'id', displayPropertyName: 'text' };
  const properties = [{ name: 'project', dataType: 'Relation' }];
  const rows = [bookingRow('09:00-10:00', 'a'), bookingRow('10:00-11:00', 'b')];
  const model = deriveBookingTemplates({ ...entity, properties }, rows);
  const both = replayLeaveOneDayOut({ days, model });
  assert.deepEqual(
    both.scores.map(({ correctTemplate }) => correctTemplate),
    [60, 60],
  );
  assert.deepEqual(
    both.viterbiScores.map(({ correctTemplate }) => correctTemplate),
    [60, 60],
  );
  assert.deepEqual(both.blocksByDay[1], [{ beginMs: at('33:00'), endMs: at('34:00'), key: '["a"]', share: 1 }]);
  const alone = replayLeaveOneDayOut({ days: days.slice(0, 1), model });
  assert.deepEqual([alone.anchorsByDay[0]?.anchors, alone.scores[0]?.unknown], [[], 60]);
});
