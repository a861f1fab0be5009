import {
  type ColourButtons,
  type HeadClick,
  type HeadHighlight,
  type HomeCovered,
  LEGEND_HEADS_SCRIPTS,
  type LegendHeads,
  type SourceChips,
  type SymbolHelp,
} from '../../../shared/sweep/dayView/legendHeads.js';
import {
  all,
  blur,
  click,
  distinct,
  hasFocus,
  missing,
  offerScripts,
  one,
  openTooltip,
  pressEscape,
  pressKey,
  textOf,
  tooltipTextOf,
} from '../kit.js';
import {
  allInDay,
  colourOf,
  columnOf,
  HEAD_KEY_SELECTOR,
  HELP_BUTTON_SELECTOR,
  inDay,
  inLeftOrder,
  isDimmed,
  LEGEND_HEAD_SELECTOR,
  legendHeads,
  legendKeyOf,
  otherBandName,
  SOURCE_CHIP_SELECTOR,
} from './dayKit.js';

const NAME_AND_AMOUNT = /^.+ · .+$/;
const SEPARATE_LEGEND =
  '.legend-rail, .legend-toggle, .legend-section, .legend-row, .legend, .legend-group, #legend-toggle, .today-main.is-legend-overlay, .key.is-pickable';

const json = JSON.stringify;
const laneOf = (element: HTMLElement | null) => element?.dataset['legendLane'] ?? '';
const isMarked = (entry: HTMLElement) => entry.classList.contains('is-selected') && entry.ariaPressed === 'true';
const isUnfiltered = () => !inDay('.tl-body .is-filtering, .tl-body .bar.is-dimmed');

offerScripts(LEGEND_HEADS_SCRIPTS, {
  operateHeads() {
    const row = inDay('.today-main');
    if (!row || !one('#tooltip')) return missing('the day view or the shared tooltip is missing');
    blur();
    const heads = inLeftOrder(all(LEGEND_HEAD_SELECTOR));
    if (heads.length === 0) return missing('no head of a column is a legend entry');
    const byLane = [...Map.groupBy(heads, laneOf)];
    const axis = inDay('.tl-scroll');
    const place = { left: axis?.scrollLeft ?? 0, top: axis?.scrollTop ?? 0 };
    const other = otherBandName();
    const found: LegendHeads = {
      sidebars: all('.legend-sidebar').length,
      oldLegend: all(SEPARATE_LEGEND).length,
      headLeadsRow: !row.previousElementSibling && row.firstElementChild?.matches('.day-head') === true,
      order: byLane.map(([lane]) => lane),
      lanes: Object.fromEntries(
        byLane.map(([lane, own]) => [lane, { heads: own.length, keys: distinct(own.map(legendKeyOf)) }]),
      ),
      problems: heads.flatMap(faultsOf),
      ...walkHeads(),
      highlights: byLane.flatMap(([, own]) => own.slice(0, 1).map(focusHead)),
      click: clickHead(heads.find((head) => laneOf(head) === 'fenster')),
      otherBand: {
        present: other !== null,
        button: other !== null && isLegendButton(other),
        label: other?.ariaLabel ?? '',
      },
      chips: operateChips(),
      colour: operateColourButton(),
      help: operateHelp(),
    };
    blur();
    axis?.scrollTo(place);
    return { ok: true, ...found };
  },

  openHelp: () => click(one(HELP_BUTTON_SELECTOR)) && one('#legend-help') !== null,

  pickFirst() {
    const [head] = legendHeads('fenster');
    // The hint of what has the focus would cover the heads.
    blur();
    click(head);
    blur();
    return head?.classList.contains('is-selected') ?? false;
  },
});

function faultsOf(head: HTMLElement): string[] {
  const band = head.parentElement;
  const [key, colour, name, tooltip] = [legendKeyOf(head), colourOf(head), head.ariaLabel, tooltipTextOf(head)];
  const bandKey = band?.dataset['legendKey'] ?? null;
  const label = textOf(one('.fenster-band-label', head) ?? head);
  // The band of one session shows its title, while name and tooltip speak of its workspace.
  const isSession = band?.hasAttribute('data-session-id');
  const bars = all('.bar', head.closest('.tl-col')).filter((bar) => legendKeyOf(bar) === key && colourOf(bar));
  const off = bars.filter((bar) => colourOf(bar) !== colour);
  const rules = [
    [key && key === bandKey, `the head and its band carry the keys ${json([key, bandKey])}`],
    [isLegendButton(head), 'not a legend button'],
    [!head.title, 'a native title'],
    [colour, 'no colour'],
    [name && NAME_AND_AMOUNT.test(name) && (isSession || name.startsWith(`${label} · `)), `aria-label ${json(name)}`],
    [tooltip && (isSession || tooltip.split('\n')[0] === label), `tooltip ${json(tooltip.slice(0, 80))}`],
    [off.length === 0, `${off.length} of ${bars.length} bars are ${colourOf(off[0])}, the head ${colour}`],
  ] as const;
  return rules.flatMap(([holds, fault]) => (holds ? [] : `${laneOf(head)} ${json(label)}: ${fault}`));
}

function isLegendButton(head: HTMLElement): boolean {
  return head.role === 'button' && head.classList.contains('is-legend-head');
}

function walkHeads(): Pick<LegendHeads, 'keyHeads' | 'stops' | 'firstIsStop' | 'keys' | 'homeCovered'> {
  const heads = inLeftOrder(all(HEAD_KEY_SELECTOR));
  const [first, second] = heads;
  const stops = () => heads.filter(({ tabIndex }) => tabIndex === 0);
  const isOnlyStop = (head: HTMLElement | undefined) => stops().length === 1 && stops()[0] === head;
  const leadsTo = (key: string, head: HTMLElement | undefined) =>
    pressKey(document.activeElement, key) && hasFocus(head);
  const atRest = { keyHeads: heads.length, stops: stops().length, firstIsStop: isOnlyStop(first) };
  if (!first || !second) {
    const keys = { right: false, end: false, home: false, left: false, stayed: false, stopFollows: false };
    return { ...atRest, keys, homeCovered: null };
  }
  first.focus();
  const right = leadsTo('ArrowRight', second);
  const end = leadsTo('End', heads.at(-1));
  const scrollAtEnd = sidewaysScroll();
  const home = leadsTo('Home', first);
  const homeCovered = coverOf(first, scrollAtEnd);
  pressKey(document.activeElement, 'ArrowRight');
  const stopFollows = isOnlyStop(second);
  const left = leadsTo('ArrowLeft', first);
  const stayed = Boolean(document.activeElement?.closest('.fenster-bands'));
  blur();
  return { ...atRest, keys: { right, end, home, left, stayed, stopFollows }, homeCovered };
}

function sidewaysScroll(): number {
  return Math.round(inDay('.tl-scroll')?.scrollLeft ?? -1);
}

function coverOf(head: HTMLElement, scrollAtEnd: number): HomeCovered {
  const { left, right, width } = head.getBoundingClientRect();
  const rightOf = (element: Element | null) => Math.round(element?.getBoundingClientRect().right ?? -1);
  const aktivRight = rightOf(columnOf('aktiv'));
  return {
    covered: Math.round(Math.min(aktivRight, right) - left),
    headLeft: Math.round(left),
    headWidth: Math.round(width),
    aktivRight,
    gutterRight: rightOf(inDay('.tl-gutter')),
    scrollAtEnd,
    scrollAtHome: sidewaysScroll(),
  };
}

function focusHead(head: HTMLElement): HeadHighlight {
  const column = head.closest('.tl-col');
  const key = legendKeyOf(head);
  const isOfKey = (bar: HTMLElement) => legendKeyOf(bar) === key;
  head.focus();
  const bars = all('.bar', column);
  const underFocus = {
    lane: laneOf(head),
    key,
    focused: hasFocus(head),
    filtering: column?.matches('.is-filtering, :has(.is-filtering)') ?? false,
    bars: bars.length,
    ofKey: bars.filter(isOfKey).length,
    undimmed: bars.filter((bar) => !isDimmed(bar)).length,
    wrong: bars.filter((bar) => isOfKey(bar) === isDimmed(bar)).length,
    tooltip: openTooltip() !== null,
  };
  head.blur();
  return { ...underFocus, cleared: isUnfiltered() };
}

function clickHead(head: HTMLElement | undefined): HeadClick | null {
  const column = columnOf('fenster');
  if (!head || !column) return null;
  const isOn = () => isMarked(head) && column.classList.contains('is-filtering');
  const isOff = () => !isMarked(head) && isUnfiltered();
  head.click();
  const selected = isOn();
  head.blur();
  const sticky = isOn();
  pressEscape();
  const clearedByEscape = isOff();
  pressKey(head, 'Enter');
  const enter = isOn();
  pressKey(head, ' ');
  const space = isOff();
  head.click();
  head.click();
  return { key: legendKeyOf(head), selected, sticky, clearedByEscape, enter, space, twiceOff: isOff() };
}

function operateChips(): SourceChips {
  const chips = all(SOURCE_CHIP_SELECTOR);
  const remote = chips.find((chip) => one('.swatch.is-remote', chip));
  const atRest = {
    count: chips.length,
    lanes: distinct(chips.map(laneOf)),
    labelled: chips.filter((chip) => NAME_AND_AMOUNT.test(chip.ariaLabel ?? '') && tooltipTextOf(chip)).length,
    remote: remote !== undefined,
  };
  if (!remote) return { ...atRest, filtering: 0, dimmed: 0, kept: 0, cleared: false, selected: false, off: false };
  const isClear = () => !inDay('.is-source-filtering, .is-source-dimmed');
  remote.focus();
  const filtering = allInDay('.is-source-filtering').length;
  const dimmed = allInDay(':is(.bar, .mark).is-source-dimmed').length;
  const kept = allInDay('.is-source-filtering :is(.bar, .mark):not(.is-source-dimmed)').length;
  remote.blur();
  const cleared = isClear();
  remote.click();
  const selected = isMarked(remote) && inDay('.is-source-filtering') !== null;
  remote.click();
  const off = !isMarked(remote) && isClear();
  remote.blur();
  return { ...atRest, filtering, dimmed, kept, cleared, selected, off };
}

function operateColourButton(): ColourButtons {
  const buttons = allInDay('.tl-body .fenster-band.has-colour > .swatch-button[data-context-key]');
  const nameBeside = (button: HTMLElement) => one('.fenster-band-name', button.parentElement);
  const atRest = { buttons: buttons.length, lanes: distinct(buttons.map(nameBeside).map(laneOf)) };
  const [button] = buttons;
  if (!button) return { ...atRest, opened: false, notFiltered: false, closes: false, focusBack: false };
  button.click();
  const opened = one('#colour-popover') !== null && button.ariaExpanded === 'true';
  const name = nameBeside(button);
  const notFiltered = name !== null && !isMarked(name) && isUnfiltered();
  return { ...atRest, opened, notFiltered, ...escapeFrom('#colour-popover', button) };
}

function operateHelp(): SymbolHelp | null {
  const button = one(HELP_BUTTON_SELECTOR);
  if (!button) return null;
  button.click();
  const box = one('#legend-help')?.getBoundingClientRect();
  const whileOpen = {
    popover: box !== undefined,
    popoverRows: all('#legend-help .legend-symbol').length,
    inside: box !== undefined && box.left >= 0 && box.top >= 0 && box.right <= innerWidth && box.bottom <= innerHeight,
    belowButton: box !== undefined && box.top >= button.getBoundingClientRect().bottom,
    expanded: button.ariaExpanded === 'true',
  };
  const escaped = escapeFrom('#legend-help', button);
  button.click();
  const reopened = one('#legend-help') !== null;
  (inDay('.day-totals') ?? document.body).dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  return { inTimeColumn: true, ...whileOpen, ...escaped, reopened, closedByClick: !one('#legend-help') };
}

function escapeFrom(popover: string, button: HTMLElement): { closes: boolean; focusBack: boolean } {
  pressEscape();
  const outcome = { closes: !one(popover) && button.ariaExpanded === 'false', focusBack: hasFocus(button) };
  button.blur();
  return outcome;
}
