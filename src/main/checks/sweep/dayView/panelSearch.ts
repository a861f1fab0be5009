import { isDeepStrictEqual as same } from 'node:util';
import { CARET_POSITION, PANEL_SEARCH_SCRIPTS, type SearchTrip } from '../../../../shared/sweep/dayView/panelSearch.js';
import { focusWindow } from '../input.js';
import { inTurn, linesOf, type Rule, type Sweep } from '../sweep.js';
import { FIXTURE_FIRST_PROMPTS } from '../syntheticDay/facts.js';
import { json } from '../wording.js';

const FEATURE = 'search over the right panel';
const PROMPT = FIXTURE_FIRST_PROMPTS[1];
/** Two words of that prompt, not side by side, that the title of its session lacks. */
const SESSION_QUERY = 'rundet Pausen';

/** The search over the right panel, worked from the keyboard. */
export async function probePanelSearch(sweep: Sweep) {
  // A drawing that nobody asked for would not wait for the pause after the last key.
  await sweep.openTab('heute');
  await focusWindow(sweep);
  const answer = await sweep.scripts(PANEL_SEARCH_SCRIPTS).search(SESSION_QUERY);
  const trip = sweep.measured(answer, FEATURE, 'the renderer did not answer');
  if (trip === null) return null;
  const problems = linesOf([typingRules, redrawRules, matchRules, endRules].flatMap((rulesOf) => rulesOf(trip)));
  for (const problem of problems) sweep.fail(`${FEATURE}: ${problem}`);
  return { title: trip.typed.title, hiddenBefore: trip.typed.hiddenBefore, problems };
}

function typingRules({ steps, typed }: SearchTrip): Rule[] {
  const aside = typed.hiddenBefore ? ' (it was hidden beyond the first rows)' : '';
  return [
    [steps === 2, '"Alle auf" and "Alle zu" are no longer next to the search field'],
    [!typed.appliedAtOnce, 'the search applied before the pause after the last key'],
    [typed.isShown, `the title "${typed.title}" was not shown after typing it${aside}`],
    [!typed.isLimited, 'the search hid some of its title rows, or kept the line under them'],
    [typed.isMarked, 'the title found carries no mark'],
    [typed.boxIsOpen, 'the Fenstertitel box with a match is folded'],
    [typed.keptFocus, 'the search field lost the focus to its own redraw'],
  ];
}

function redrawRules({ typed, redrawn }: SearchTrip): Rule[] {
  return [
    [redrawn.isSameField, 'the redraw replaced the search field'],
    [
      same(redrawn.field, { value: typed.title, focused: true, caret: CARET_POSITION }),
      `the redraw did not keep the field: ${json(redrawn.field)}`,
    ],
    [redrawn.staysFolded, 'a section folded during the search opened again with the next redraw'],
    [redrawn.staysOpen, 'a section opened again during the search folded with the next redraw'],
  ];
}

function matchRules({ sessions, noMatch }: SearchTrip): Rule[] {
  const { open, figures, band } = noMatch;
  return [
    ...inTurn([
      [sessions.tooltips.length > 0, 'the search found no KI session by its first prompt'],
      [
        sessions.tooltips.some((tooltip) => tooltip.includes(PROMPT)),
        'the tooltip of the KI session found by its first prompt does not name the prompt',
      ],
    ]),
    [sessions.band, 'a click on the KI session row found by the search drew no band'],
    [figures.length > 0 && open.length === 0, `sections without a match stayed open: ${open.join(', ')}`],
    [
      figures.every((figure) => figure === 'keine Treffer' || figure === 'no matches'),
      `a section without a match does not say so: ${figures.join(' | ')}`,
    ],
    [band === sessions.band, `the band of a row the search hides did not stay: ${json(band)}`],
  ];
}

function endRules({ sessions, ended, bandUnderSelection, focusAfterEscape, focusAfterShortcut }: SearchTrip): Rule[] {
  const { folds } = ended;
  return [
    [ended.isEmptyAndFocused, 'Escape did not empty the search field'],
    [same(folds.after, folds.before), `the folds did not come back after the search: ${json(folds)}`],
    [ended.leftovers === 0, 'marks or empty sections stayed after the search'],
    [ended.band === sessions.band, 'Escape in the search field reached the band on the axis as well'],
    [bandUnderSelection === null, `the hidden band stayed under another selection: ${json(bandUnderSelection)}`],
    [!focusAfterEscape, 'Escape in the empty search field kept the focus'],
    [focusAfterShortcut, 'Strg+F did not put the focus into the search field'],
  ];
}
