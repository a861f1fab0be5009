import { t } from '../../../shared/i18n/texts.js';
import { append, el, px } from '../../shared/elements.js';
import { buildPaneSplitter } from '../../shared/paneSplitter.js';
import { buildPaneTab } from '../../shared/paneTab.js';
import { readStored, readStoredNumber, writeStored } from '../../shared/storage.js';

const COLLAPSED_KEY = 'insights.paneCollapsed.v1';
const WIDTH_KEY = 'insights.paneWidth.v1';

/** Less than in the day view: the question box wraps. */
const PANE_WIDTH_MIN = 280;
const DASHBOARD_WIDTH_MIN = 420;

/** The panel at the right of the area, which can be folded away and dragged wider. */
export class SidePanel {
  readonly element = el('div', 'ins-pane-frame');
  readonly #pane = el('aside', 'ins-pane');
  readonly #splitter = buildPaneSplitter({
    minWidth: PANE_WIDTH_MIN,
    widthOf: () => this.#pane.getBoundingClientRect().width,
    preview: (width) => this.#showWidth(width),
    commit: (width) => {
      this.#width = this.#showWidth(width);
      writeStored(WIDTH_KEY, this.#width === null ? null : String(this.#width));
    },
  });
  /** As dragged, also while a narrow window shows less; null for the automatic width. */
  #width = readWidth();

  /** @param root the whole area, whose styles place the panel */
  constructor(
    private readonly root: HTMLElement,
    content: HTMLElement,
  ) {
    this.#pane.ariaLabel = t({ de: 'Seitenleiste der Auswertungen', en: 'Side panel of the insights' });
    const isCollapsed = readStored(COLLAPSED_KEY) === 'true';
    const tab = buildPaneTab('ins-pane-tab', isCollapsed, (collapses) => {
      root.classList.toggle('is-pane-collapsed', collapses);
      writeStored(COLLAPSED_KEY, String(collapses));
    });
    root.classList.toggle('is-pane-collapsed', isCollapsed);
    this.element.append(this.#splitter, tab, append(this.#pane, content));
  }

  /** The window may have another size since. */
  fitWidth(): void {
    this.#showWidth(this.#width);
  }

  /** Answers the width that fits. */
  #showWidth(width: number | null): number | null {
    const room = this.root.clientWidth || Number.POSITIVE_INFINITY;
    const shown =
      width === null ? null : Math.round(Math.max(PANE_WIDTH_MIN, Math.min(width, room - DASHBOARD_WIDTH_MIN)));
    this.root.style.setProperty('--pane-width', shown === null ? null : px(shown));
    this.#splitter.ariaValueNow = shown === null ? null : String(shown);
    return shown;
  }
}

function readWidth(): number | null {
  const width = readStoredNumber(WIDTH_KEY);
  return width !== null && width >= PANE_WIDTH_MIN ? width : null;
}
