import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { besidePoint } from '../../../src/ui/shared/tooltip.js';
import { PageStage, type StagedPage } from '../../support/pages.js';

test('the box stands beside the pointer, on the side that has room', () => {
  const cases = [
    { point: 100, size: 200, limit: 800, start: 114 },
    { point: 700, size: 200, limit: 800, start: 486 },
    { point: 150, size: 300, limit: 400, start: 94 },
    { point: 150, size: 500, limit: 400, start: 6 },
  ];
  for (const { point, size, limit, start } of cases) assert.equal(besidePoint(point, size, limit), start);
});

const stage = new PageStage();
let page: StagedPage;
after(() => stage.close());

/** A row with a tooltip that holds a button with a hint; both lie at known places. */
before(async () => {
  page = await stage.open({ answers: {} });
  await page.run(async () => {
    const { append, el } = await import('../../../src/ui/shared/elements.js');
    const { attachHint, attachTooltip } = await import('../../../src/ui/shared/tooltip.js');
    const row = append(el('div', 'probe-row'), el('button', 'probe-fold', 'x'));
    row.tabIndex = 0;
    row.setAttribute('aria-describedby', 'page-title');
    for (const [name, value] of [
      ['position', 'fixed'],
      ['inset', '300px auto auto 300px'],
      ['width', '400px'],
      ['height', '40px'],
      ['z-index', '9'],
    ] as const) {
      row.style.setProperty(name, value);
    }
    document.body.append(row);
    attachTooltip(row, () => ({ title: 'Claude', range: '08:05–09:20' }));
    const fold = row.querySelector('button');
    if (fold) {
      fold.style.width = '40px';
      fold.style.height = '40px';
      attachHint(fold, 'Einklappen');
    }
  });
});

const shown = () =>
  page.run(() => {
    const box = document.getElementById('tooltip');
    // biome-ignore lint/performance/useDomNodeTextContent: the test reads the lines as they are laid out
    return box?.hidden ? null : box?.innerText;
  });
const describedBy = () =>
  page.run(() => document.querySelector('.probe-row')?.getAttribute('aria-describedby') ?? null);
const move = (x: number, y: number) => page.window.check.pointer('move', x, y);

test('a control inside a row closes its tooltip, explains itself after a rest, and gives the row back', async () => {
  await move(600, 320);
  assert.match((await shown()) ?? '', /^Claude/);
  assert.equal(await describedBy(), 'page-title tooltip');
  await move(320, 320);
  assert.equal(await shown(), null);
  assert.equal(await describedBy(), 'page-title');
  await page.until(() => document.getElementById('tooltip')?.hidden === false);
  assert.equal(await shown(), 'Einklappen');
  await move(600, 320);
  assert.match((await shown()) ?? '', /^Claude/);
  await move(600, 600);
  assert.equal(await shown(), null);
});

test('the keyboard opens a hint at once, a click does not', async () => {
  await page.run(() => {
    document.querySelector<HTMLElement>('.probe-fold')?.focus();
  });
  assert.equal(await shown(), 'Einklappen');
  await page.window.check.pointer('press', 320, 320);
  await page.window.check.pointer('release', 320, 320);
  assert.equal(await shown(), null);
  await move(600, 600);
});

test('what a click draws under the pointer explains itself only once the pointer has moved on', async () => {
  await move(600, 320);
  await page.window.check.pointer('press', 600, 320);
  await page.window.check.pointer('release', 600, 320);
  await page.run(async () => {
    const { attachTooltip, hideTooltip } = await import('../../../src/ui/shared/tooltip.js');
    const row = document.querySelector('.probe-row') as HTMLElement;
    const redrawn = row.cloneNode() as HTMLElement;
    row.replaceWith(redrawn);
    hideTooltip();
    attachTooltip(redrawn, () => ({ title: 'Monday '.repeat(600) }));
    redrawn.focus();
  });
  await move(601, 321);
  assert.equal(await shown(), null);
  await move(606, 320);
  assert.match((await shown()) ?? '', /^Monday/);
  const height = await page.run(() => document.getElementById('tooltip')?.offsetHeight ?? 0);
  assert.ok(height < 250, `an endless title makes it ${height} px high`);
});

test('the box goes with an element that a redraw takes away', async () => {
  await move(600, 320);
  assert.notEqual(await shown(), null);
  await page.run(() => document.querySelector('.probe-row')?.remove());
  assert.equal(await shown(), null);
});
