import type { UiDay } from '../../../../shared/bridge/day.js';
import { t } from '../../../../shared/i18n/texts.js';
import type { LegendModel } from '../../../shared/dayModel.js';
import { append, el } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { DayViewHost } from '../contract.js';
import type { LegendPart } from '../parts.js';
import { FILTER_LANES, type FilterLane } from '../trackTable.js';
import { type LegendFilter, type RenderCounters, sameFilter } from '../viewState.js';
import { ColourPicker } from './colourPicker.js';
import { entryName, entrySwatch, entryTooltip, type LegendEntry } from './entry.js';
import { drawFilter } from './filter.js';
import { buildLegendSections } from './legendSections.js';
import { SymbolHelp } from './symbolHelp.js';
import { LEGEND_SYMBOLS } from './symbolKey.js';

const ENTRY_COUNTERS: Readonly<Record<FilterLane, string>> = {
  fenster: 'legendWindowEntries',
  claude: 'legendSessionEntries',
  codex: 'legendCodexEntries',
  copilot: 'legendCopilotEntries',
  dateien: 'legendFolderEntries',
  wlan: 'legendWifiEntries',
  rechner: 'legendSourceEntries',
};

/** The legend has no place of its own: the names of the columns are its entries, and the chips of the machines. */
export class Legend implements LegendPart {
  readonly #help: SymbolHelp;
  readonly #colours: ColourPicker;
  #entries = new Map<FilterLane, ReadonlyMap<string, LegendEntry>>();
  /** An unfolded workspace has a band per session, and only the first gets the colour button. */
  readonly #coloured = new Set<LegendEntry>();

  constructor(private readonly view: DayViewHost) {
    this.#help = new SymbolHelp(view);
    this.#colours = new ColourPicker(view);
  }

  prepare(day: UiDay, legend: LegendModel, counters: RenderCounters): void {
    this.#entries = new Map(
      buildLegendSections(day, legend).map((section) => [
        section.key,
        new Map(section.entries.map((row) => [row.key, { day, legend, section, row }])),
      ]),
    );
    this.#coloured.clear();
    counters['legendGroups'] = this.#entries.size;
    for (const lane of FILTER_LANES) counters[ENTRY_COUNTERS[lane]] = this.#entries.get(lane)?.size ?? 0;
    counters['legendSymbols'] = LEGEND_SYMBOLS.flatMap(({ symbols }) => symbols).length;
  }

  buildSourceChips(): HTMLElement | null {
    const machines = [...(this.#entries.get('rechner')?.values() ?? [])];
    if (machines.length < 2) return null;
    const label = t({ de: 'Rechner', en: 'Computers' });
    const group = append(el('div', 'day-sources'), el('span', 'day-sources-label', label));
    group.role = 'group';
    group.ariaLabel = label;
    for (const entry of machines) {
      const chip = append(
        el('button', 'source-chip'),
        entrySwatch(entry),
        el('span', 'source-chip-label', entry.row.label),
      );
      chip.type = 'button';
      this.#makePickable(keyed(chip, `machine:${entry.row.key}`), entry, () => []);
      group.append(chip);
    }
    return group;
  }

  addFilterTarget(lane: FilterLane, element: HTMLElement): void {
    const { filterTargets } = this.view.drawn;
    filterTargets.set(lane, (filterTargets.get(lane) ?? new Set<Element>()).add(element));
  }

  wireHeadEntry(
    lane: FilterLane,
    key: string,
    name: HTMLElement,
    band: HTMLElement,
    notes: () => readonly string[],
  ): boolean {
    const entry = this.#entries.get(lane)?.get(key);
    if (!entry) return false;
    const focusKey = `${lane}:${key}:${band.dataset['sessionId'] ?? ''}`;
    name.classList.add('is-legend-head');
    name.role = 'button';
    name.tabIndex = -1;
    this.#makePickable(keyed(name, `head:${focusKey}`), entry, notes);
    name.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' && event.key !== ' ') return;
      event.preventDefault();
      this.toggleFilter(lane, key);
    });
    // A double-click folds the track, and takes back what its first click did.
    name.addEventListener('dblclick', () => this.toggleFilter(lane, key));

    const colourButton = this.#coloured.has(entry) ? null : this.#colours.buildButton(entry);
    if (colourButton) {
      this.#coloured.add(entry);
      band.classList.add('has-colour');
      band.prepend(keyed(colourButton, `colour:${focusKey}`));
    }
    return true;
  }

  wireHeadKeys(): void {
    const heads = [...this.view.panel.querySelectorAll<HTMLElement>('.tl-body .fenster-band-name[role="button"]')]
      .map((head) => ({ head, left: head.getBoundingClientRect().left }))
      .sort((a, b) => a.left - b.left)
      .map(({ head }) => head);
    const makeStop = (stop: HTMLElement | undefined) => {
      for (const head of heads) head.tabIndex = head === stop ? 0 : -1;
    };
    makeStop(heads[0]);
    for (const [index, head] of heads.entries()) {
      const targets = new Map([
        ['ArrowLeft', heads[index - 1]],
        ['ArrowRight', heads[index + 1]],
        ['Home', heads[0]],
        ['End', heads.at(-1)],
      ]);
      head.addEventListener('focus', () => makeStop(head));
      head.addEventListener('keydown', (event) => {
        const target = targets.get(event.key);
        if (!target) return;
        event.preventDefault();
        makeStop(target);
        target.focus();
      });
    }
  }

  toggleFilter(lane: FilterLane, key: string): void {
    const { view } = this;
    view.stickyFilter = sameFilter(view.stickyFilter, { lane, key }) ? null : { lane, key };
    this.applyFilter();
    view.selectionPart.followFilter();
  }

  applyFilter(): void {
    drawFilter(this.view);
  }

  buildHelpButton(): HTMLElement {
    return this.#help.buildButton();
  }

  placePopovers(counters: RenderCounters): void {
    this.#help.placeAgain(counters);
    this.#colours.placeAgain();
  }

  closeHelp(refocus: boolean): void {
    this.#help.close(refocus);
  }

  closeColourPicker(refocus: boolean): void {
    this.#colours.close(refocus);
  }

  #makePickable(element: HTMLElement, entry: LegendEntry, notes: () => readonly string[]): void {
    const { drawn } = this.view;
    const filter = { lane: entry.section.key, key: entry.row.key };
    const hover = (hovered: LegendFilter | null) => () => {
      drawn.hoverFilter = hovered;
      this.applyFilter();
    };
    element.dataset['legendKey'] = filter.key;
    element.dataset['legendLane'] = filter.lane;
    element.ariaLabel = entryName(entry);
    attachTooltip(element, () => entryTooltip(entry, notes()));
    for (const type of ['mouseenter', 'focus']) element.addEventListener(type, hover(filter));
    for (const type of ['mouseleave', 'blur']) element.addEventListener(type, hover(null));
    element.addEventListener('click', (event) => {
      if (event.detail <= 1) this.toggleFilter(filter.lane, filter.key);
    });
    drawn.legendEntries.push({ ...filter, element });
  }
}
