import type { BoardTask } from '../../../shared/taskboard/board.js';
import { append, el, px, setChildren } from '../../shared/elements.js';
import { errorText } from '../../shared/errorText.js';
import { focusByKey, focusedKey } from '../../shared/focusKeys.js';
import { buildPaneSplitter } from '../../shared/paneSplitter.js';
import { readStoredNumber, writeStored } from '../../shared/storage.js';
import type { BoardDraw } from './boardDraw.js';
import { DETAIL_TITLE_ID, detailContent, type FetchedDetail, resultPart, type ShownResult } from './detailContent.js';

const WIDTH_KEY = 'novlet.agents.paneWidth';
const PANE_WIDTH_MIN = 320;
const LIST_WIDTH_MIN = 480;

const NOT_FETCHED: FetchedDetail = { detail: null, error: null };

/** The selected session at the right of the list. */
export class DetailPane {
  readonly frame = el('div', 'agents-pane-frame');
  readonly #pane = el('aside', 'agents-pane');
  readonly #body = el('div', 'agents-detail-body');
  readonly #splitter: HTMLElement;
  #selectedId: string | null = null;
  #fetched = NOT_FETCHED;
  /** All that the pane shows and that its controls act on. */
  #drawn = '';
  #result: (ShownResult & { readonly view: HTMLElement }) | null = null;
  /** Null for the automatic width. */
  #width: number | null;

  /** `root` lays out the list and the frame; `close` hears the user close the pane. */
  constructor(
    private readonly root: HTMLElement,
    private readonly close: () => void,
  ) {
    const stored = readStoredNumber(WIDTH_KEY) ?? 0;
    this.#width = stored >= PANE_WIDTH_MIN ? stored : null;
    this.#splitter = buildPaneSplitter({
      minWidth: PANE_WIDTH_MIN,
      widthOf: () => this.frame.getBoundingClientRect().width,
      preview: (width) => this.#applyWidth(width),
      commit: (width) => {
        this.#width = this.#applyWidth(width);
        writeStored(WIDTH_KEY, this.#width === null ? null : String(this.#width));
      },
    });
    this.#pane.setAttribute('aria-labelledby', DETAIL_TITLE_ID);
    // A click into its text leaves the focus here, where the arrow keys scroll it.
    this.#pane.tabIndex = -1;
    append(this.frame, this.#splitter, this.#pane).hidden = true;
  }

  get selectedId(): string | null {
    return this.#selectedId;
  }

  select(id: string | null): void {
    this.#selectedId = id;
    this.#fetched = NOT_FETCHED;
    this.#pane.scrollTop = 0;
  }

  /** Fetches the long parts of the selected session; true when there is something new to draw. */
  async fetch(): Promise<boolean> {
    const id = this.#selectedId;
    if (id === null) return false;
    const answer = await tracker
      .getAgentBoardTask(id)
      .catch((error) => ({ ok: false, message: errorText(error) }) as const);
    if (id !== this.#selectedId) return false;
    const held = this.#fetched;
    this.#fetched = answer.ok ? { detail: answer.value, error: null } : { detail: held.detail, error: answer.message };
    return JSON.stringify(this.#fetched) !== JSON.stringify(held);
  }

  show(task: BoardTask, draw: BoardDraw): void {
    if (this.frame.hidden) {
      this.root.classList.add('has-detail');
      this.frame.hidden = false;
      this.#applyWidth(this.#width);
    }
    const { head, parts } = detailContent(task, this.#fetched, draw, this.close, (result) => this.#resultView(result));
    // The list is drawn whenever any agent works, and a hint closes with its element.
    const drawn = JSON.stringify([task, this.#fetched, parts.map(({ textContent }) => textContent)]);
    if (drawn === this.#drawn) return;
    this.#drawn = drawn;
    const pane = this.#pane;
    const { scrollTop } = pane;
    const focusKey = focusedKey(pane);
    setChildren(this.#body, parts);
    setChildren(pane, [head, this.#body]);
    pane.scrollTop = scrollTop;
    if (focusKey !== null && !focusByKey(pane, focusKey)) this.focus();
  }

  /** The selection stays. */
  hide(): void {
    this.root.classList.remove('has-detail');
    this.frame.hidden = true;
    this.#pane.replaceChildren();
    this.#drawn = '';
  }

  focus(): void {
    focusByKey(this.#pane, 'detail-close');
  }

  /** The same element for the same text: its code may be scrolled sideways. */
  #resultView(result: ShownResult): HTMLElement {
    if (this.#result?.text !== result.text || this.#result.isCut !== result.isCut) {
      this.#result = { ...result, view: resultPart(result) };
    }
    return this.#result.view;
  }

  /** Answers the width that is shown. */
  #applyWidth(width: number | null): number | null {
    const most = Math.max(PANE_WIDTH_MIN, (this.root.clientWidth || Infinity) - LIST_WIDTH_MIN);
    const shown = width === null ? null : Math.round(Math.min(Math.max(width, PANE_WIDTH_MIN), most));
    this.root.style.setProperty('--agents-pane-width', shown === null ? '' : px(shown));
    this.#splitter.ariaValueNow = shown === null ? null : String(shown);
    return shown;
  }
}
