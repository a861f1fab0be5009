import { CLOUD_SCRIPTS, type CloudState } from '../../../shared/sweep/dayView/cloud.js';
import { click, hook, leave, missing, offerScripts, one, pressEscape, textOf, touch, turnWheel } from '../kit.js';
import { allInDay, colourOf, inDay } from './dayKit.js';
import { bandBoxes, NOTCH } from './panelKit.js';

const MAX_STEPS = 50;
const NO_CLOUD = 'the right panel has no tag cloud';

const items = () => inDay('.tagcloud .tagcloud-items');
const words = () => allInDay('.kw');
const hits = () => bandBoxes().length;
const highlightedWord = () => hook()?.keywordHighlight() ?? '';
const modelWords = () => hook()?.cloudWords() ?? -1;
// biome-ignore lint/performance/useDomNodeTextContent: the line hides the words that do not apply
const line = () => inDay('.tagcloud .panel-limit')?.innerText.replace(/\s+/g, ' ').trim() ?? '';
const turn = (deltaY: number, ctrlKey: boolean) => turnWheel(words()[0] ?? items(), deltaY, { ctrlKey });

offerScripts(CLOUD_SCRIPTS, {
  stepThroughLimits({ key, lonely }) {
    if (!one('#panel-heute')) return missing('the day view is missing');
    if (!items()) return missing(NO_CLOUD);
    const [cloud, cloudLine] = [words().length, line()];
    const [ctrlTaken, wheelMore] = [turn(NOTCH.up, true), words().length];
    const [plainTaken, plainWheel] = [turn(NOTCH.up, false), words().length];
    turn(NOTCH.down, true);
    const wheelBack = words().length;

    stepWhile('more', () => true);
    const every = words();
    const wordsOf = (keyword: string) => every.filter(({ dataset }) => dataset['keyword'] === keyword);
    const opened = {
      cloudToggles: allInDay('.tagcloud button:not(.kw, .panel-limit-step, .pane-band-toggle)').length,
      phraseButtons: wordsOf(key).length,
      phraseText: textOf(wordsOf(key)[0]),
      lonelyButtons: wordsOf(lonely).length,
      cloudVisible: itemsDisplay() !== 'none',
      sized: every.filter((word) => word.matches('.kw-1, .kw-2, .kw-3')).length,
      coloured: every.filter(colourOf).length,
    };
    const allLine = line();
    stepWhile('fewer', () => words().length > cloud);
    return {
      ok: true,
      cloud,
      cloudModel: modelWords(),
      cloudLine,
      wheelMore,
      plainWheel,
      wheelBack,
      ctrlTaken,
      plainTaken,
      allWords: every.length,
      allLine,
      restoredWords: words().length,
      ...opened,
    };
  },

  clickHeaviestWord() {
    if (!items()) return missing(NO_CLOUD);
    const [word] = words();
    if (!word) return missing('the tag cloud is empty');
    const display = itemsDisplay();
    touch(word);
    const [hoverHits, hoverHighlight] = [hits(), inDay('.tl-keywords')?.dataset['highlightId'] ?? ''];
    word.click();
    const hitsOfClick = hits();
    leave(word);
    return {
      ok: true,
      itemsDisplay: display,
      hoverHits,
      hoverHighlight,
      hits: hitsOfClick,
      hitsAfterLeave: hits(),
      selected: allInDay('.kw.is-selected').length,
      highlight: highlightedWord(),
      pressed: word.ariaPressed,
    };
  },

  escape() {
    pressEscape();
    return { hits: one('#panel-heute') ? hits() : -1, highlight: highlightedWord() };
  },

  selectAndClear(fromMinutes, toMinutes) {
    const day = hook();
    if (!day || !one('#panel-heute')) return missing('the test hook of the day view is missing');
    const whole = state();
    if (!day.selectMinutes(fromMinutes, toMinutes)) return missing('the day view refused the selection');
    const selected = state();
    day.clearSelection();
    return { ok: true, whole, selected, restored: state() };
  },
});

function stepWhile(step: 'more' | 'fewer', isWanted: () => boolean): void {
  const button = () => inDay(`.tagcloud .panel-limit-step[data-step="${step}"]:not([hidden], :disabled)`);
  for (let count = 0; count < MAX_STEPS && isWanted() && button(); count++) click(button());
}

function itemsDisplay(): string {
  const container = items();
  return container ? getComputedStyle(container).display : 'none';
}

function state(): CloudState {
  return {
    words: words().length,
    model: modelWords(),
    head: textOf(inDay('.tagcloud-head')),
    scope: allInDay('.selection-head').length,
  };
}
