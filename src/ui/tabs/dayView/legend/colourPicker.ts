import { UNCLEAR_KEY } from '../../../../shared/attribution/workContext.js';
import { createSerialQueue } from '../../../../shared/base/serialQueue.js';
import { shorten } from '../../../../shared/base/text.js';
import type { ColourSettings } from '../../../../shared/config/schema.js';
import { contextDisplayLabel, t, tf } from '../../../../shared/i18n/texts.js';
import { isAgentTrack } from '../../../shared/agentTracks.js';
import { append, el } from '../../../shared/elements.js';
import { errorText } from '../../../shared/errorText.js';
import { attachHint, hideTooltip } from '../../../shared/tooltip.js';
import type { DayViewHost } from '../contract.js';
import type { ColourContext } from '../viewState.js';
import { ColourPopover } from './colourPopover.js';
import { coloursInUse } from './coloursInUse.js';
import { entrySwatch, type LegendEntry } from './entry.js';
import { ANCHOR_GAP_PX, announcePopover, placeAt, roomBelow, topAbove } from './popover.js';

/** The settings refuse a longer one. */
const MAX_LABEL_LENGTH = 200;

/** Lets the user pin a colour to a work context, from the band of one of its agent workspaces. */
export class ColourPicker {
  #popover: ColourPopover | null = null;
  /** Each save sends all pins, so the second must have read what the first wrote. */
  readonly #inTurn = createSerialQueue();

  constructor(private readonly view: DayViewHost) {}

  /** Null for an entry whose colour follows from the data. */
  buildButton(entry: LegendEntry): HTMLElement | null {
    const { legend, section, row } = entry;
    const contextKey = isAgentTrack(section.key) ? legend.contextBySessionWorkspace.get(row.key) : undefined;
    if (!contextKey || contextKey === UNCLEAR_KEY) return null;
    const label = legend.resolver.labelOf(contextKey) || row.label;
    const name = tf(
      { de: (context) => `Farbe festlegen für ${context} …`, en: (context) => `Set the colour for ${context} …` },
      contextDisplayLabel(contextKey, label),
    );
    const button = append(el('button', 'swatch-button'), entrySwatch(entry));
    button.type = 'button';
    button.dataset['contextKey'] = contextKey;
    button.ariaLabel = name;
    announcePopover(button, null);
    attachHint(button, name);
    button.addEventListener('click', (event) => {
      event.stopPropagation();
      if (this.#isOpenFor(contextKey)) this.close(true);
      else this.#open({ contextKey, label })?.focus();
    });
    // Two quick clicks open and close the popover; they do not fold the workspace.
    button.addEventListener('dblclick', (event) => event.stopPropagation());
    return button;
  }

  /** Opens the popover of the last draw again, or drops it where the new one lacks its context. */
  placeAgain(): void {
    if (this.view.colourPicker) this.#open(this.view.colourPicker);
  }

  close(refocus: boolean): void {
    const { view } = this;
    const anchor = view.colourPicker && this.#anchorOf(view.colourPicker.contextKey);
    view.colourPicker = null;
    view.drawn.colourPopover = null;
    this.#popover?.element.remove();
    this.#popover = null;
    if (anchor) announcePopover(anchor, null);
    if (refocus) anchor?.focus({ preventScroll: true });
  }

  #open(context: ColourContext): ColourPopover | null {
    const { view } = this;
    const { contextKey, label } = context;
    const { day, drawn } = view;
    const anchor = this.#anchorOf(contextKey);
    this.close(false);
    if (!anchor || !day || !drawn.model) return null;
    hideTooltip();
    const popover = new ColourPopover({
      name: contextDisplayLabel(contextKey, label),
      pinned: pinsOf(day.colours).get(contextKey)?.colour ?? null,
      inUse: coloursInUse(contextKey, drawn.model.legend, day.colours),
      choose: (choice) => void this.#pin(context, choice),
    });
    const { element } = popover;
    this.#popover = popover;
    view.colourPicker = context;
    drawn.colourPopover = element;
    view.panel.append(element);
    announcePopover(anchor, element);
    const box = anchor.getBoundingClientRect();
    const below = box.bottom + ANCHOR_GAP_PX;
    placeAt(element, box.left, element.offsetHeight <= roomBelow(below) ? below : topAbove(box, element));
    return popover;
  }

  async #pin(context: ColourContext, choice: string | null): Promise<void> {
    const { view } = this;
    const answer = await this.#inTurn(() => savePin(context, choice));
    // Meanwhile the user may have gone on, to another context or elsewhere.
    const isStillOpen = this.#isOpenFor(context.contextKey);
    if (!answer.ok) {
      if (isStillOpen) this.#popover?.say(`${t({ de: 'Nicht gespeichert:', en: 'Not saved:' })} ${answer.message}`);
      return;
    }
    view.changeDay({ colours: answer.value });
    if (isStillOpen) this.close(false);
    else await view.quiet();
    if (view.visible) view.render();
    if (isStillOpen) this.#anchorOf(context.contextKey)?.focus({ preventScroll: true });
  }

  #isOpenFor(contextKey: string): boolean {
    return this.view.colourPicker?.contextKey === contextKey;
  }

  /** Several buttons of one context act as one, at the place of the first. */
  #anchorOf(contextKey: string): HTMLElement | undefined {
    const buttons = this.view.panel.querySelectorAll<HTMLElement>('.swatch-button');
    return [...buttons].find(({ dataset }) => dataset['contextKey'] === contextKey);
  }
}

/** Reads the pins afresh: those that came with the day may be older than a change in the settings. */
async function savePin(
  { contextKey, label }: ColourContext,
  colour: string | null,
): ReturnType<typeof tracker.saveColours> {
  try {
    const pins = pinsOf((await tracker.getConfig()).colours);
    if (colour === null) pins.delete(contextKey);
    else pins.set(contextKey, { colour, label: shorten(label, MAX_LABEL_LENGTH) });
    return await tracker.saveColours({ byContext: Object.fromEntries(pins) });
  } catch (error) {
    return { ok: false, message: errorText(error) };
  }
}

function pinsOf({ byContext }: ColourSettings) {
  return new Map(Object.entries(byContext));
}
