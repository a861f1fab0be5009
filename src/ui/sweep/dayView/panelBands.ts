import { type BandState, PANEL_BANDS_SCRIPTS } from '../../../shared/sweep/dayView/panelBands.js';
import { all, distinct, hook, leave, missing, offerScripts, one, pressEscape, touch } from '../kit.js';
import { sessionBars, sessionOf } from './agentKit.js';
import { allInDay, columnOf, inDay, legendKeyOf } from './dayKit.js';
import { bandBoxes, bandId, escapeEverything, isFiltering } from './panelKit.js';

offerScripts(PANEL_BANDS_SCRIPTS, {
  drawBands() {
    if (!hook() || !one('#panel-heute')) return missing('the day view or its test hook is missing');
    escapeEverything();
    // A band does not draw the panel anew, so these stay.
    const app = inDay('.draft .appsbox .app-row[data-highlight-id][data-legend-key]');
    const row = inDay('.draft .ai-row.is-session[data-highlight-id]');
    const word = inDay('.draft .tagcloud .kw');
    if (!app || !row || !word) {
      const found = [app, row, word].map(Boolean).join(' ');
      return missing(`no application row, KI session row or word that draws a band: ${found}`);
    }
    const session = sessionOf(row);
    const states = {
      appHovered: whileTouched(app),
      sessionHovered: whileTouched(row, session),
      wordHovered: whileTouched(word),
      appOn: after(() => {
        touch(app);
        app.click();
      }),
      appLeft: after(() => leave(app)),
      appOff: after(() => app.click()),
      appEscaped: after(() => {
        app.click();
        pressEscape();
      }),
      sessionOn: after(() => row.click(), session),
      sessionEscaped: after(pressEscape),
      wordOn: after(() => word.click()),
      rowAfterWord: after(() => row.click(), session),
      wordAfterRow: after(() => word.click()),
    };
    pressEscape();
    return { ok: true, app: legendKeyOf(app), session, ...states };
  },
});

function whileTouched(source: HTMLElement, session?: string): BandState {
  const state = after(() => touch(source), session);
  leave(source);
  return state;
}

function after(gesture: () => void, session?: string): BandState {
  gesture();
  return {
    id: bandId(),
    boxes: bandBoxes().length,
    marked: allInDay('.draft .is-selected[data-highlight-id]').map(({ dataset }) => dataset['highlightId'] ?? ''),
    markedWords: allInDay('.draft .kw.is-selected').length,
    fensterFiltering: isFiltering('fenster'),
    fensterUndimmed: distinct(all('.bar:not(.is-dimmed)', columnOf('fenster')).map(legendKeyOf)),
    blocksOutside: session === undefined ? -1 : blocksOutside(session),
  };
}

/** By their upper edges only: a short block is drawn higher than its time. */
function blocksOutside(session: string): number {
  const boxes = bandBoxes().map((box) => box.getBoundingClientRect());
  const edges = sessionBars('claude')
    .filter((block) => sessionOf(block) === session)
    .map((block) => block.getBoundingClientRect().top);
  if (edges.length === 0) return -2;
  return edges.filter((edge) => !boxes.some(({ top, bottom }) => top <= edge + 1 && bottom >= edge)).length;
}
