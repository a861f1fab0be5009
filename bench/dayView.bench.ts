import { shiftDayKey, todayKey } from '../src/shared/i18n/formatters.js';
import { printRatio } from '../test/support/benchmark.js';
import { busyDay } from '../test/support/busyDay.js';
import { PageStage } from '../test/support/pages.js';
import { signal } from '../test/support/signals.js';
import { BOOTSTRAP, trackerAnswers } from '../test/support/trackerAnswers.js';
import { uiDay } from '../test/support/uiDay.js';

const ROWS = 10_000;
const WINDOWS = 3_000;
const WORK_BEGIN_MS = 8 * 3_600_000;
const SECOND_MS = 1_000;

/** Runs in the page: the shortest time until what it drew has its places. */
const SHORTEST = `(draw) => {
  const panel = document.getElementById('panel-heute');
  return Math.min(...Array.from({ length: 10 }, () => {
    const begin = performance.now();
    draw(panel);
    panel.getBoundingClientRect();
    return performance.now() - begin;
  }));
}`;

const dayKey = todayKey();
const fromMs = uiDay(dayKey).fromMs;
const { signals, sessions, repos } = busyDay({ dayStartMs: fromMs, rows: 2 * WINDOWS });
const input = Array.from({ length: ROWS - signals.length }, (_, i) => {
  const beginMs = fromMs + WORK_BEGIN_MS + i * 9 * SECOND_MS;
  return signal({ id: `input-${i}`, type: 'user.active', beginMs, endMs: beginMs + 9 * SECOND_MS });
});
const day = uiDay(dayKey, {
  signals: [...signals, ...input],
  sessions,
  repos,
  includeFolders: [{ path: 'C:\\work', level: 1 }],
  nowMs: fromMs + 18 * 3_600_000,
});

const stage = new PageStage();
try {
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:bootstrap': { ...BOOTSTRAP, uitest: true },
      'tracker:day': day,
      'tracker:active-days': [{ dayKey: shiftDayKey(dayKey, -1), activeMs: 0 }],
    }),
  });
  const run = <Result>(expression: string) => page.window.check.run<Result>(expression);
  await page.appears('.today-main');

  const drawMs = () => run<number>(`(${SHORTEST})(() => trackerTest.redraw())`);
  const elements = await run<number>(`document.querySelectorAll('#panel-heute *').length`);
  const open = await drawMs();
  await run(`document.querySelector('.is-legend-head').dispatchEvent(new MouseEvent('mouseenter'))`);
  const hoverMs = await run<number>(`(${SHORTEST})((panel) => {
    const head = panel.querySelector('.is-legend-head');
    head.dispatchEvent(new MouseEvent(panel.querySelector('.is-filtering') ? 'mouseleave' : 'mouseenter'));
  })`);
  const dragMs = await run<number>(`(() => {
    const gutter = document.querySelector('.tl-gutter');
    const point = (type, clientY) => gutter.dispatchEvent(new PointerEvent(type, { clientY, pointerId: 1 }));
    let y = 300;
    point('pointerdown', y);
    const ms = (${SHORTEST})(() => point('pointermove', (y += 20)));
    point('pointerup', y);
    trackerTest.clearSelection();
    return ms;
  })()`);
  await run(`document.querySelector('.tl-track-head.is-fenster .is-toggle').click()`);
  const folded = await drawMs();
  const sidewaysMs = await run<number>(`(${SHORTEST})((panel) => {
    const entry = panel.querySelector('.tl-col.is-fenster .bar[tabindex="0"]');
    entry.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }));
  })`);
  const foldedElements = await run<number>(`document.querySelectorAll('#panel-heute *').length`);
  const boxesMs = (count: number) =>
    run<number>(`(${SHORTEST})((panel) => {
      panel.replaceChildren();
      for (let i = 0; i < ${count}; i += 1) {
        const box = document.createElement('div');
        box.style.position = 'absolute';
        box.style.top = i + 'px';
        panel.append(box);
      }
    })`);
  const what = `a day of ${day.signals.length} rows`;
  printRatio(`draw ${what} (below 300 ms)`, open, `${elements} plain boxes`, await boxesMs(elements), 30);
  printRatio('point at an entry of its legend (below 16 ms)', hoverMs, 'a draw', open, 0.2);
  printRatio('one move of a dragged range (below 8 ms)', dragMs, 'a draw', open, 0.1);
  printRatio('an arrow key to the next track', sidewaysMs, 'a draw', folded, 0.1);
  printRatio(
    `draw it with the windows in one column (below 500 ms)`,
    folded,
    `${foldedElements} plain boxes`,
    await boxesMs(foldedElements),
    20,
  );
} finally {
  await stage.close();
}
