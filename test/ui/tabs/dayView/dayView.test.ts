import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { UiDay } from '../../../../src/shared/bridge/day.js';
import { shiftDayKey, todayKey } from '../../../../src/shared/i18n/formatters.js';
import { RESIZE_DEBOUNCE_MS } from '../../../../src/ui/tabs/dayView/constants.js';
import { at } from '../../../support/at.js';
import { fullDay } from '../../../support/fullDay.js';
import { PageStage } from '../../../support/pages.js';
import { uiDay } from '../../../support/uiDay.js';
import { dayAnswers, hearsAll, openDetails } from '../../dayPage.js';

/** What the tracker answers; a test changes it while the page is open. */
let dayOf: (dayKey: string) => UiDay = (dayKey) => fullDay(dayKey, '18:40');

const stage = new PageStage();
const page = await stage.open({
  answers: dayAnswers((dayKey) => dayOf(dayKey), { 'tracker:calendar-open': 'Kein Kalender gekoppelt.' }),
});
after(() => stage.close());
await openDetails(page);
await page.until(() => document.querySelector('.day-calendar'));

const markDrawing = () => page.run(() => document.querySelector('.today-main')?.classList.add('is-marked'));
const isSameDrawing = () => page.run(() => document.querySelector('.today-main.is-marked') !== null);
const click = (selector: string) =>
  page.run((clicked) => document.querySelector<HTMLElement>(clicked)?.click(), selector);

/** Draws afresh with that answer. */
async function show(next: typeof dayOf): Promise<void> {
  dayOf = next;
  await markDrawing();
  await click('#tabbutton-heute');
  await page.until(() => document.querySelector('.today-main:not(.is-marked)'));
  await markDrawing();
}

/** The window is hidden and seen again, which reads today at once. */
function refresh(): void {
  page.window.push('tracker:window-visibility', false);
  page.window.push('tracker:window-visibility', true);
}

test('the working day is fitted into the window by one single draw', async () => {
  await show((dayKey) => fullDay(dayKey, '18:40'));
  // The page notes its size with the frame, and thinks about it as much later as this timer.
  await page.run(
    (ms) => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve, ms)))),
    RESIZE_DEBOUNCE_MS,
  );
  assert.equal(await isSameDrawing(), true);
  const { fitsInto, hourPx, hours, scrolledTo, startsAt } = await page.run(() => {
    const scroll = document.querySelector<HTMLElement>('.tl-scroll');
    const head = document.querySelector<HTMLElement>('.tl-head');
    const { pixelsPerHour, fitStartMinutes, fitEndMinutes } =
      document.querySelector<HTMLElement>('.tl-body')?.dataset ?? {};
    return {
      fitsInto: (scroll?.clientHeight ?? 0) - (head?.offsetHeight ?? 0),
      hourPx: Number(pixelsPerHour),
      hours: (Number(fitEndMinutes) - Number(fitStartMinutes)) / 60,
      scrolledTo: scroll?.scrollTop,
      startsAt: (Number(fitStartMinutes) / 60) * Number(pixelsPerHour),
    };
  });
  assert.equal(hourPx, Math.floor(fitsInto / hours));
  assert.ok(Math.abs((scrolledTo ?? 0) - startsAt) < 1);
  assert.deepEqual(page.problems, []);
});

test('a refresh without news moves the line of now and replaces no element', async () => {
  let now = '14:20';
  await show((dayKey) => ({ ...fullDay(dayKey, now), version: 'same' }));
  await page.run(() => {
    const seen = { elements: 0 };
    Object.assign(globalThis, { seen });
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) {
        seen.elements += [...addedNodes].filter((node) => node instanceof Element).length;
      }
    }).observe(document.getElementById('panel-heute') ?? document.body, { childList: true, subtree: true });
  });
  now = '14:50';
  refresh();
  await page.until(() => document.querySelector('.tl-now-label')?.textContent === '14:50');
  assert.equal(await page.run(() => Reflect.get(globalThis, 'seen').elements), 0);
});

test('a refresh with news waits while the pointer is held down in the day', async () => {
  let version = 'one';
  await show((dayKey) => ({ ...fullDay(dayKey, '14:20'), version }));
  await page.window.check.pointer('move', 300, 400);
  await page.window.check.pointer('press', 300, 400);
  version = 'two';
  refresh();
  await hearsAll(page);
  assert.equal(await isSameDrawing(), true);
  await page.window.check.pointer('release', 300, 420);
  await page.until(() => document.querySelector('.today-main:not(.is-marked)'));
});

for (const [press, button, next] of [
  ['of the right button', 2, null],
  ['that opens a menu', 0, 'contextmenu'],
  ['after which the window loses the focus', 0, 'blur'],
] as const) {
  test(`a press ${press} holds no refresh up, though its release never comes`, async () => {
    let version = 'one';
    await show((dayKey) => ({ ...fullDay(dayKey, '14:20'), version }));
    await page.run(
      (init, type) => {
        document.querySelector('.draft-search-input')?.dispatchEvent(new PointerEvent('pointerdown', init));
        if (type) dispatchEvent(new Event(type));
      },
      { button, bubbles: true },
      next,
    );
    version = 'two';
    refresh();
    await page.appears('.today-main:not(.is-marked)');
  });
}

test('a refresh leaves the axis where the user scrolled it to', async () => {
  let version = 'one';
  await show((dayKey) => ({ ...fullDay(dayKey, '14:20'), version }));
  // Too narrow for its tracks.
  await page.run(() => document.getElementById('panel-heute')?.style.setProperty('width', '600px'));
  // A draw of its own fits the hours to that width, however late the page would answer the resize.
  await show(dayOf);
  await page.run(() => {
    document.querySelector('.tl-scroll')?.scrollTo({ top: 30, left: 60, behavior: 'instant' });
    return new Promise((resolve) => requestAnimationFrame(resolve));
  });
  await markDrawing();
  version = 'two';
  refresh();
  const place = await page.until(() => {
    const scroll = document.querySelector('.today-main:not(.is-marked) .tl-scroll');
    return scroll && [scroll.scrollTop, scroll.scrollLeft];
  });
  await page.run(() => document.getElementById('panel-heute')?.style.removeProperty('width'));
  assert.deepEqual(place, [30, 60]);
});

test('the arrow keys walk through the days and keep the focus on the shown one', async () => {
  // Only the keyboard's focus outlasts a drawing, and the last test's change of width has one still to come.
  await page.window.check.key('Right');
  await page.run(() => document.querySelector<HTMLElement>('.week-day[aria-pressed="true"]')?.focus());
  const focused = () => {
    const { activeElement } = document;
    return activeElement?.ariaPressed === 'true' && (activeElement as HTMLElement).dataset['dayKey'];
  };
  await page.window.check.key('Right');
  assert.equal(await page.run(focused), todayKey());
  for (const days of [1, 2]) {
    await page.window.check.key('Left');
    const expected = shiftDayKey(todayKey(), -days);
    await page.until((dayKey) => {
      const { activeElement } = document;
      return activeElement instanceof HTMLElement && activeElement.dataset['dayKey'] === dayKey;
    }, expected);
    assert.equal(await page.run(focused), expected);
  }
});

test('the focus of what sticks to an edge leaves the axis where it stands', async () => {
  const places = await page.run(() => {
    const scroll = document.querySelector<HTMLElement>('.tl-scroll') ?? document.body;
    scroll.style.width = '500px';
    const places = ['.tl-head button', '.tl-col.is-aktiv .band.active'].map((selector) => {
      scroll.scrollTo({ top: 300, left: 200, behavior: 'instant' });
      scroll.querySelector<HTMLElement>(selector)?.focus();
      return { top: scroll.scrollTop, left: scroll.scrollLeft };
    });
    scroll.style.width = '';
    return places;
  });
  assert.equal(places[0]?.top, 300);
  assert.equal(places[1]?.left, 200);
});

test('a button in the head of the day can be pressed again and again', async () => {
  const press = async (days: number) => {
    const focused = await page.run(() => document.activeElement?.classList.contains('week-step'));
    assert.equal(focused, true);
    await page.run(() => (document.activeElement as HTMLElement).click());
    const expected = shiftDayKey(todayKey(), -days);
    await page.until(
      (dayKey) => document.querySelector<HTMLElement>('.week-day[aria-pressed="true"]')?.dataset['dayKey'] === dayKey,
      expected,
    );
  };
  await click('.week-today');
  await page.until(() => document.querySelector('.week-today:disabled'));
  await page.run(() => document.querySelector<HTMLElement>('.week-step')?.focus());
  await press(7);
  await press(14);
});

test('the shown day keeps its colours under the pointer', async () => {
  const look = () =>
    page.run(() => {
      const day = document.querySelector('.week-day[aria-pressed="true"]') ?? document.body;
      const { color, backgroundColor } = getComputedStyle(day);
      const { x, y } = day.getBoundingClientRect();
      return { isHovered: day.matches(':hover'), colours: [color, backgroundColor], x, y };
    });
  const before = await look();
  await page.window.check.pointer('move', before.x + 10, before.y + 10);
  assert.deepEqual(await look(), { ...before, isHovered: true });
});

test('a calendar that does not open says so once, with the way to pair one', async () => {
  for (const _ of [1, 2]) {
    await click('.day-calendar');
    await page.until(() => document.querySelector('.day-calendar-problem'));
  }
  await hearsAll(page);
  assert.equal(await page.run(() => document.querySelectorAll('.day-calendar-problem').length), 1);
  await click('.day-calendar-problem button');
  await page.until(() => document.querySelector('#tabbutton-koppeln.is-active'));
  await click('#tabbutton-heute');
});

test('a day that cannot be read leaves the week to choose another one from', async () => {
  dayOf = (dayKey) => {
    if (dayKey !== todayKey()) throw new Error('Der Tag konnte nicht gelesen werden: disk full');
    return fullDay(dayKey);
  };
  await click('.week-today');
  await page.until(() => document.querySelector('.today-main .week-today:disabled'));
  await click('.week-step');
  const banner = await page.until(() => document.querySelector('#panel-heute > .banner.is-error')?.textContent);
  assert.match(banner ?? '', /^Der Tag konnte nicht geladen werden: .*disk full/);
  await click('.week-today');
  await page.until(() => document.querySelector('.today-main'));
});

test('a plain day is told without what it does not have', async () => {
  await show((dayKey) => {
    const { fromMs } = uiDay(dayKey);
    const row = (id: string, type: 'user.active' | 'file.changed', data = {}) => {
      const beginMs = fromMs + at('09:00');
      return { id, type, beginMs, endMs: beginMs + at('02:00'), data };
    };
    const change = row('change', 'file.changed', { FilePath: '/work/shop/cart.ts', count: 1 });
    return uiDay(dayKey, { signals: [row('active', 'user.active'), change] });
  });
  assert.equal(await page.run(() => document.querySelector('.filesbox .window-total')?.textContent), '1 Änderung');
  // After a key a focus opens the hint at once.
  await page.window.check.key('Right');
  const hint = await page.run(() => {
    document.querySelector<HTMLElement>('[data-total="Tag"]')?.focus();
    return document.querySelector('#tooltip:not([hidden])')?.textContent;
  });
  assert.match(hint ?? '', /: 2 h 00 min\. Davon aktiv 2 h 00 min\.$/);
});

test('today is refreshed in a browser that cannot tell whether a picker is open', async () => {
  let version = 'one';
  await show((dayKey) => ({ ...fullDay(dayKey, '14:20'), version }));
  await page.run(() => {
    const panel = document.getElementById('panel-heute') ?? document.body;
    const find = panel.querySelector.bind(panel);
    panel.querySelector = (selector: string) => find(selector.replace(':open', ':unknown'));
  });
  version = 'two';
  refresh();
  await page.until(() => document.querySelector('.today-main:not(.is-marked)'));
});

test('a first day that takes long says so, and leaves the week to choose another one from', async () => {
  const slow = await stage.open({
    answers: dayAnswers(fullDay, {
      'tracker:day': (payload) => {
        const { dayKey } = payload as { dayKey: string };
        return dayKey === todayKey() ? new Promise(() => {}) : fullDay(dayKey);
      },
    }),
  });
  await slow.until(() => document.querySelector('#panel-heute > .day-head ~ .page-loading')?.checkVisibility());
  await slow.run(() => document.querySelector<HTMLElement>('.week-step')?.click());
  await slow.until(() => document.querySelector('.today-main, .simple-main'));
  assert.equal(await slow.run(() => document.querySelector('#panel-heute > .page-loading')), null);
});
