import type { UiUpdateStatus } from '../shared/bridge/data.js';
import { t } from '../shared/i18n/texts.js';
import { append, el, px } from './shared/elements.js';
import { lineIcon } from './shared/iconButtons.js';
import { hideTooltip } from './shared/tooltip.js';
import { setHidden, setText } from './shared/update.js';
import { previewHint, updateStatusText } from './shared/updateText.js';

export const RESTART_ICON = 'M4.5 12a7.5 7.5 0 1 0 2.2-5.3L4.5 8.9M4.5 4.4v4.5H9';
const REFRESH_ICON = 'M19.5 12a7.5 7.5 0 1 1-2.2-5.3l2.2 2.2M19.5 4.4v4.5H15';

/** Between the line and its menu. */
const GAP_PX = 6;

export interface UpdateMenuActions {
  /** Looks for an update, or installs the one that waits. */
  act(): void;
  setPreview(preview: boolean): void;
}

/** What is rarely needed about updates. It lies in the top layer, because the rail clips what is wider than itself. */
export class RailUpdateMenu {
  readonly element = el('div', 'rail-update-menu');
  readonly #action = el('button', 'rail-update-item');
  readonly #actionIcon = el('span', 'rail-update-item-icon');
  readonly #actionLabel = el('span');
  readonly #restartIcon = lineIcon(RESTART_ICON, 'rail-update-icon');
  readonly #refreshIcon = lineIcon(REFRESH_ICON, 'rail-update-icon');
  readonly #previewRow = el('label', 'rail-update-item is-check');
  readonly #preview = el('input');
  readonly #hint = el('p', 'rail-update-hint');
  readonly #separator = el('hr', 'rail-update-sep');
  readonly #info = el('p', 'rail-update-info');
  #update: UiUpdateStatus | null = null;
  /** The browser takes the focus from a control that is disabled, as both are during a look. */
  #lastFocused: HTMLElement | null = null;

  constructor(
    private readonly line: HTMLButtonElement,
    actions: UpdateMenuActions,
  ) {
    this.#action.type = 'button';
    this.#action.addEventListener('click', () => actions.act());
    this.#hint.id = 'rail-update-preview-hint';
    this.#preview.type = 'checkbox';
    this.#preview.setAttribute('aria-describedby', this.#hint.id);
    this.#preview.addEventListener('change', () => {
      this.#preview.disabled = true;
      actions.setPreview(this.#preview.checked);
    });
    this.#info.ariaLive = 'polite';

    const menu = this.element;
    menu.id = 'rail-update-menu';
    menu.popover = 'auto';
    menu.role = 'group';
    menu.ariaLabel = 'Updates';
    menu.append(
      append(this.#action, this.#actionIcon, this.#actionLabel),
      append(this.#previewRow, this.#preview, t({ de: 'Vorabversionen erhalten', en: 'Get pre-release versions' })),
      this.#hint,
      this.#separator,
      this.#info,
    );
    line.popoverTargetElement = menu;
    menu.addEventListener('beforetoggle', ({ newState }) => newState === 'open' && this.#prepare());
    menu.addEventListener('toggle', ({ newState }) => newState === 'closed' && focusIfLost(line));
    menu.addEventListener('focusin', ({ target }) => {
      if (target instanceof HTMLElement) this.#lastFocused = target;
    });
  }

  get isOpen(): boolean {
    return this.element.matches(':popover-open');
  }

  draw(update: UiUpdateStatus | null): void {
    this.#update = update;
    if (!this.isOpen) return;
    this.#fill();
    focusIfLost(this.#lastFocused);
  }

  /** The line is the last thing in the window, so the room is always above it. */
  #prepare(): void {
    hideTooltip();
    this.#lastFocused = null;
    this.#fill();
    const { left, top } = this.line.getBoundingClientRect();
    this.element.style.left = px(left);
    this.element.style.bottom = px(innerHeight - top + GAP_PX);
  }

  #fill(): void {
    const update = this.#update;
    const hasUpdates = update !== null && update.phase !== 'unavailable';
    for (const part of [this.#action, this.#previewRow, this.#hint, this.#separator]) setHidden(part, !hasUpdates);
    setText(this.#info, updateStatusText(update));
    if (!hasUpdates) return;

    const isReady = update.phase === 'ready';
    const isBusy = update.phase === 'checking' || update.phase === 'downloading';
    this.#action.classList.toggle('is-go', isReady);
    this.#action.disabled = isBusy;
    this.#actionIcon.replaceChildren(isReady ? this.#restartIcon : this.#refreshIcon);
    setText(this.#actionLabel, t(isReady ? INSTALL : LOOK));
    this.#preview.checked = update.preview;
    this.#preview.disabled = isBusy || isReady || update.feedOverridden;
    setText(this.#hint, previewHint(update));
  }
}

const INSTALL = { de: 'Installieren und neu starten', en: 'Install and restart' };
const LOOK = { de: 'Nach Updates suchen', en: 'Check for updates' };

function focusIfLost(control: HTMLElement | null): void {
  if (document.activeElement === document.body) control?.focus({ preventScroll: true });
}
