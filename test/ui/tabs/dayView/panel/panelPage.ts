import type { UiDay } from '../../../../../src/shared/bridge/day.js';
import type { AgentUsageRequest } from '../../../../../src/shared/bridge/trackerApi.js';
import { todayKey } from '../../../../../src/shared/i18n/formatters.js';
import type { PageAnswers } from '../../../../support/pages.js';
import { panelDay, usageOf } from '../../../../support/panelDay.js';
import { openAxisPage } from '../axisPage.js';

/** A window with a full right panel. A test changes `main` to change what the tracker answers. */
export async function openPanelPage(answers: PageAnswers = {}) {
  const main: { day: UiDay; usageHeld: Promise<unknown> } = { day: panelDay(todayKey()), usageHeld: Promise.resolve() };
  const hands = await openAxisPage({
    'tracker:agent-usage': (request: unknown) =>
      main.usageHeld.then(() => usageOf(main.day, request as AgentUsageRequest)),
    ...answers,
  });
  const { page, tracker, focus, press } = hands;
  tracker.change = () => ({ ...main.day, version: `v${tracker.version}` });
  await hands.refresh();

  const type = async (selector: string, text: string) => {
    await focus(selector);
    await page.run((typed) => {
      Object.assign(document.activeElement ?? {}, { value: typed });
      document.activeElement?.dispatchEvent(new Event('input', { bubbles: true }));
    }, text);
  };
  return {
    ...hands,
    main,
    type,
    click: (selector: string) => hands.fire(selector, 'click', { cancelable: true }),
    /** What such elements read like; nothing of those that are hidden. */
    texts: (selector: string) =>
      page.run(
        (wanted) =>
          [...document.querySelectorAll<HTMLElement>(wanted)]
            .filter((element) => element.checkVisibility())
            .map((element) => [...element.childNodes].filter((part) => !(part instanceof HTMLElement && part.hidden)))
            .map((parts) => parts.map((part) => part.textContent).join('')),
        selector,
      ),
    async search(text: string) {
      await type('.draft-search-input', text);
      await press('Enter');
    },
    /** Ctrl and the wheel; whether the page took the last turn. */
    wheel: (selector: string, ...deltas: number[]) =>
      page.run(
        (wanted, turns) =>
          turns
            .map((deltaY) => new WheelEvent('wheel', { deltaY, ctrlKey: true, bubbles: true, cancelable: true }))
            .map((event) => !document.querySelector(wanted)?.dispatchEvent(event))
            .at(-1),
        selector,
        deltas,
      ),
  };
}
