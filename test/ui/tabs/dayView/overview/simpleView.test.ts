import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { shiftDayKey, todayKey } from '../../../../../src/shared/i18n/formatters.js';
import type { TopicNote } from '../../../../../src/shared/topics/topicBlocks.js';
import { at } from '../../../../support/at.js';
import { topicBlocksOf } from '../../../../support/dayEvaluation.js';
import { fullDay } from '../../../../support/fullDay.js';
import { PageStage } from '../../../../support/pages.js';
import { uiDay } from '../../../../support/uiDay.js';
import { answerTo, HeldRequests, proposalFor, WITH_MODEL } from '../../../assistantPage.js';
import { dayAnswers } from '../../../dayPage.js';
import { click, enter } from '../../../settingsPage.js';

const requests = new HeldRequests();
let until = '17:00';
let copied: unknown;
/** The notes that make topics, and what the topic blocks wait for. */
let topicNotes: TopicNote[] = [];
let blocksHeld: Promise<unknown> = Promise.resolve();

const stage = new PageStage();
const page = await stage.open({
  answers: dayAnswers((dayKey) => ({ ...fullDay(dayKey, until), version: until }), {
    'tracker:calendar-open': 'Kein Kalender gekoppelt.',
    'tracker:topic-blocks': (payload) =>
      blocksHeld.then(() => topicBlocksOf(fullDay((payload as { dayKey: string }).dayKey, until), topicNotes)),
    'tracker:note-delete': () => {
      topicNotes = [];
      return { ok: true, value: true };
    },
    'brain:get': WITH_MODEL,
    'brain:ask': requests.holding(answerTo),
    'brain:propose': requests.holding(proposalFor),
    'tracker:clipboard-write': (payload) => {
      copied = payload;
      return true;
    },
  }),
});
after(async () => {
  await stage.close();
  assert.deepEqual(page.problems, []);
});
await page.appears('.simple-ablauf');
await page.appears('.day-calendar');

const press = (focusKey: string) => click(page, `[data-focus="${focusKey}"]`);
const texts = (selector: string) =>
  page.run((wanted) => [...document.querySelectorAll(wanted)].map((element) => element.textContent), selector);

async function openDay(dayKey: string): Promise<void> {
  await page.run((value) => {
    document.querySelector('.simple-ask')?.classList.add('is-former');
    const picker = document.querySelector<HTMLInputElement>('.week-picker-input');
    if (picker) picker.value = value;
    picker?.dispatchEvent(new Event('change'));
  }, dayKey);
  await page.appears('.simple-ask:not(.is-former) form');
  await page.appears('.simple-ablauf');
}

test('a first start shows the day in quarter hours, and a row of one piece is no button', async () => {
  assert.deepEqual(await texts('.simple-controls .seg[aria-pressed="true"]'), ['Ablauf', '15 min']);
  const times = await texts('.simple-ablauf .simple-time');
  assert.deepEqual(
    times.filter((time) => !/(00|15|30|45)\smin$/.test(time)),
    [],
  );
  assert.ok((await texts('div.simple-log-line')).length > 0);
  assert.deepEqual(await texts('div.simple-log-line ~ .simple-log-runs'), []);
  await press('raster:0');
  assert.notDeepEqual(await texts('.simple-ablauf .simple-time'), times);
  await press('raster:15');
});

test('a refresh of today keeps the opened row, the scroll place, the question and its caret', async () => {
  await click(page, 'button.simple-log-line');
  await enter(page, 'ask-input', 'Wie viel Zeit');
  await page.run(() => {
    document.querySelector('.simple-ablauf')?.classList.add('is-former');
    document.querySelector('.simple-view')?.scrollTo(0, 120);
    document.querySelector('textarea')?.focus();
    document.querySelector('textarea')?.setSelectionRange(4, 8);
  });
  until = '17:30';
  for (const isVisible of [false, true]) page.window.push('tracker:window-visibility', isVisible);
  await page.appears('.simple-ablauf:not(.is-former)');
  const kept = await page.run(() => [
    document.querySelectorAll('.simple-log-runs:not([hidden])').length,
    document.querySelector('.simple-view')?.scrollTop,
    document.querySelector<HTMLTextAreaElement>('textarea:focus')?.selectionStart,
    document.querySelectorAll('.day-head').length,
  ]);
  assert.deepEqual(kept, [1, 120, 4, 1]);
});

test('the day keeps its room when the window gets narrower than the side pane was dragged for', async () => {
  const widths = () =>
    page.run(() => ['.simple-view', '.simple-pane-frame'].map((part) => document.querySelector(part)?.clientWidth));
  const setWidth = async (width: number) => {
    page.window.setContentSize(width, 860);
    await page.until((wanted) => innerWidth === wanted, width);
    // The observers of sizes are heard between a frame and the next.
    await page.run(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
  };
  await setWidth(1500);
  await page.run(() => {
    const wider = { key: 'ArrowLeft', shiftKey: true };
    while ((document.querySelector('.simple-pane-frame')?.clientWidth ?? 900) < 700)
      document.querySelector('.draft-splitter')?.dispatchEvent(new KeyboardEvent('keydown', wider));
  });
  const dragged = await widths();
  await setWidth(1000);
  const [main = 0] = await widths();
  assert.ok(main >= 400, `${main} px are left for the day`);
  await setWidth(1500);
  assert.deepEqual(await widths(), dragged);
  await page.run(() => document.querySelector('.draft-splitter')?.dispatchEvent(new MouseEvent('dblclick')));
  await setWidth(1320);
});

test('a magnifier opens the Details with the range of its row', async () => {
  const [range] = await texts('.simple-log-line > .simple-clock');
  await click(page, '.simple-log-row > .simple-open');
  assert.ok((await texts('.chip.is-selection')).join().startsWith(range ?? '?'));
  await click(page, '.day-mode-button[data-mode="simple"]');
  await page.appears('.simple-ablauf');
});

test('the topics open all at once, and booking without a calendar leads to the pairing', async () => {
  await press('layout:themen');
  await press('simple-fold-open');
  assert.equal((await texts('.simple-trow[open]')).length, (await texts('details.simple-trow')).length);
  await press('book');
  await page.appears('.simple-book .is-problem [data-focus="book-pair"]');
  await press('layout:ablauf');
});

test('a question outlives its box, and its answer belongs to its day', async () => {
  await press('ask-submit');
  await press('ask-submit');
  const first = await requests.next();
  await openDay(shiftDayKey(todayKey(), -1));
  assert.deepEqual(await texts('.simple-ask-status > *'), []);
  await openDay(todayKey());
  assert.deepEqual(await texts('.simple-ask-status .simple-question'), ['Wie viel Zeit']);
  first.end('retry');
  await page.appears('.simple-ask-status .brain-problem');

  await enter(page, 'ask-input', 'Etwas anderes');
  await click(page, '.simple-ask-status .brain-problem .btn');
  const second = await requests.next();
  assert.deepEqual([second.payload, requests.waiting.length], [first.payload, 0]);
  await page.run(() => document.querySelector<HTMLElement>('[data-focus="ask-cancel"]')?.focus());
  second.end();
  await page.appears('.simple-answer-text li code');
  assert.deepEqual(await texts('.simple-ask :focus, .simple-ask-status > *'), ['Fragen']);
});

test('a failed proposal keeps the earlier one, and a late one does not replace that of another day', async () => {
  await press('propose');
  const first = await requests.next();
  assert.match(JSON.stringify(first.payload), /"topics":\[\{"key":"[^"]+","label":"billing","ms":\d+\}/);
  first.end();
  await page.appears('.simple-proposal-row');
  await press('proposal-copy');
  await page.until(() => document.querySelector('.simple-proposal .brain-note')?.textContent === 'Als CSV kopiert');
  assert.match(JSON.stringify(copied), /;10:00;12:00;02:00;;\\"Mails; Recherche\\";40/);

  await press('propose');
  (await requests.next()).end('retry');
  await page.appears('.simple-proposal:has(.brain-problem) .simple-proposal-row');

  await press('propose');
  const late = await requests.next();
  await openDay(shiftDayKey(todayKey(), -1));
  await press('propose');
  (await requests.next()).end();
  await page.appears('.simple-proposal-row');
  late.end('retry');
  await openDay(todayKey());
  await openDay(shiftDayKey(todayKey(), -1));
  assert.equal((await texts('.simple-proposal-row, .simple-proposal .brain-problem')).length, 3);
});

test('a saved note and a deleted one reach the overview and the proposal at once', async () => {
  const holdBlocks = () => {
    let release = () => {};
    blocksHeld = new Promise<void>((resolve) => {
      release = resolve;
    });
    return release;
  };
  const isShown = async () => (await texts('.simple-ablauf')).join().includes('Zahnarzt');
  /** Asked for before the day is evaluated anew. */
  const isProposed = async (release: () => void) => {
    await press('propose');
    release();
    const request = await requests.next();
    request.end();
    await page.appears('.simple-proposal-row');
    return JSON.stringify(request.payload).includes('Zahnarzt');
  };

  const { fromMs } = fullDay(shiftDayKey(todayKey(), -1));
  const span = { beginMs: fromMs + at('09:00'), endMs: fromMs + at('10:30') };
  topicNotes = [{ id: 'n1', ...span, text: 'Zahnarzt', workspace: null, running: false }];
  let release = holdBlocks();
  await page.run(() => {
    document.querySelector('.day-head')?.classList.add('is-former');
    document.querySelector('.simple-view')?.scrollTo(0, 120);
  });
  page.window.push('tracker:notes-changed', null);
  await page.appears('.day-head:not(.is-former)');
  assert.deepEqual([await isProposed(release), await isShown()], [true, true]);
  assert.equal(await page.run(() => document.querySelector('.simple-view')?.scrollTop), 120);

  await click(page, '.day-mode-button[data-mode="details"]');
  for (const action of ['delete', 'confirm-delete'])
    await click(page, `[data-note-id="n1"] [data-note-action="${action}"]`);
  await page.until(() => !document.querySelector('.note-row[data-note-id="n1"]'));
  release = holdBlocks();
  await click(page, '.day-mode-button[data-mode="simple"]');
  assert.deepEqual([await isShown(), await isProposed(release), await isShown()], [false, false, false]);
});

test('a day with nothing to forget is called today only while it is', async () => {
  const plainDay = (dayKey: string) => {
    const { signals, fromMs, toMs } = fullDay(dayKey, '08:50');
    const worked = signals.filter(({ type }) => type === 'user.active' || type === 'computer.active');
    return uiDay(dayKey, { signals: worked, nowMs: dayKey === todayKey() ? fromMs + at('09:00') : toMs });
  };
  const plain = await stage.open({ answers: dayAnswers(plainDay) });
  const says = (words: string) => document.querySelector('.simple-forgotten > p')?.textContent.startsWith(words);
  await plain.until(says, 'Heute nichts, was');
  await click(plain, '.week-step');
  await plain.until(says, 'An diesem Tag nichts, was');
});
