import { isDeepStrictEqual as same } from 'node:util';
import {
  type BandState,
  PANEL_BANDS_SCRIPTS,
  type PanelBandCheck,
} from '../../../../shared/sweep/dayView/panelBands.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';

/** What has to hold of a state, and the words that stand before it in the line. */
type StateRule = readonly [state: BandState, holds: (state: BandState) => boolean, words: string];

/** Only a click on a row or a word of the right panel lays its band on the axis, and there is one at a time. */
export async function probePanelBands(sweep: Sweep): Promise<PanelBandCheck | null> {
  const answer = await sweep.scripts(PANEL_BANDS_SCRIPTS).drawBands();
  const check = sweep.measured(answer, 'bands of the right panel', 'the renderer did not answer');
  if (check === null) return null;
  const rules = [...hoverRules(check), ...appRules(check), ...sessionAndWordRules(check)];
  sweep.expect(rules.map(([state, holds, words]): Rule => [holds(state), `${words} ${json(state)}`]));
  return check;
}

function hoverRules({ app, session, appHovered, sessionHovered, wordHovered }: PanelBandCheck): StateRule[] {
  return [
    [
      appHovered,
      (state) => isUnbanded(state) && showsOnly(app, state),
      `pointing at and focusing the application row "${app}" has to dim the other bars and draw no band:`,
    ],
    [sessionHovered, isCleared, `pointing at and focusing the KI session row "${session}" drew a band:`],
    [wordHovered, isCleared, 'pointing at and focusing a word of the cloud drew a band:'],
  ];
}

function appRules({ app, appOn, appLeft, appOff, appEscaped }: PanelBandCheck): StateRule[] {
  const id = `app:${app}`;
  const hasBand = (state: BandState) => state.id === id && showsOnly(app, state);
  return [
    [
      appOn,
      // Its part of the bar above the list is marked too.
      (state) => hasBand(state) && state.boxes > 0 && same(new Set(state.marked), new Set([id])),
      `a click on the application row "${app}" did not draw its band and dim the other bars:`,
    ],
    [
      appLeft,
      (state) => hasBand(state) && state.boxes === appOn.boxes,
      `the band of the application row "${app}" did not stay when the pointer left it:`,
    ],
    [appOff, isCleared, `a second click on the application row "${app}" left`],
    [appEscaped, isCleared, 'Escape after a click on the application row left'],
  ];
}

function sessionAndWordRules({ session, sessionOn, wordOn, ...check }: PanelBandCheck): StateRule[] {
  return [
    [
      sessionOn,
      ({ id, boxes, marked, blocksOutside, fensterFiltering }) =>
        id.startsWith('ai-session:') && boxes > 0 && same(marked, [id]) && blocksOutside === 0 && !fensterFiltering,
      `a click on the KI session row "${session}" did not draw the band of its blocks:`,
    ],
    [check.sessionEscaped, isCleared, 'Escape after a click on the KI session row left'],
    [
      wordOn,
      ({ id, markedWords, boxes }) => id.startsWith('kw:') && markedWords === 1 && boxes > 0,
      'a click on a word of the cloud did not draw its band:',
    ],
    [
      check.rowAfterWord,
      ({ id, markedWords, marked }) => id === sessionOn.id && markedWords === 0 && same(marked, [id]),
      'a click on a row while a word was marked kept the word:',
    ],
    [
      check.wordAfterRow,
      ({ id, markedWords, marked }) =>
        id === wordOn.id && markedWords === 1 && marked.every((source) => source.startsWith('kw:')),
      'a click on the word while a row was marked kept the row:',
    ],
  ];
}

function isUnbanded({ id, boxes, marked, markedWords }: BandState): boolean {
  return id === '' && boxes === 0 && marked.length === 0 && markedWords === 0;
}

function isCleared(state: BandState): boolean {
  return isUnbanded(state) && !state.fensterFiltering;
}

function showsOnly(app: string, { fensterFiltering, fensterUndimmed }: BandState): boolean {
  return fensterFiltering && same(fensterUndimmed, [app]);
}
