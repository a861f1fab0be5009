import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { DAY_MS, HOUR_MS } from '../../../../src/shared/base/time.js';
import type { TrackerAnswers } from '../../../../src/shared/bridge/trackerApi.js';
import type { BoardSnapshot, BoardTask } from '../../../../src/shared/taskboard/board.js';
import { answeredTask, boardOf } from '../../../support/boardTasks.js';
import { fullDay } from '../../../support/fullDay.js';
import { PageStage, type StagedPage } from '../../../support/pages.js';
import { openAgents } from '../../agentsPage.js';
import { dayAnswers } from '../../dayPage.js';
import { focus, focusedKey, press, textOf } from '../../pairingPage.js';

type DetailAnswer = TrackerAnswers['taskboard:detail'];
type TestWindow = Window & { intervals: Map<number, { run(): void; ms: number }> };

const NOW_MS = new Date(2026, 8, 16, 12).getTime();
/** Without a folder, so that no topic arrives and draws in between. */
const task = (id: string, ageMs: number, different: Partial<BoardTask> = {}) =>
  answeredTask(id, NOW_MS - ageMs, { cwd: '', ...different });
const [A, B, OLD] = [task('a', HOUR_MS), task('b', 2 * HOUR_MS), task('old', DAY_MS)];
const ASKS = task('q', 0, { status: 'attention', outcome: null, question: 'Round <b>half up</b>?' });

const stage = new PageStage();
after(() => stage.close());
afterEach(async () => {
  // Else the next page would open on this area.
  await page.run(() => localStorage.clear());
  assert.deepEqual(page.problems, []);
});
let page: StagedPage;
let board: BoardSnapshot | Error;
let detail: (id: string) => DetailAnswer | Promise<DetailAnswer>;
let openProblem: string;

/** The page's intervals run only when the test says so. */
async function open(...tasks: BoardTask[]): Promise<void> {
  board = boardOf(NOW_MS, tasks);
  page = await stage.open({
    answers: dayAnswers(fullDay, {
      'taskboard:list': () => (board instanceof Error ? Promise.reject(board) : board),
      'taskboard:detail': (payload) => detail((payload as { id: string }).id),
      'taskboard:open': () => openProblem,
    }),
  });
  await page.appears('.tab.is-active');
  await page.run(() => {
    localStorage.setItem('novlet.agents.marks', '{"read":[],"unreadSince":1}');
    const intervals: TestWindow['intervals'] = new Map();
    let lastId = 1e6;
    Object.assign(window, {
      intervals,
      setInterval: (run: () => void, ms: number) => intervals.set(++lastId, { run, ms }) && lastId,
      clearInterval: (id: number) => intervals.delete(id),
    });
  });
  await openAgents(page);
  await page.until(() => [...(window as unknown as TestWindow).intervals.values()].some(({ ms }) => ms === 3000));
}

/** Settles when the page has taken the answer: a request made after it has come back too. */
async function poll(next = board): Promise<void> {
  board = next;
  await page.run(async () => {
    for (const { run, ms } of (window as unknown as TestWindow).intervals.values()) if (ms === 3000) run();
    await tracker.getAgentBoard().catch(() => {});
    await tracker.getAgentBoard().catch(() => {});
  });
}

const cards = () =>
  page.run(() =>
    [...document.querySelectorAll<HTMLElement>('.agents-cell .agents-title')].map(({ dataset }) =>
      dataset['focus']?.slice(5),
    ),
  );
const ticked = () => page.run(() => Object.keys(JSON.parse(localStorage.getItem('novlet.agents.marks') ?? '').read));
const announced = () => textOf(page, '#panel-agenten + [aria-live]');

test('the tick works through the cards with one key, and a day can be ticked off and taken back', async () => {
  await open(A, B, OLD);
  assert.deepEqual(await cards(), ['old', 'a', 'b']);
  await focus(page, 'read:a');
  await press(page, 'read:a');
  assert.equal(await focusedKey(page), 'read:b');
  await press(page, 'read:b');
  assert.equal(await focusedKey(page), 'group:done');

  await press(page, 'day:2026-09-15');
  assert.deepEqual([await cards(), await focusedKey(page)], [[], 'undo']);
  assert.equal(await textOf(page, '.agents-calm'), 'Alles erledigt.');
  await page.until(() => document.querySelector('#panel-agenten + [aria-live]')?.textContent?.includes('„Gestern“'));
  await press(page, 'undo');
  assert.deepEqual([await cards(), await ticked(), await focusedKey(page)], [['old'], ['a', 'b'], 'day:2026-09-15']);
});

test('a poll draws only news, says them, and keeps the list under an error', async () => {
  await open(A);
  await page.run(() => document.querySelector('.agents-item')?.setAttribute('id', 'same'));
  await poll(boardOf(NOW_MS + 3000, [A]));
  assert.ok(await textOf(page, '#same'));
  assert.equal(await announced(), '');

  await poll(boardOf(NOW_MS, [ASKS]));
  assert.equal(await textOf(page, '.agents-question'), 'Claude fragt: „Round <b>half up</b>?“');
  assert.equal(await announced(), 'Offene Fragen: 1.');
  await poll(new Error('Kaputt'));
  assert.match((await textOf(page, '.agents-main > [role="alert"]')) ?? '', /Kaputt/);
  assert.deepEqual(await cards(), ['q']);

  await page.run(() => document.getElementById('tabbutton-koppeln')?.click());
  await page.appears('#tabbutton-koppeln.is-active');
  assert.ok(
    await page.run(() => ![...(window as unknown as TestWindow).intervals.values()].some(({ ms }) => ms === 3000)),
  );
});

test('marks are forgotten only against a list that misses nothing', async () => {
  await open(A, B);
  await press(page, 'read:a');
  const incomplete: Partial<BoardSnapshot>[] = [
    { hasGaps: true },
    { unreadable: ['a'] },
    { sources: [{ provider: 'claude', state: 'unavailable' }] },
    { loading: { done: 1, total: 2 } },
  ];
  for (const different of incomplete) {
    await poll(boardOf(NOW_MS, [B], different));
    assert.deepEqual(await ticked(), ['a'], JSON.stringify(different));
  }
  await poll(boardOf(NOW_MS, [B]));
  await page.until(() => localStorage.getItem('novlet.agents.marks')?.startsWith('{"read":{}'));
});

test('a board with a gap does not claim that there are no sessions', async () => {
  await open();
  assert.match((await textOf(page, '.agents-main > .empty')) ?? '', /^Keine Sitzungen/);
  await poll(boardOf(NOW_MS, [], { hasGaps: true }));
  assert.match((await textOf(page, '.agents-main')) ?? '', /^Einige Sitzungen konnten gerade nicht gelesen werden/);
  assert.ok(!(await textOf(page, '.agents-main > .empty')));
});

test('news wait for a click that has begun, and for text that is selected', async () => {
  await open(A, ASKS);
  const { x, y } = await page.run(() =>
    document.querySelector('[data-focus="read:a"]')?.getBoundingClientRect().toJSON(),
  );
  await page.window.check.pointer('move', x + 9, y + 9);
  await page.window.check.pointer('press', x + 9, y + 9);
  await poll(boardOf(NOW_MS, [A, B, ASKS]));
  assert.deepEqual(await cards(), ['q', 'a']);
  await page.window.check.pointer('release', x + 9, y + 9);
  await page.appears('[data-focus="task:b"]');
  assert.deepEqual(await ticked(), ['a']);

  await page.run(() => getSelection()?.selectAllChildren(document.querySelector('.agents-question') as Element));
  await poll(boardOf(NOW_MS, [OLD, ASKS]));
  assert.deepEqual(await cards(), ['q', 'b']);
  await page.run(() => getSelection()?.removeAllRanges());
  await page.appears('[data-focus="task:old"]');
});

test('a result stays where it was scrolled to, and the whole pane while only other sessions work', async () => {
  let completionMessage = `1. Run\n~~~\n${'long '.repeat(200)}\n~~~\n2. Look`;
  detail = () => ({ ok: true, value: { ...A, completionMessage, completionTruncated: false, activity: [] } });
  await open(A, B);
  await press(page, 'task:a');
  await page.appears('.agents-result pre + ol[start="2"]');
  await page.run(() => {
    document.querySelector('.agents-result pre')?.scrollTo(300, 0);
    document.querySelector('.agents-pane .agents-state')?.setAttribute('id', 'same');
  });
  const kept = () =>
    page.run(() => [
      document.querySelector('.agents-result pre')?.scrollLeft,
      document.getElementById('same') !== null,
    ]);
  await poll(boardOf(NOW_MS, [A, ASKS]));
  assert.deepEqual(await kept(), [300, true]);
  await poll(boardOf(NOW_MS, [{ ...A, status: 'running', outcome: null }]));
  assert.deepEqual(await kept(), [300, false]);
  assert.equal(await textOf(page, '.agents-pane .agents-state'), 'Arbeitet');

  completionMessage = 'Another';
  await poll();
  await page.until(() => document.querySelector('.agents-result')?.textContent === 'Another');
});

test('Escape closes the details wherever the focus is, unless something nearer takes it', async () => {
  detail = (id) => ({
    ok: true,
    value: { ...task(id, 0), completionMessage: '', completionTruncated: false, activity: [] },
  });
  await open(A, B);
  const pressEscape = () =>
    page.run(() => {
      const pressed = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
      document.activeElement?.dispatchEvent(pressed);
      return document.querySelector('.agents-pane-frame')?.checkVisibility();
    });
  for (const key of ['detail-read', 'answer:b', 'task:a', null]) {
    await press(page, 'answer:b');
    assert.equal(await page.run(() => document.querySelector('.agents-pane-frame')?.checkVisibility()), true);
    if (key === null) await page.run(() => (document.activeElement as HTMLElement | null)?.blur());
    else await focus(page, key);
    assert.deepEqual([await pressEscape(), await focusedKey(page)], [false, 'task:b'], String(key));
  }
  await press(page, 'answer:b');
  await page.run(() =>
    document.querySelector('.agents-main')?.addEventListener('keydown', (event) => event.preventDefault()),
  );
  await focus(page, 'answer:b');
  assert.equal(await pressEscape(), true);
});

test('the pane shows its own session, whatever answers late or fails', async () => {
  const answer = (id: string): DetailAnswer => ({
    ok: true,
    value: { ...task(id, 0), completionMessage: `All of ${id}`, completionTruncated: false, activity: [] },
  });
  let answerLate = () => {};
  const late = new Promise<void>((resolve) => {
    answerLate = resolve;
  });
  detail = (id) => (id === 'a' ? late.then(() => answer(id)) : answer(id));
  await open(A, B);
  await press(page, 'task:a');
  assert.equal(await textOf(page, '.agents-result'), A.completionPreview);
  await press(page, 'answer:b');
  await page.until(() => document.querySelector('.agents-result')?.textContent === 'All of b');
  answerLate();

  detail = () => ({ ok: false, message: 'Weg' });
  await poll();
  await page.appears('.agents-pane .banner');
  assert.equal(await textOf(page, '.agents-result'), 'All of b');

  openProblem = 'Keine App';
  await press(page, 'detail-open');
  await page.appears('.agents-problem');
  await poll(boardOf(NOW_MS, [A]));
  await page.appears('.agents-pane-frame[hidden]');
});
