import { PAGE_SCRIPTS } from '../../shared/sweep/page.js';
import { blur, click, frames, offerScripts, one, pressEscape, waitUntil } from './kit.js';

/** No transition of the pages takes as long. */
const LONGEST_TRANSITION_MS = 600;

offerScripts(PAGE_SCRIPTS, {
  async painted() {
    await frames();
    await waitUntil(() => !document.getAnimations().some(isTransition), LONGEST_TRANSITION_MS);
  },
  takesTheme: (isDark) => waitUntil(() => matchMedia('(prefers-color-scheme: dark)').matches === isDark),
  takesSize: (width, height) => waitUntil(() => innerWidth === width && innerHeight === height),
  appears: (selector, limitMs) => waitUntil(() => one(selector), limitMs),
  click: (selector) => click(one(selector)),
  blur,
  escape: pressEscape,
  ping() {},
});

/** Spinners and lights go on for ever. */
function isTransition({ playState, effect }: Animation): boolean {
  return playState === 'running' && Number(effect?.getComputedTiming().endTime) <= LONGEST_TRANSITION_MS;
}
