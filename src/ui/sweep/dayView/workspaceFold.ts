import { WHOLE_BRACKET, type WorkspaceFold } from '../../../shared/sweep/dayView/sessionTitles.js';
import { all, click, distinct, mouse, one, tenth, textOf, widthOf } from '../kit.js';
import { leftOf, liesWithin, nativeTitlesInHeads, sessionBars, sessionOf } from './agentKit.js';
import { colourOf, columnOf, headOf, inDay, legendKeyOf } from './dayKit.js';

const toggles = () => all('.tl-subhead .is-toggle', headOf('claude'));
const toggle = () => toggles()[0] ?? null;
const trackWidth = () => Math.round(widthOf(columnOf('claude')));
const heightOf = (element: Element | null) => tenth(element?.getBoundingClientRect().height ?? -1);

/** Leaves it unfolded. Without a toggle, every gesture finds nothing and the track stays as it is. */
export function foldFirstWorkspace(): WorkspaceFold {
  const key = legendKeyOf(toggle());
  const own = (elements: readonly HTMLElement[]) => elements.filter((element) => legendKeyOf(element) === key);
  const bands = () => own(all('.fenster-band', columnOf('claude')));
  const bandName = () => one('.fenster-band-name', bands()[0] ?? null);
  const state = () => ({
    width: trackWidth(),
    columns: distinct(own(sessionBars('claude')).map(leftOf)).length,
    expanded: toggle()?.ariaExpanded ?? '',
    bands: bands().length,
    badge: textOf(one('.fenster-band-badge', bandName())),
    groups: own(all('.tl-subgroup', headOf('claude'))).length,
    isCell: toggle()?.matches('.tl-sublane') === true && legendKeyOf(toggle()) === key,
    bracket: readBracket(),
    head: heightOf(inDay('.tl-head')),
    row: heightOf(one('.tl-subhead:not(.is-ai)', headOf('claude'))),
    titles: nativeTitlesInHeads(),
  });
  const after = (gesture: () => unknown) => {
    gesture();
    return state();
  };
  const clickHead = () => click(toggle());
  const doubleClickHead = () => [1, 2].map((detail) => mouse(toggle(), 'click', { detail }));
  const doubleClickBand = () => mouse(bandName(), 'dblclick', { detail: 2 });

  const [open, group, bandColour] = [state(), readGroup(), colourOf(bandName())];
  const [folded, restored] = [after(clickHead), after(clickHead)];
  const byDoubleClick = after(doubleClickHead);
  if (byDoubleClick.expanded === 'false') clickHead();
  const bandFoldable = bands()[0]?.matches('.is-foldable') ?? false;
  const [byBand, bandRestored] = [after(doubleClickBand), after(doubleClickBand)];
  return {
    cells: toggles().length,
    key,
    before: open.width,
    folded: folded.width,
    restored: restored.width,
    leftsBefore: open.columns,
    leftsFolded: folded.columns,
    expandedBefore: open.expanded,
    expandedFolded: folded.expanded,
    cellDouble: byDoubleClick.width,
    bandFoldable,
    bandFolded: byBand.width,
    bandRestored: bandRestored.width,
    badgeFolded: byBand.badge,
    bandsBefore: open.bands,
    bandsFolded: folded.bands,
    badgeByCell: folded.badge,
    ...group,
    bracket: open.bracket.shape,
    bracketColour: open.bracket.colour === bandColour,
    foldedIsCell: folded.isCell,
    foldedBracket: WHOLE_BRACKET.test(folded.bracket.shape) && folded.bracket.colour === bandColour,
    foldedGroups: folded.groups,
    headBefore: open.head,
    headFolded: folded.head,
    rowBefore: open.row,
    rowFolded: folded.row,
    titlesFolded: folded.titles,
  };
}

function readGroup() {
  const cells = all('.tl-sublane.is-fenster-col', toggle());
  const standsOverItsBars = (cell: HTMLElement) => {
    const bars = sessionBars('claude').filter((bar) => sessionOf(bar) === cell.dataset['sessionId']);
    return bars.length > 0 && bars.every((bar) => liesWithin(bar, cell, 'across'));
  };
  return {
    group: toggle()?.matches('.tl-subgroup') ?? false,
    groupCells: cells.length,
    groupSessions: distinct(cells.map(({ dataset }) => dataset['sessionId'])).length,
    groupCellWidths: distinct(cells.map((cell) => Math.round(widthOf(cell)))).join(' '),
    cellsOffBars: cells.filter((cell) => !standsOverItsBars(cell)).length,
  };
}

/** The colour is null for one that cannot be seen. */
function readBracket(): { shape: string; colour: string | null } {
  const head = toggle();
  if (!head) return { shape: '', colour: null };
  const drawn = getComputedStyle(head, '::before');
  const { content, position, borderTopStyle, borderTopWidth, borderBottomStyle, height } = drawn;
  return {
    shape: [content, position, borderTopStyle, borderTopWidth, borderBottomStyle, height].join(' '),
    colour: drawn.borderTopColor === 'rgba(0, 0, 0, 0)' ? null : colourOf(head) || null,
  };
}
