import { ONE_CLICK_SCRIPTS, type Question } from '../../../shared/sweep/areas/oneClickPairing.js';
import { click, offerScripts, one, textOf, textsOf, waitUntil, withText } from '../kit.js';
import { focusKey } from './areaKit.js';

/** The first question starts the window of the prompt. */
const PROMPT_LIMIT_MS = 10_000;

const area = () => one('#panel-koppeln');
const ways = () => one('.pair-ways', area());
const card = () => one('.pairing-request', area());
const warning = () => textOf(one('.banner.is-warn', area()));
const promptBlock = () => one('.pairing-prompt-body');

offerScripts(ONE_CLICK_SCRIPTS, {
  async ways() {
    return {
      shown: await waitUntil(ways),
      headings: textsOf('h2', ways()),
      buttons: textsOf('button', ways()),
      manualFolded: one('details.manual-pairing:not([open])', area()) !== null,
      manualSummary: textOf(one('.manual-pairing > summary', area())),
      waiting: textOf(one('.pairing-waiting', area())),
      pulse: one('.pairing-waiting .waiting-pulse', area()) !== null,
      status: textOf(one('.pairing-status b', area())),
      hintHidden: one('.rail .rail-hint[hidden]') !== null,
    };
  },

  async card() {
    if (!(await waitUntil(card))) return null;
    return {
      ...readQuestion(card()),
      meta: textOf(one('.pairing-request-meta', card())),
      waysGone: !ways(),
      statusDetail: textOf(one('.pairing-status .hint', area())),
    };
  },

  answerCard: async (label) => click(withText('button', label, card())) && waitUntil(() => !card()),
  allowCardAtOnce: (request) => allowAtOnce(request, warning),

  async lastingWarning() {
    await waitUntil(() => warning() === '');
    return warning();
  },

  async pairedRow() {
    const row = () => one('.calendar-row', area());
    const feed = () => textsOf('.feed-what', area());
    await waitUntil(() => row() && feed().includes('Koppeln erlaubt'));
    return {
      name: textOf(one('.calendar-name b', row())),
      chip: textOf(one('.env-chip', row())),
      origin: textOf(one('.origin-chip', row())),
      hint: textOf(one('.calendar-main .hint', row())),
      more: textOf(one('.pairing-more', area())),
      feed: feed(),
    };
  },

  changeOrigin: async (change, origin) => (await tracker[change](origin)).ok,

  async prompt() {
    if (!(await waitUntil(promptBlock, PROMPT_LIMIT_MS))) return null;
    return { bar: textOf(one('.pairing-prompt-bar span')), ...readQuestion(promptBlock()), focused: focusKey() };
  },

  allowInPrompt: async () => click(one('.pairing-prompt-actions .btn-primary')) && waitUntil(() => !promptBlock()),

  allowInPromptAtOnce: (request) =>
    allowAtOnce(request, () => ({
      line: textOf(one('.pairing-prompt-wait')),
      live: textOf(one('#pairing-prompt-live')),
    })),

  focusInPrompt(key) {
    if (key) one(`[data-focus="${key}"]`)?.focus();
    return focusKey();
  },
});

function readQuestion(question: HTMLElement | null): Question {
  return {
    title: textOf(one('.pairing-request-title', question)),
    chip: textOf(one('.env-chip', question)),
    devWarning: one('.pairing-devwarn', question) !== null,
    buttons: textsOf('button', question),
  };
}

/**
 * Presses in the very turn in which the question is drawn, and reads at once: on a busy machine the next turn may come
 * after the question's first second. Null when the question never came.
 */
async function allowAtOnce<Reading>(request: string, read: () => Reading): Promise<Reading | null> {
  let reading: Reading | null = null;
  const press = () => {
    if (reading === null && click(one(`[data-focus="pairing-card:${request}"] .btn-primary`))) reading = read();
  };
  const drawings = new MutationObserver(press);
  drawings.observe(document.body, { childList: true, subtree: true });
  press();
  await waitUntil(() => reading !== null);
  drawings.disconnect();
  return reading;
}
