import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { focusByKey, focusedKey, keyedButton } from '../../../shared/focusKeys.js';
import { selectionKey } from '../../../shared/highlightRanges.js';
import { attachHint } from '../../../shared/tooltip.js';
import type { DayViewHost } from '../contract.js';
import type { NotesBoxPart, RightPanelPart } from '../parts.js';
import type { RenderCounters } from '../viewState.js';
import { AiSection } from './ai/aiSection.js';
import { FilesBox } from './files/filesBox.js';
import { NotesBox } from './notes/notesBox.js';
import { PanelFolds } from './panelFolds.js';
import { SearchField } from './searchField.js';
import type { PanelSection } from './section.js';
import { selectionHead } from './selectionHead.js';
import { TagCloud } from './tagCloud.js';
import { WifiBox } from './wifi/wifiBox.js';
import { AppsBox } from './windows/appsBox.js';
import { TitlesBox } from './windows/titlesBox.js';

/** Explains the day, or exactly the selected time, in sections under one search field. */
export class RightPanel implements RightPanelPart {
  readonly notesBox: NotesBoxPart;
  readonly #sections: readonly PanelSection[];
  readonly #folds: PanelFolds;
  readonly #search: SearchField;
  readonly #tools: HTMLElement;
  /** Where the panel stands, for as long as it answers the same question. */
  #scroll = { key: '', top: 0 };

  constructor(private readonly view: DayViewHost) {
    const notesBox = new NotesBox(view);
    this.notesBox = notesBox;
    this.#sections = [
      selectionHead,
      notesBox,
      new AiSection(view),
      new FilesBox(),
      new TitlesBox(),
      new AppsBox(),
      new TagCloud(),
      new WifiBox(),
    ];
    this.#folds = new PanelFolds(view);
    this.#search = new SearchField({
      termsChanged: (terms) => {
        view.searchTerms = terms;
        this.#folds.forgetSearch();
      },
      draw: () => this.renderRightPanel({}),
    });
    this.#tools = append(
      el('div', 'draft-tools'),
      this.#search.element,
      this.#foldButton(
        true,
        { de: 'Alle auf', en: 'Expand all' },
        { de: 'Alle Abschnitte aufklappen', en: 'Expand all sections' },
      ),
      this.#foldButton(
        false,
        { de: 'Alle zu', en: 'Collapse all' },
        { de: 'Alle Abschnitte zuklappen', en: 'Collapse all sections' },
      ),
    );
  }

  get isComposing(): boolean {
    return this.#search.isComposing;
  }

  renderRightPanel(counters: RenderCounters): void {
    const { view } = this;
    const { day } = view;
    const { rightPanel: panel, panelSplitter, model } = view.drawn;
    if (!panel || !model || !day) return;
    const focusKey = focusedKey(panel);
    this.#dropRows(panel);
    // The tools stay where they are while the user types: moving the field would end a composition.
    if (!panel.contains(this.#tools)) append(panel, panelSplitter, this.#tools);

    const isSearching = view.searchTerms.length > 0;
    const hasSelection = view.selection.length > 0;
    const draw = { view, day, model, counters, folds: this.#folds, isSearching, hasSelection };
    const flow = el('div', isSearching ? 'draft-flow is-searching' : 'draft-flow');
    panel.append(append(flow, ...this.#sections.map((section) => section.build(draw))));
    this.#keepScroll(flow, `${day.dayKey}|${selectionKey(view.selection)}|${view.searchTerms.join(' ')}`);
    view.selectionPart.refreshHighlight();
    view.selectionPart.renderHighlightOverlay();
    if (!panel.contains(document.activeElement)) focusByKey(panel, focusKey);
  }

  settleSearch(): void {
    this.#search.settle();
  }

  focusSearch(): boolean {
    return this.#search.focus();
  }

  #foldButton(open: boolean, label: BilingualText, hint: BilingualText): HTMLElement {
    const button = keyedButton('draft-tools-step btn btn-quiet', t(label), `fold-all:${open}`, () =>
      this.#folds.setAll(open),
    );
    attachHint(button, t(hint));
    return button;
  }

  /** Takes the sections away, with everything that they entered in the view. */
  #dropRows(panel: HTMLElement): void {
    const { drawn, highlightSources, legendPart } = this.view;
    const others = drawn.legendEntries.filter(({ element }) => !panel.contains(element));
    drawn.legendEntries.splice(0, drawn.legendEntries.length, ...others);
    highlightSources.clear();
    this.#folds.forgetBands();
    panel.querySelector('.draft-flow')?.remove();
    // A row that is taken away never tells that the pointer left it.
    if (drawn.hoverFilter) {
      drawn.hoverFilter = null;
      legendPart.applyFilter();
    }
  }

  #keepScroll(flow: HTMLElement, key: string): void {
    if (key !== this.#scroll.key) this.#scroll = { key, top: 0 };
    const scroll = this.#scroll;
    if (scroll.top > 0) flow.scrollTop = scroll.top;
    const remember = () => {
      if (flow.isConnected) scroll.top = flow.scrollTop;
    };
    flow.addEventListener('scroll', remember, { passive: true });
  }
}
