import { NOTE_WINDOW_SCRIPTS } from '../../../shared/sweep/areas/noteWindow.js';
import {
  all,
  click,
  mouse,
  offerScripts,
  one,
  openTooltip,
  pressKey,
  textOf,
  textsOf,
  typeInto,
  waitUntil,
  withText,
} from '../kit.js';
import { isInHidden, isShown, shownText } from './areaKit.js';

const textField = () => one<HTMLTextAreaElement>('#note-text');
const outcome = () => shownText(one('#note-outcome'));

offerScripts(NOTE_WINDOW_SCRIPTS, {
  form: () => ({
    pills: all('.note-pill:not(.is-none)').length,
    selectedPill: textOf(one('.note-pill.is-selected')),
    running: isShown(one('#note-running')) ? textOf(one('#note-running-text')) : null,
    button: textOf(one('.note-save')),
    chips: textsOf('.note-chip'),
    at: one<HTMLInputElement>('#note-at')?.value ?? '',
  }),

  type: (text) => void typeInto(textField(), text),

  saveWithChip(text, chip) {
    typeInto(textField(), text);
    click(tickedCloseBox());
    return click(withText('.note-chip', chip)) && enter();
  },

  saveClosing: (text) => typeInto(textField(), text) && tickedCloseBox() !== null && enter(),

  enterWithoutText() {
    typeInto(textField(), '');
    enter();
  },

  saveWithoutDuration(text) {
    typeInto(textField(), text);
    // Should the minute have turned, this note would end the running one, which the next check needs.
    click(one('#note-close-running:checked'));
    const runs = outcome();
    if (!click(one('#note-no-end'))) return null;
    const ticked = { beginHidden: isInHidden(one('#note-begin:disabled')), runs, point: outcome() };
    return enter() ? ticked : null;
  },

  async noEndHint() {
    const label = one('.note-no-end');
    if (mouse(label, 'mouseenter')) await waitUntil(openTooltip);
    const hint = textOf(openTooltip());
    mouse(label, 'mouseleave');
    return hint;
  },

  comeToFront: () => void window.dispatchEvent(new Event('focus')),
});

function tickedCloseBox(): HTMLElement | null {
  const box = one('#note-close-running:checked');
  return isInHidden(box) ? null : box;
}

function enter(): boolean {
  textField()?.focus();
  return pressKey(textField(), 'Enter');
}
