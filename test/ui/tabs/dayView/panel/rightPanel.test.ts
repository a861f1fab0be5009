import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import { signal } from '../../../../support/signals.js';
import { hearsAll } from '../../../dayPage.js';
import { openPanelPage } from './panelPage.js';

const hands = await openPanelPage();
const { page, main, boxOf, click, count, fire, focus, hasFocus, hook, press, refresh, search, texts, type, wheel } =
  hands;

const SEARCH = '.draft-search-input';
const band = () => hook<string | null>('highlight()');
const select = async (from: number, to: number) => {
  await hook('clearSelection()');
  await hook(`selectMinutes(${from * 60}, ${to * 60})`);
};
const sections = (selector = '*') =>
  page.run(
    (wanted) => [...document.querySelectorAll(`.draft-flow > ${wanted}`)].map((box) => box.classList[0]),
    selector,
  );
const stored = (name: string) => page.run((key) => localStorage.getItem(`ov.today.${key}.v1`), name);
const scrollTop = () => page.run(() => document.querySelector('.draft-flow')?.scrollTop);

afterEach(async () => {
  await search('');
  await click('.draft-tools-step');
  await page.run(() => document.querySelector<HTMLElement>(':focus')?.blur());
  for (const _ of ['filter', 'selection', 'band']) await press('Escape');
  await hook('clearSelection()');
});

test('a selection is named once, narrows every section and opens the networks until the user folds them', async () => {
  const boxes = ['notesbox', 'ai-usage', 'filesbox', 'titlesbox', 'appsbox', 'tagcloud', 'wifibox'];
  assert.deepEqual([await sections(), await sections('.is-closed')], [boxes, ['wifibox']]);
  await select(10, 11);
  assert.deepEqual([await sections(), await sections('.is-closed')], [['selection-head', ...boxes], []]);
  const narrowed = '.selection-line > *, .note-row-text, .filesbox .window-facts > *, .wifibox-count';
  assert.deepEqual(await texts(narrowed), [
    '10:00–11:00',
    '· 1 h 00 min',
    'Call with the customer',
    '10 Dateien',
    'in 1 überwachten Ordner',
    'von 10:06 bis 10:58',
    '1 h 00 min',
  ]);
  await click('.wifibox-head');
  await refresh();
  assert.deepEqual(await sections('.is-closed'), ['wifibox']);
  await select(3, 4);
  await page.appears('.ai-line');
  assert.deepEqual(await texts('.pane-section-body > .hint'), [
    'Keine Notiz in der Auswahl.',
    'Keine Agenten-Session in der Auswahl.',
    'Keine Dateiänderungen in der Auswahl.',
    'Kein Fenstertitel in der Auswahl.',
    'Keine Anwendung in der Auswahl.',
    'Keine Schlagwörter in den Scheiben der Auswahl.',
    'Kein WLAN in der Auswahl.',
  ]);
  await click('.chip-remove');
  assert.deepEqual(await sections(), boxes);
});

test('the networks that the user folded are open for a range that the overview shows in the details', async () => {
  for (const _ of ['unfold', 'fold']) await click('.wifibox-head');
  await click('.day-mode-button[data-mode="simple"]');
  await page.appears('.simple-open');
  await click('.simple-open');
  await page.appears('.selection-head');
  assert.deepEqual(await sections('.is-closed'), []);
});

test('a search folds what has no hits, keeps the choices made during it, and gives the remembered folds back', async () => {
  await click('.filesbox-head');
  await type(SEARCH, 'CÁRT');
  await page.appears('.is-searching');
  assert.deepEqual(await sections(':not(.is-closed)'), ['notesbox', 'ai-usage', 'filesbox', 'tagcloud']);
  assert.deepEqual(await texts('.appsbox-count, .note-row .search-hit'), ['Cart', 'keine Treffer']);
  await click('.notesbox-head');
  await refresh();
  assert.deepEqual(await sections(':not(.is-closed)'), ['ai-usage', 'filesbox', 'tagcloud']);
  await search('');
  assert.deepEqual(await sections('.is-closed'), ['notesbox', 'filesbox', 'wifibox']);
  assert.equal(await stored('panelFolds'), '{"folded":["dateien","notizen"]}');
});

test('the search field keeps its caret through a refresh, and its Escape to itself', async () => {
  await select(10, 11);
  await press('f', { ctrlKey: true });
  assert.equal(await hasFocus(SEARCH), true);
  await search('billing');
  await page.run(() => document.querySelector<HTMLInputElement>('input:focus')?.setSelectionRange(2, 4));
  await refresh();
  const field = () =>
    page.run(() => {
      const input = document.querySelector<HTMLInputElement>('input:focus');
      return input && [input.value, input.selectionStart, input.selectionEnd];
    });
  await press('Escape', { isComposing: true });
  assert.deepEqual(await field(), ['billing', 2, 4]);
  await press('Escape');
  assert.deepEqual(await field(), ['', 0, 0]);
  await press('Escape');
  assert.deepEqual([await field(), await count('.selection-head')], [null, 1]);
});

test('terms typed just before the refresh of an unchanged day are shown', async () => {
  await refresh();
  await type(SEARCH, 'cart');
  for (const isVisible of [false, true]) page.window.push('tracker:window-visibility', isVisible);
  await page.appears('.is-searching');
});

test('a refresh waits for the end of a composition in the search field', async () => {
  await focus(SEARCH);
  await fire(SEARCH, 'compositionstart');
  await hands.bringNews();
  await hearsAll(page);
  assert.equal(await count('.today-main.is-old'), 1);
  await fire(SEARCH, 'compositionend');
  await page.appears('.today-main:not(.is-old)');
});

test('a refresh leaves a long list of hits at the row that it was scrolled to', async (t) => {
  const { day } = main;
  t.after(() => {
    main.day = day;
    return refresh();
  });
  const hits = Array.from({ length: 100 }, (_, i) => {
    const times = { beginMs: day.fromMs + i * 60_000, endMs: day.fromMs + (i + 1) * 60_000 };
    const FilePath = `/home/mara/work/billing/hit${i % 10}/file${i}.ts`;
    return [
      signal({ id: `hf${i}`, type: 'file.changed', ...times, data: { FilePath, count: 1 } }),
      signal({
        id: `hw${i}`,
        type: 'window.active',
        ...times,
        data: { ProcessName: `App ${i % 5}`, WindowTitle: `hit ${i}` },
      }),
    ];
  });
  main.day = { ...day, signals: [...hits.flat(), ...day.signals] };
  await refresh();
  await search('hit');
  /** Scrolls down by so many screens, as a reader does, and tells where the last hit stands. */
  const lastHitAfter = (screens: number) =>
    page.run(async (steps) => {
      const flow = document.querySelector('.draft-flow');
      for (let step = 0; step <= steps; step += 1) {
        if (step > 0) flow?.scrollBy({ top: flow.clientHeight });
        await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
      }
      return [...document.querySelectorAll('.app-title-row')].at(-1)?.getBoundingClientRect().top ?? Number.NaN;
    }, screens);
  const before = await lastHitAfter(10);
  await refresh();
  const jump = (await lastHitAfter(0)) - before;
  assert.ok(Math.abs(jump) < 1, `by ${jump} px`);
});

test('under a selection a refresh leaves the rows of the agents, their focus, their band and the scroll place', async () => {
  await select(10, 12);
  await page.appears('.ai-usage[data-scope="selection"] .is-session');
  await focus('.ai-row.is-session');
  await press('Enter');
  const marked = await band();
  await page.run(() => {
    const flow = document.querySelector('.draft-flow');
    flow?.scrollTo({ top: flow.scrollHeight });
    return new Promise((resolve) => flow?.addEventListener('scroll', resolve));
  });
  const state = async () => [await scrollTop(), await hasFocus('.ai-row.is-session.is-selected'), await band()];
  const before = await state();
  let release = () => {};
  const hold = () => {
    main.usageHeld = new Promise<void>((resolve) => {
      release = resolve;
    });
  };
  hold();
  main.day = { ...main.day, nowMs: main.day.nowMs + 1 };
  await refresh();
  assert.deepEqual(await state(), before);
  await page.run(() => document.querySelector('.ai-usage')?.classList.add('is-old'));
  release();
  await page.appears('.ai-usage:not(.is-old)');
  assert.deepEqual(await state(), before);

  hold();
  await select(3, 4);
  assert.deepEqual([await texts('.ai-count'), await band(), await scrollTop()], [['…'], marked, 0]);
  release();
  await page.appears('.ai-line');
  assert.equal(await band(), null);
});

test('a first prompt finds its session in a folded block and counts that alone; the switch shows the details', async () => {
  await click('.ai-fold');
  assert.equal(await band(), null);
  await search('ticket a2');
  const [figure, ...rows] = await texts('.ai-count, .is-session > *');
  assert.deepEqual(rows, ['Test the rounding', figure]);
  await search('');
  assert.equal(await count('.is-session[hidden]'), 2);

  assert.deepEqual([await count('.ai-part'), await count('.ai-costbar')], [3, 0]);
  await click('.ai-details-toggle');
  assert.deepEqual([await count('.ai-part'), await count('.ai-timebar')], [5, 0]);
  assert.equal(await hasFocus('.ai-details-toggle[aria-expanded="true"]'), true);
  await wheel('.ai-line', 100);
  assert.equal(await stored('aiDetails'), 'false');
});

test('Ctrl and the wheel step a list by notches, and leave a folded one alone', async () => {
  const line = async () => (await texts('.appsbox .panel-limit'))[0];
  assert.equal(await line(), '10 von 13 Anwendungen · Strg + Mausrad zeigt mehr oder weniger');
  await wheel('.app-row', -30, 30, -30);
  assert.equal(await count('.app-row'), 10);
  await wheel('.app-row', -30);
  assert.equal(await count('.app-row'), 11);

  await page.run(() => document.querySelector('.app-row')?.scrollIntoView({ block: 'center' }));
  const { x, y } = await boxOf('.app-row');
  await page.window.check.wheelUp(x + 60, y + 10, 1, { control: true });
  await page.appears('.app-entry:nth-child(12)');
  await page.window.check.pointer('move', 5, 5);

  await focus('.appsbox [data-step="more"]');
  await click('.appsbox [data-step="more"]');
  assert.deepEqual([await line(), await hasFocus('[data-step="fewer"]')], ['Alle 13 Anwendungen · weniger', true]);
  await click('.appsbox-head');
  assert.deepEqual([await wheel('.appsbox-head', 100), await stored('appsLimit')], [false, '13']);
});

test('what is marked stays on screen beyond the limit, with its focus', async () => {
  const title = '.app-entry:last-child .app-title-row';
  await click('.app-entry:last-child .app-fold');
  assert.equal(await band(), null);
  await focus(title);
  await press(' ');
  await wheel('.app-row', 100, 100, 100);
  assert.deepEqual([await count('.app-row'), await hasFocus(`${title}.is-selected`)], [11, true]);
  await refresh();
  assert.deepEqual([await count('.app-row'), await hasFocus(`${title}.is-selected`)], [11, true]);

  await click('.kw:last-child');
  await wheel('.kw', 100, 100);
  assert.deepEqual([await count('.kw'), await count('.kw-1.is-selected:last-child')], [11, 1]);
});

test('an application dims the other bars while it is hovered or clicked, and not after its row has gone', async () => {
  const isDimmed = async () => (await count('.tl-col.is-fenster .is-dimmed')) > 0;
  await fire('.app-row', 'mouseenter');
  assert.equal(await isDimmed(), true);
  await search('cart');
  assert.equal(await isDimmed(), false);
  await search('');
  await click('.appsbox .window-split-part');
  assert.deepEqual([await band(), await isDimmed(), await count('.app-row.is-selected')], ['app:Code', true, 1]);
});

test('a row that was clicked long ago brings neither its highlight nor its tooltip back with a refresh', async () => {
  await page.run(() => document.querySelector('.app-row')?.scrollIntoView({ block: 'center' }));
  const { x, y } = await boxOf('.app-row');
  const { check } = page.window;
  for (const kind of ['move', 'press', 'release', 'press', 'release'] as const)
    await check.pointer(kind, x + 60, y + 10);
  await check.pointer('move', 5, 5);
  await refresh();
  assert.deepEqual([await hasFocus('.app-row'), await count('.is-dimmed, #tooltip:not([hidden])')], [true, 0]);
});

test('networks in reach come under the limit after the connected ones, and only highlight their bars', async () => {
  assert.equal((await texts('.wifi-name')).length, 0);
  await click('.wifibox-head');
  assert.deepEqual([(await texts('.wifi-name')).length, await count('.wifi-row')], [10, 13]);
  await click('.wifi-row');
  assert.equal(await band(), 'wifi:wifi:Office');
  await click('.wifi-reach .wifi-row');
  await hook('redraw()');
  assert.deepEqual([await band(), await texts('.wifi-row.is-selected .wifi-name')], [null, ['Nachbar 1']]);
  await wheel('.wifi-row', ...Array(8).fill(100));
  assert.deepEqual(await texts('.wifibox h3, .wifibox .window-row-label'), ['Office', 'Cafe am Platz', 'ohne WLAN']);
});

test('an open file lights its bars for as long as it is visible', async () => {
  const lit = async () => [(await count('.bar.is-hot')) > 0, await count('.ftree-detail')];
  await focus('.ftree-row.is-file');
  await press('ArrowRight');
  assert.deepEqual(await lit(), [true, 1]);
  await refresh();
  assert.deepEqual([await lit(), await hasFocus('.ftree-row.is-hot')], [[true, 1], true]);
  await select(3, 4);
  assert.deepEqual(await lit(), [false, 0]);
  await hook('clearSelection()');

  await click('.ftree-caret');
  assert.deepEqual([await lit(), await band(), await hasFocus('.ftree-row[data-index="0"]')], [[false, 0], null, true]);
  await press('ArrowRight');
  assert.deepEqual(await lit(), [true, 1]);
  await press('ArrowDown');
  await press('Enter');
  assert.match((await band()) ?? '', /^file:files:.*billing$/);
  assert.equal(await count('.ftree-row[tabindex="0"]'), 2);
});

test('a chevron builds only the rows that it changes, and those behind it still answer for themselves', async () => {
  await search('case');
  const folders = await texts('.ftree-row[aria-expanded="true"] .ftree-label');
  const rows = await count('.ftree-row');
  await page.run(() => {
    for (const row of document.querySelectorAll('.ftree-row')) row.classList.add('is-former');
  });
  await click('.ftree-caret[aria-label^="csv"]');
  assert.deepEqual(await texts('.ftree-row:not(.is-former) .ftree-label'), ['csv']);
  await click('.ftree-caret[aria-label^="pdf"]');
  assert.deepEqual(
    await texts('.ftree-row[aria-expanded="true"] .ftree-label'),
    folders.filter((name) => name !== 'csv' && name !== 'pdf'),
  );
  await press('ArrowDown');
  assert.deepEqual(await texts('.ftree-row:focus .ftree-label'), ['unit']);
  for (const name of ['csv', 'pdf']) await click(`.ftree-caret[aria-label^="${name}"]`);
  assert.equal(await count('.ftree-row'), rows);
});

test('a band whose row is folded away leaves the axis with the next rebuild of the panel', async () => {
  await click('.ftree-row.is-file');
  await click('.ftree-caret');
  assert.notEqual(await count('.tl-keyword-hit'), 0);
  await click('.ai-details-toggle');
  assert.deepEqual([await band(), await count('.tl-keyword-hit')], [null, 0]);
  await click('.ai-details-toggle');
  await click('.ftree-caret');
});

test('the wheel over the summary steps the files first and then the collective changes', async () => {
  const rows = async () => [await count('.ftree:not(.is-bursts) .ftree-row'), await count('.is-bursts .ftree-row')];
  await wheel('.filesbox .window-total', ...Array(9).fill(100));
  assert.deepEqual(await rows(), [3, 1]);
  await wheel('.ftree', ...Array(9).fill(-100));
  assert.deepEqual([(await rows())[1], (await texts('.ftree-limit'))[0]], [1, 'Alle 6 Ebenen offen · weniger']);
  await wheel('.filesbox .window-total', -100);
  assert.equal((await rows())[1], 2);

  await search('buildbox');
  assert.deepEqual(await texts('.ftree-label'), ['build/out', 'app.js']);
});

test('the window has nothing to complain about', () => {
  assert.deepEqual(page.problems, []);
});
