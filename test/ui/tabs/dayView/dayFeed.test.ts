import assert from 'node:assert/strict';
import { beforeEach, mock, test } from 'node:test';
import type { UiDay } from '../../../../src/shared/bridge/day.js';
import { SHUTTING_DOWN_MARKER } from '../../../../src/shared/model/shuttingDown.js';
import { canSkipRedraw, DayFeed } from '../../../../src/ui/tabs/dayView/dayFeed.js';
import { uiDay } from '../../../support/uiDay.js';

const MINUTE_MS = 60_000;
const TODAY = '2026-09-16';
const YESTERDAY = '2026-09-15';

beforeEach(() => {
  mock.timers.reset();
  mock.timers.enable({ apis: ['setInterval', 'Date'], now: new Date(2026, 8, 16, 23, 50).getTime() });
});

/** A feed whose requests a test answers, and what became of them in order. */
function staged() {
  const requests: { readonly dayKey: string; readonly answer: (answer: UiDay | Error) => Promise<void> }[] = [];
  const events: string[] = [];
  const host = { isEditing: false, isPageHidden: false, quiet: Promise.resolve() };
  const feed: DayFeed = new DayFeed({
    getDay: (dayKey) =>
      new Promise((resolve, reject) => {
        requests.push({
          dayKey,
          answer: async (answer) => {
            if (answer instanceof Error) reject(answer);
            else resolve(answer);
            await settled();
          },
        });
      }),
    isPageHidden: () => host.isPageHidden,
    isEditing: () => host.isEditing,
    quiet: () => host.quiet,
    otherDayBegins: () => events.push('other day'),
    dayEnded: () => events.push('day ended'),
    draw: () => {
      events.push(`draw ${feed.error ?? feed.day?.dayKey}`);
      feed.drew();
    },
    moveClock: () => events.push('clock'),
    moveAge: () => {},
  });
  /** Answers the only open request with its day. */
  const answer = async (version = 'v1') => {
    const request = requests.shift();
    assert.ok(request, 'nothing was asked for');
    await request.answer(uiDay(request.dayKey, { version }));
  };
  const asked = () => requests.map(({ dayKey }) => dayKey);
  const happened = () => events.splice(0);
  return { feed, host, requests, answer, asked, happened };
}

const settled = () => new Promise<void>((resolve) => setImmediate(resolve));

async function shown() {
  const stage = staged();
  void stage.feed.activate();
  await stage.answer();
  stage.happened();
  return stage;
}

async function pass(ms: number) {
  mock.timers.tick(ms);
  await settled();
}

test('of two loads only the newest one counts, in whatever order their answers come', async () => {
  const { feed, requests, happened } = await shown();
  void feed.load(YESTERDAY);
  void feed.load(TODAY);
  const [older, newer] = requests;
  await newer?.answer(uiDay(TODAY));
  await older?.answer(new Error('too late'));
  assert.deepEqual(happened(), ['other day', `draw ${TODAY}`]);
  assert.equal(feed.error, null);
});

test('a refresh that overtakes a full load draws in its place', async () => {
  const { feed, requests, happened } = await shown();
  void feed.load(TODAY);
  await pass(30_000);
  const [full, refresh] = requests;
  await refresh?.answer(uiDay(TODAY, { version: 'v1' }));
  await full?.answer(uiDay(TODAY, { version: 'v1' }));
  assert.deepEqual(happened(), [`draw ${TODAY}`]);
});

test('a refresh keeps the drawing of an unchanged day', async () => {
  const { answer, happened } = await shown();
  await pass(30_000);
  await answer('v1');
  await pass(30_000);
  await answer('v2');
  assert.deepEqual(happened(), ['clock', `draw ${TODAY}`]);
});

test('a past day is read once more when the clock passes midnight, so that the new day can be chosen', async () => {
  const { feed, answer, asked, happened } = await shown();
  void feed.load(YESTERDAY);
  await answer();
  await pass(30_000);
  assert.deepEqual(asked(), []);
  await pass(10 * MINUTE_MS);
  assert.deepEqual(asked(), [YESTERDAY]);
  assert.deepEqual(happened(), ['other day', `draw ${YESTERDAY}`, 'day ended']);
});

test('a window that was hidden across midnight shows the new day', async () => {
  const { feed, asked, happened } = await shown();
  void feed.setWindowHidden(true);
  await pass(20 * MINUTE_MS);
  assert.deepEqual(asked(), []);
  void feed.setWindowHidden(false);
  assert.deepEqual(asked(), ['2026-09-17']);
  assert.deepEqual(happened(), ['day ended', 'other day']);
});

test('nothing is read while a note is being edited, and the new day and the note follow after it', async () => {
  const { feed, host, asked } = await shown();
  host.isEditing = true;
  void feed.notesChanged();
  await pass(20 * MINUTE_MS);
  assert.deepEqual(asked(), []);
  host.isEditing = false;
  await pass(30_000);
  assert.deepEqual(asked(), ['2026-09-17']);
});

test('a note saved while the window was hidden shows on a past day too', async () => {
  const { feed, answer, asked } = await shown();
  void feed.load(YESTERDAY);
  await answer();
  void feed.setWindowHidden(true);
  void feed.notesChanged();
  assert.deepEqual(asked(), []);
  void feed.setWindowHidden(false);
  assert.deepEqual(asked(), [YESTERDAY]);
});

test('a refresh waits with its news until it takes nothing out of the hands of the user', async () => {
  const { host, answer, happened } = await shown();
  let release = () => {};
  host.quiet = new Promise((resolve) => {
    release = resolve;
  });
  await pass(30_000);
  await answer('v2');
  assert.deepEqual(happened(), []);
  release();
  await settled();
  assert.deepEqual(happened(), [`draw ${TODAY}`]);
});

test('a day that was asked for before a note was saved here is asked for again', async () => {
  const { feed, answer, asked, happened } = await shown();
  await pass(30_000);
  const note = { id: 'n', time: 0, endMs: null, noEnd: false, text: 'saved', workspace: null, updatedMs: 0 };
  feed.change({ notes: [note] });
  await answer('without the note');
  assert.deepEqual(happened(), []);
  assert.deepEqual(feed.day?.notes, [note]);
  assert.deepEqual(asked(), [TODAY]);
});

test('a program that quits is asked no more', async () => {
  const { feed, requests, asked, happened } = await shown();
  await pass(30_000);
  await requests.shift()?.answer(new Error(`Der Tracker wird beendet. ${SHUTTING_DOWN_MARKER}`));
  assert.match(happened().join(), /^draw Novlet wird beendet/);
  await pass(10 * MINUTE_MS);
  assert.deepEqual(asked(), []);
  void feed.activate();
  assert.deepEqual(asked(), ['2026-09-17']);
});

test('a failed refresh recovers with the next one', async () => {
  const { requests, answer, happened } = await shown();
  await pass(30_000);
  await requests.shift()?.answer(new Error('disk full'));
  await pass(30_000);
  await answer('v1');
  assert.deepEqual(happened(), ['draw disk full', 'other day', `draw ${TODAY}`]);
});

test('an area that was left draws nothing and starts no timer', async () => {
  const { feed, answer, asked, happened } = staged();
  void feed.activate();
  feed.deactivate();
  await answer();
  await pass(MINUTE_MS);
  assert.deepEqual(happened(), ['other day']);
  assert.deepEqual(asked(), []);
});

test('a drawing is kept for five minutes, and never across a clock that was set back', () => {
  const drawing = { dayKey: TODAY, version: 'v1', renderedAtMs: 0 };
  const cases: [Partial<typeof drawing>, string | undefined, number, boolean][] = [
    [{}, 'v1', 5 * MINUTE_MS - 1, true],
    [{}, 'v1', 5 * MINUTE_MS, false],
    [{}, 'v1', -1, false],
    [{}, 'v2', 0, false],
    [{}, undefined, 0, false],
    [{ dayKey: YESTERDAY }, 'v1', 0, false],
  ];
  for (const [shown, version, nowMs, keeps] of cases) {
    const next = { dayKey: TODAY, ...(version !== undefined && { version }) };
    assert.equal(canSkipRedraw({ ...drawing, ...shown }, next, nowMs), keeps, JSON.stringify([shown, version, nowMs]));
  }
});
