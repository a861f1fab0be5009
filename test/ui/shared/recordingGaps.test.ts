import assert from 'node:assert/strict';
import { test } from 'node:test';
import { errorTexts, recordingState } from '../../../src/ui/shared/recordingGaps.js';
import { at, span } from '../../support/at.js';
import { signal } from '../../support/signals.js';

const failure = (times: string, collector = 'files') =>
  signal({ type: 'tracker.error', ...span(times), data: { collector, code: 'failed' } });
const pause = (begin: string, end: string | null = null) =>
  signal({ type: 'tracker.paused', beginMs: at(begin), endMs: end === null ? null : at(end) });

/** A day in UTC: the texts name local times. */
const midnight = new Date(2026, 8, 16).getTime();
const local = (row: ReturnType<typeof failure>) => ({
  ...row,
  beginMs: midnight + row.beginMs,
  endMs: row.endMs === null ? null : midnight + row.endMs,
});

function state(now: string, pauses: ReturnType<typeof pause>[], errors: ReturnType<typeof failure>[]) {
  const day = { fromMs: midnight, toMs: midnight + at('24:00'), nowMs: midnight + at(now) };
  return recordingState(pauses.map(local), errors.map(local), day);
}

test('a failure is told by what it costs the user', () => {
  const cases: [string, string, RegExp][] = [
    ['window', 'Fenster nicht aufgezeichnet', /neu starten/],
    ['config', 'Einstellungen nicht lesbar', /^$/],
    ['foo', '„foo“ nicht aufgezeichnet', /neu starten/],
    ['', 'Eine Quelle nicht aufgezeichnet', /neu starten/],
    ['remote:box-1', 'Rechner box-1 nicht erreichbar', /^SSH-Zugang/],
    ['remote:box-1:git', 'Rechner box-1: Git nicht aufgezeichnet', /^Hält es an: SSH-Zugang/],
    ['remote:box-1:unknown', 'Rechner box-1 nicht erreichbar', /^SSH-Zugang/],
  ];
  for (const [collector, title, remedy] of cases) {
    const texts = errorTexts(collector);
    assert.equal(texts.title, title);
    assert.match(texts.remedy, remedy, collector);
  }
});

test('pauses and serious failures are the gaps of a day, told in time order', () => {
  const { value, hint } = state(
    '20:00',
    [pause('14:58', '15:18')],
    [failure('16:05-16:12'), failure('09:00-09:00:30')],
  );
  assert.equal(value, '2 Lücken');
  assert.equal(
    hint,
    'novlet pausiert 14:58–15:18 · Dateien nicht aufgezeichnet 16:05–16:12. Dazu 1 kurzer Aussetzer unter einer ' +
      'Minute. Ob der Rechner ohne laufenden novlet benutzt wurde, kann novlet nicht erkennen.',
  );
});

test('a failure that has only just been seen is still open', () => {
  const justEnded = state('09:02', [], [failure('09:00-09:00:30')]);
  assert.match(justEnded.hint, /^Dateien nicht aufgezeichnet seit 09:00\./);
  assert.equal(state('09:10', [], [failure('09:00-09:00:30')]).value, 'keine Lücken');
});

test('a pause without an end lasts until midnight on a day that is over', () => {
  assert.match(state('20:00', [pause('18:00')], []).hint, /^novlet pausiert seit 18:00\./);
  assert.match(state('30:00', [pause('18:00')], []).hint, /^novlet pausiert ab 18:00\./);
});

test('a long list of gaps ends with their number', () => {
  const pauses = ['08', '09', '10', '11', '12', '13'].map((hour) => pause(`${hour}:00`, `${hour}:10`));
  assert.match(state('20:00', pauses, []).hint, /12:00–12:10 · und 1 weitere – Streifen links in „Aktiv“\. Ob/);
});
