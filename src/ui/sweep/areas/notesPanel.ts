import { NOTES_PANEL_SCRIPTS, rowSelector } from '../../../shared/sweep/areas/notesPanel.js';
import { all, offerScripts, one, typeInto, waitUntil } from '../kit.js';
import { isInHidden, shownText } from './areaKit.js';

const inRow = (id: string, selector: string) => one(rowSelector(id, selector));
const editForm = (id: string) => one<HTMLFormElement>(`.notesbox form[data-note-id="${id}"]`);
const fieldIn = (form: HTMLElement | null, name: string) => one<HTMLInputElement>(`[data-note-field="${name}"]`, form);

offerScripts(NOTES_PANEL_SCRIPTS, {
  count: (selector) => all(selector).length,

  openNotes: (eveningId, morningId) => ({
    running: Boolean(inRow(eveningId, '.note-row-running')?.closest('.is-running')),
    finishNow: inRow(eveningId, '.note-row-finish [data-note-action="finish-now"]') !== null,
    morningFinish: inRow(morningId, '.note-row-actions [data-note-action="finish"]') !== null,
    finishCount: all('.notesbox .note-row [data-note-action="finish"]').length,
  }),

  runningLayout(id) {
    const [actions, split, text] = ['actions', 'finish', 'text'].map((part) => inRow(id, `.note-row-${part}`));
    if (!actions || !split || !text) return null;
    const words = [...text.childNodes];
    text.replaceChildren('Kurz');
    const [a, b] = [actions.getBoundingClientRect(), split.getBoundingClientRect()];
    const textGap = Math.round(b.left - text.getBoundingClientRect().right);
    text.replaceChildren(...words);
    return { overlap: a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom, textGap };
  },

  async giveEnd(id, end) {
    const form = editForm(id);
    const [noEnd, endField, buttons] = [fieldIn(form, 'noEnd'), fieldIn(form, 'end'), one('.note-row-actions', form)];
    if (!form || !buttons || !noEnd?.checked || !endField?.disabled || !isInHidden(endField)) return false;
    // The buttons of other rows show only under the pointer or the focus.
    one(':focus', form)?.blur();
    await Promise.allSettled(buttons.getAnimations().map(({ finished }) => finished));
    if (getComputedStyle(buttons).opacity !== '1') return false;
    noEnd.click();
    if (isInHidden(endField)) return false;
    typeInto(endField, end);
    form.requestSubmit();
    return true;
  },

  rewrite(id, text, end) {
    const form = editForm(id);
    const isTyped = typeInto(fieldIn(form, 'text'), text) && typeInto(fieldIn(form, 'end'), end);
    if (isTyped) form?.requestSubmit();
    return isTyped;
  },

  async endPicker(id) {
    const picker = () => inRow(id, '.note-pick');
    if (!(await waitUntil(picker))) return null;
    const end = fieldIn(picker(), 'end');
    return {
      end: end?.value ?? '',
      error: shownText(one('.note-edit-error', picker())),
      focused: end !== null && document.activeElement === end,
    };
  },
});
