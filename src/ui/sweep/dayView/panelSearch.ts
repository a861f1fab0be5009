import {
  CARET_POSITION,
  type EndedSearch,
  type FoundSessions,
  type NoMatch,
  PANEL_SEARCH_SCRIPTS,
  type SearchRedraws,
  type SectionFolds,
  type TypedTitle,
} from '../../../shared/sweep/dayView/panelSearch.js';
import {
  blur,
  click,
  hasFocus,
  hook,
  missing,
  offerScripts,
  one,
  pressKey,
  textOf,
  tooltipTextOf,
  typeInto,
  waitUntil,
} from '../kit.js';
import { allInDay, inDay } from './dayKit.js';
import { bandId, escapeEverything, isFolded } from './panelKit.js';

const NO_MATCH = 'zzqx-kein-treffer';
const MARK = 'mark.search-hit';

const currentField = () => inDay<HTMLInputElement>('.draft .draft-search-input');
const sections = () => allInDay('.draft .pane-section');
const nameOf = ({ dataset }: HTMLElement) => dataset['section'] ?? '';
const folds = (): SectionFolds => Object.fromEntries(sections().map((each) => [nameOf(each), isFolded(each)]));
const tracesOfSearch = () => allInDay(`.draft :is(${MARK}, .is-search-empty)`).length;
const band = () => bandId() || null;
const titlesBox = () => inDay('.draft .titlesbox');
const titleRows = () => allInDay('.draft .titlesbox .window-title-row');
const labelOf = (row: HTMLElement) => textOf(one('.window-row-label', row));
const clickTitlesBand = () => click(one('.pane-band', titlesBox()));

offerScripts(PANEL_SEARCH_SCRIPTS, {
  async search(sessionQuery) {
    if (!hook() || !one('#panel-heute')) return missing('the day view or its test hook is missing');
    escapeEverything();
    const [field, target, before] = [currentField(), titleRows().at(-1), folds()];
    if (!field) return missing('the right panel has no search field');
    if (!target) return missing('the Fenstertitel box has no row to search for');
    return {
      ok: true,
      steps: allInDay('.draft-tools .draft-tools-step').length,
      typed: await typeTitle(field, target),
      redrawn: redrawUnder(field),
      sessions: findSessions(field, sessionQuery),
      noMatch: findNothing(field),
      ended: endSearch(field, before),
      bandUnderSelection: await selectDuringSearch(field),
      ...leaveAndReturn(field),
    };
  },
});

async function typeTitle(field: HTMLInputElement, target: HTMLElement): Promise<TypedTitle> {
  const title = labelOf(target);
  field.focus();
  typeInto(field, title);
  const appliedAtOnce = tracesOfSearch() > 0;
  await waitUntil(tracesOfSearch);
  const found = titleRows().find((row) => labelOf(row) === title) ?? null;
  return {
    title,
    hiddenBefore: Boolean(target.hidden),
    appliedAtOnce,
    isShown: found !== null && !found.hidden,
    isLimited: one('.window-title-row[hidden], .panel-limit', titlesBox()) !== null,
    isMarked: one(MARK, found) !== null,
    boxIsOpen: titlesBox() !== null && !isFolded(titlesBox()),
    keptFocus: hasFocus(field),
  };
}

function redrawUnder(field: HTMLInputElement): SearchRedraws {
  const isFoldedAfterClick = () => {
    clickTitlesBand();
    hook()?.redraw();
    return isFolded(titlesBox());
  };
  field.setSelectionRange(CARET_POSITION, CARET_POSITION);
  hook()?.redraw();
  return {
    isSameField: currentField() === field,
    field: { value: field.value, focused: hasFocus(field), caret: field.selectionStart },
    staysFolded: isFoldedAfterClick(),
    staysOpen: !isFoldedAfterClick(),
  };
}

function findSessions(field: HTMLInputElement, query: string): FoundSessions {
  enter(field, query);
  const rows = allInDay('.draft .ai-row.is-session:not([hidden])');
  const tooltips = rows.map(tooltipTextOf);
  click(rows.find((row) => row.matches('[data-highlight-id]')));
  return { tooltips, band: band() };
}

function findNothing(field: HTMLInputElement): NoMatch {
  enter(field, NO_MATCH);
  return {
    open: allInDay('.draft .pane-section:not(.is-closed.is-search-empty)').map(nameOf),
    figures: sections().map((section) => textOf(one('.pane-band-figure', section))),
    band: band(),
  };
}

function endSearch(field: HTMLInputElement, before: SectionFolds): EndedSearch {
  pressKey(field, 'Escape');
  const isEmptyAndFocused = field.value === '' && hasFocus(field);
  // The clicks on its band during the search are remembered like any other, and the last one opened it.
  if (before['fenstertitel'] && !isFolded(titlesBox())) clickTitlesBand();
  return { isEmptyAndFocused, folds: { before, after: folds() }, leftovers: tracesOfSearch(), band: band() };
}

/** The band of a KI row stays until the usage of the selection has arrived. */
async function selectDuringSearch(field: HTMLInputElement): Promise<string | null> {
  enter(field, NO_MATCH);
  hook()?.selectMinutes(10 * 60, 11 * 60);
  await waitUntil(() => band() === null);
  const left = band();
  hook()?.clearSelection();
  enter(field, '');
  return left;
}

function leaveAndReturn(field: HTMLInputElement) {
  pressKey(field, 'Escape');
  const focusAfterEscape = hasFocus(field);
  blur();
  pressKey(document, 'f', { ctrlKey: true });
  const focusAfterShortcut = hasFocus(field);
  blur();
  return { focusAfterEscape, focusAfterShortcut };
}

function enter(field: HTMLInputElement, query: string): void {
  typeInto(field, query);
  pressKey(field, 'Enter');
}
