import { after } from 'node:test';
import type { UiDay } from '../../../../src/shared/bridge/day.js';
import type { Held } from '../../../../src/shell/contract.js';
import { fullDay } from '../../../support/fullDay.js';
import { type PageAnswers, PageStage } from '../../../support/pages.js';
import { BOOTSTRAP } from '../../../support/trackerAnswers.js';
import { dayAnswers, openDetails } from '../../dayPage.js';

/** A window with the tracks of a full today, and the hands of its user. It closes after the tests of the file. */
export async function openAxisPage(answers: PageAnswers = {}, options: { readonly isNewcomer?: boolean } = {}) {
  const tracker = { version: 0, change: (day: UiDay) => day };
  const dayOf = (dayKey: string) => tracker.change({ ...fullDay(dayKey, '18:40'), version: `v${tracker.version}` });
  const stage = new PageStage();
  after(() => stage.close());
  const page = await stage.open({
    answers: dayAnswers(dayOf, { 'tracker:bootstrap': { ...BOOTSTRAP, uitest: true }, ...answers }),
  });
  await openDetails(page, options);
  await page.appears('.day-calendar');
  const { check } = page.window;

  /** Today has news, and is read at once. */
  const bringNews = async () => {
    await page.run(() => document.querySelector('.today-main')?.classList.add('is-old'));
    tracker.version += 1;
    page.window.push('tracker:window-visibility', false);
    page.window.push('tracker:window-visibility', true);
  };
  const count = (selector: string) => page.run((wanted) => document.querySelectorAll(wanted).length, selector);
  const boxOf = (selector: string) =>
    page.run((wanted) => document.querySelector(wanted)?.getBoundingClientRect().toJSON() as DOMRect, selector);
  const clickAt = async (x: number, y: number, held: Held = {}) => {
    for (const kind of ['move', 'press', 'release'] as const) await check.pointer(kind, x, y, held);
  };

  return {
    page,
    tracker,
    count,
    boxOf,
    clickAt,
    bringNews,
    async refresh() {
      await bringNews();
      await page.appears('.today-main:not(.is-old)');
    },
    /** Calls a function of the page's test hook. */
    hook: <Result>(call: string) => check.run<Result>(`trackerTest.${call}`),
    /** An event on the first such element; the pointer and the focus stay where they are. */
    fire: (selector: string, type: string, init: MouseEventInit = {}) =>
      page.run(
        (wanted, name, options) => {
          const target = document.querySelector(wanted);
          if (!target) throw new Error(`no ${wanted}`);
          target.dispatchEvent(new MouseEvent(name, { bubbles: name !== 'mouseenter', ...options }));
        },
        selector,
        type,
        init,
      ),
    /** A key on whatever has the focus. */
    press: (key: string, init: KeyboardEventInit = {}) =>
      page.run((options) => document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', options)), {
        key,
        bubbles: true,
        cancelable: true,
        ...init,
      }),
    focus: (selector: string) => page.run((wanted) => document.querySelector<HTMLElement>(wanted)?.focus(), selector),
    hasFocus: (selector: string) => page.run((wanted) => document.activeElement?.matches(wanted), selector),
    /** Where a minute of the day stands in the window. */
    yOf: (minute: number) =>
      page.run((wanted) => {
        const body = document.querySelector<HTMLElement>('.tl-body') ?? document.body;
        return body.getBoundingClientRect().top + (wanted / 60) * Number(body.dataset['pixelsPerHour']);
      }, minute),
    scrollTo: (minute: number) =>
      page.run((wanted) => {
        const hourPx = Number(document.querySelector<HTMLElement>('.tl-body')?.dataset['pixelsPerHour']);
        document.querySelector('.tl-scroll')?.scrollTo({ top: (wanted / 60) * hourPx, behavior: 'instant' });
        return new Promise((resolve) => requestAnimationFrame(resolve));
      }, minute),
  };
}
