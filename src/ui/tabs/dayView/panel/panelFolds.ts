import { t } from '../../../../shared/i18n/texts.js';
import { type PanelBand, type PanelBandOptions, panelBand } from '../../../shared/panelBand.js';
import type { DayViewHost } from '../contract.js';
import { readFoldedSections, writeFoldedSections } from '../storedChoices.js';

export const PANEL_SECTIONS = [
  'notizen',
  'ki',
  'dateien',
  'fenstertitel',
  'anwendungen',
  'schlagwoerter',
  'wlans',
] as const;

type SectionId = (typeof PANEL_SECTIONS)[number];

/** What the band of a section says about its content. */
export interface BandContent {
  readonly figure: string;
  /** What a section without hits says in place of "none". */
  readonly emptyFigure?: string;
  readonly summary: string;
  /** Whether the section shows anything; null while that is not known. */
  readonly hits: boolean | null;
}

export interface SectionOptions
  extends BandContent,
    Pick<PanelBandOptions, 'title' | 'tooltip'>,
    Partial<Pick<PanelBandOptions, 'tag' | 'sectionClass' | 'bodyClass'>> {
  readonly id: SectionId;
  /** The stem of its class names. */
  readonly name: string;
}

/**
 * Which sections are open. The user's folds are remembered across starts, but for the networks, which follow the
 * selection. During a search the hits decide, until the user does.
 */
export class PanelFolds {
  readonly #folded = new Set(readFoldedSections().filter((id) => PANEL_SECTIONS.some((known) => known === id)));
  readonly #searchFolds = new Map<SectionId, boolean>();
  readonly #bands = new Map<SectionId, PanelBand>();

  constructor(private readonly view: Pick<DayViewHost, 'selection' | 'searchTerms' | 'wifiBoxOverride'>) {}

  /** A section of the current panel, with its band filled and an empty body. */
  section({ name, figure, emptyFigure, summary, hits, ...options }: SectionOptions): PanelBand {
    const { id } = options;
    const isSearching = this.view.searchTerms.length > 0;
    const band = panelBand({
      tag: 'section',
      sectionClass: `${name} panel-box`,
      headClass: `${name}-head`,
      figureClass: `${name}-count`,
      bodyClass: `${name}-body`,
      bodyId: `${name}-body`,
      ...options,
      open: isSearching ? (this.#searchFolds.get(id) ?? hits === true) : this.#isOpen(id),
      onToggle: (open) => this.#choose(id, open),
    });
    if (isSearching && hits === false) {
      band.section.classList.add('is-search-empty');
      band.figure.textContent = t({ de: 'keine Treffer', en: 'no matches' });
    } else {
      band.figure.textContent = hits === false ? (emptyFigure ?? t({ de: 'keine', en: 'none' })) : figure;
      band.summary.textContent = summary;
    }
    this.#bands.set(id, band);
    return band;
  }

  /** As if the user had clicked each band of the current panel. */
  setAll(open: boolean): void {
    for (const [id, band] of this.#bands) {
      band.setOpen(open);
      this.#choose(id, open);
    }
  }

  forgetBands(): void {
    this.#bands.clear();
  }

  forgetSearch(): void {
    this.#searchFolds.clear();
  }

  #isOpen(id: SectionId): boolean {
    const { wifiBoxOverride, selection } = this.view;
    return id === 'wlans' ? (wifiBoxOverride ?? selection.length > 0) : !this.#folded.has(id);
  }

  #choose(id: SectionId, open: boolean): void {
    if (this.view.searchTerms.length > 0) this.#searchFolds.set(id, open);
    if (id === 'wlans') {
      this.view.wifiBoxOverride = open;
      return;
    }
    if (open) this.#folded.delete(id);
    else this.#folded.add(id);
    writeFoldedSections(this.#folded);
  }
}
