import { append, el } from '../../shared/elements.js';
import { focusByKey } from '../../shared/focusKeys.js';
import { techNotes } from '../../shared/techNotes/techNotes.js';
import { hideTooltip } from '../../shared/tooltip.js';
import type { BrainCard } from './assistant/brainCard.js';
import type { BarState } from './barStatus.js';
import { CARDS } from './cards/cards.js';
import { findFirstIssue, focusIssue, type ShownIssue } from './fieldIssues.js';
import type { Counts, SettingsFrame } from './frame.js';
import { giveFocusBack, takeFocus } from './heldFocus.js';
import { closeMachineListOnLeave } from './machinePicker.js';
import { Marks } from './marks.js';
import { buildNavigation, navKey } from './navigation.js';
import type { RemoteHostsCard } from './remote/remoteHostsCard.js';
import { type BarActions, SAVE_KEY, SaveBar } from './saveBar.js';
import { GLOBAL_SECTIONS, isAmong, LOCAL, LOCAL_SECTIONS, type Place, REMOTE_SECTIONS } from './sections.js';
import {
  linkedSelection,
  machineSelection,
  normalizeSelection,
  placeSelection,
  type Selection,
  viewKey,
} from './selection.js';

/** Stands for the first refused field where a focus key is asked for. */
const FIRST_ISSUE = 'first-issue';

export interface ViewParts extends BarActions {
  readonly frame: SettingsFrame;
  readonly remote: RemoteHostsCard;
  readonly brain: BrainCard;
}

/** The page of the settings: navigation, one card and the save bar. It keeps what is picked, scrolled and focused. */
export class SettingsView {
  readonly #layout = el('div', 'settings-layout');
  readonly #bar: SaveBar;
  #selection = machineSelection(LOCAL);
  #drawnKey = '';
  #marks = new Marks();
  #shownIssue: ShownIssue | null = null;
  #focusNext: string | null = null;

  constructor(
    private readonly panel: HTMLElement,
    private readonly parts: ViewParts,
  ) {
    this.#bar = new SaveBar(parts);
    closeMachineListOnLeave(panel);
    parts.brain.onChange = () => {
      panel.querySelector('[data-section="g:brain"] .nav-summary')?.replaceChildren(parts.brain.navSummary());
    };
    // A free colour has another value on a dark page.
    matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () => {
      if (!panel.hidden && panel.querySelector('.colour-settings')) parts.frame.render();
    });
  }

  /** These take effect with the next drawing. */
  pickLinked(section: string): void {
    this.#selection = linkedSelection(this.#selection, section);
    this.#focusNext = navKey(this.#selection.section);
  }

  pickMachine(machine: string): void {
    this.#selection = machineSelection(machine);
  }

  pickIssue(place: Place | null): void {
    if (place) this.#selection = placeSelection(this.#selection, place);
    this.#focusNext = FIRST_ISSUE;
  }

  /** For a button of the bar that lost the focus by being disabled. Whoever went on to a field keeps it. */
  refocusBar(): void {
    if (document.activeElement === document.body) focusByKey(this.panel, SAVE_KEY);
  }

  /** False when no refused field is on the page. */
  focusShownIssue(): boolean {
    return focusIssue(this.#shownIssue);
  }

  /** Has the field in which the user is typing write its text into the working copy, and leaves them in it. */
  commitTyping(): void {
    if (document.activeElement?.matches('input[data-focus], textarea[data-focus]')) {
      giveFocusBack(this.panel, takeFocus(this.panel));
    }
  }

  draw(isSaving: boolean, focusKey?: string): Counts {
    const { panel } = this;
    const { frame, remote, brain } = this.parts;
    const held = takeFocus(panel);
    const [navTop = 0, detailTop = 0] = [...this.#layout.children].map((column) => column.scrollTop);
    hideTooltip();
    remote.beginRender();
    this.#marks = new Marks();
    this.#selection = normalizeSelection(this.#selection, frame.config);
    const isSameCard = viewKey(this.#selection) === this.#drawnKey;
    this.#drawnKey = viewKey(this.#selection);

    const counts = { sections: LOCAL_SECTIONS.length + GLOBAL_SECTIONS.length + frame.config.remote.hosts.length };
    const nav = buildNavigation(frame, {
      selection: this.#selection,
      marks: this.#marks,
      remote,
      brainSummary: brain.navSummary(),
      pick: (selection, focusKey) => this.#pick(selection, focusKey),
    });
    const card = this.#buildCard(counts);
    const detail = append(el('div', 'settings-detail'), append(card, techNotes(card.dataset['settings'] ?? '')));
    this.#layout.replaceChildren(nav, detail);
    if (!this.#layout.isConnected) panel.replaceChildren(this.#layout, this.#bar.element);
    this.#bar.drawButtons(isSaving);
    // The assistant's card tells failures of its own, which no save refused.
    this.#shownIssue = frame.issues.length > 0 && this.#selection.section !== 'g:brain' ? findFirstIssue(detail) : null;
    frame.updateDirty();

    nav.scrollTop = navTop;
    detail.scrollTop = isSameCard ? detailTop : 0;
    const wanted = focusKey ?? this.#focusNext;
    this.#focusNext = null;
    if (wanted === null) giveFocusBack(panel, isSameCard ? held : { ...held, typing: null });
    else if (wanted !== FIRST_ISSUE) focusByKey(panel, wanted);
    else if (!this.focusShownIssue()) focusByKey(panel, SAVE_KEY);
    return counts;
  }

  /** What follows every edit at once. */
  update(state: Omit<BarState, 'shownIssue'>): void {
    this.#marks.update(state.copy);
    this.#bar.update({ ...state, shownIssue: this.#shownIssue });
  }

  #pick(selection: Selection, focusKey: string): void {
    this.#selection = selection;
    this.parts.frame.render(focusKey);
  }

  #buildCard(counts: Counts): HTMLElement {
    const { frame, remote, brain } = this.parts;
    const { machine, section, isAdding } = this.#selection;
    if (isAdding) return remote.buildAdd();
    if (section === 'g:brain') return brain.build();
    const host = frame.config.remote.hosts.find(({ id }) => id === machine);
    if (host && isAmong(REMOTE_SECTIONS, section)) return remote.buildSection(host, section);
    return CARDS[section === 'connection' || section === 'sessions' ? 'presence' : section](frame, counts);
  }
}
