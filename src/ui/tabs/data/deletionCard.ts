import type { DeleteRequest, DeleteScope, UiDataInfo } from '../../../shared/bridge/data.js';
import { dayKeysToRange, todayKey } from '../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { askToConfirm } from '../../shared/confirmDialog.js';
import { dateInput } from '../../shared/dateInput.js';
import { append, checkbox, el } from '../../shared/elements.js';
import { focusByKey, keyed, keyedButton } from '../../shared/focusKeys.js';
import { failureMessage, type Message } from '../../shared/message.js';
import { deletionOutcome, deletionQuestion } from './deletionTexts.js';

const ONLY_HERE = {
  de: 'Gelöscht wird nur hier, lokal: Es gibt keine Kopie auf einem Server. Die täglichen Sicherungen, die gelöschte Daten enthalten, werden mit gelöscht, damit nichts zurückkommt.',
  en: 'Deleting happens only here, locally: there is no copy on a server. The daily backups that contain deleted data are deleted as well, so that nothing comes back.',
};
const ABOUT_NOTES = {
  de: 'Deine Notizen sind keine aufgezeichneten Signale: ohne dieses Häkchen bleiben sie beim Löschen erhalten, auch bei „Alles löschen“. Mit ihm gehen die Notizen, die im gewählten Bereich beginnen.',
  en: 'Your notes are no recorded signals: without this tick they are kept when you delete, “Delete everything” included. With it, the notes that begin in the chosen range go as well.',
};
const ABOUT_EVERYTHING = {
  de: 'Beim Löschen von „alles“ werden zusätzlich die Lesemarken der Claude-Transkripte, der Codex- und der Copilot-Sessions und der Git-Reflogs auf „jetzt“ gesetzt. Sonst würde der nächste Durchlauf genau das wieder einlesen, was du gerade gelöscht hast. „Rechner an“ erscheint innerhalb einer halben Minute wieder – der Rechner läuft ja.',
  en: 'Deleting “everything” also sets the read marks of the Claude transcripts, the Codex and the Copilot sessions and the git reflogs to “now”. Otherwise the next pass would read in exactly what you just deleted. “Computer on” reappears within half a minute – the computer is running, after all.',
};
const NO_DAYS = { de: 'Bitte zwei gültige Tage angeben.', en: 'Enter two valid days.' };
const NOTHING_STORED = { de: 'In diesem Bereich ist nichts gespeichert.', en: 'Nothing is stored in this range.' };

export interface DeletionListener {
  /** Sets or clears the banner of the area. */
  tell(message: Message | null): void;
  /** Also after a failure: the rows may be gone although a copy of them is not. */
  deleted(): void;
  /** However it ended; `info` when something was deleted. */
  ended(outcome: Message | null, info?: UiDataInfo): Promise<void>;
}

interface Ending {
  readonly outcome: Message | null;
  readonly info?: UiDataInfo;
}

/** Deletes a day, a period or everything: it counts first and asks once. What is typed into it lives as long as the page. */
export class DeletionCard {
  readonly element = el('section', 'card');
  readonly #from = dateInput(todayKey());
  readonly #to = dateInput(todayKey());
  /** Never remembered: a note is the user's own words and goes only when asked for. */
  readonly #notes = checkbox(t({ de: 'Notizen mitlöschen', en: 'Delete notes as well' }), false, t(ABOUT_NOTES));
  readonly #spinner = el('span', 'ins-spinner');

  constructor(private readonly listener: DeletionListener) {
    const button = (scope: DeleteScope, text: BilingualText) =>
      keyedButton('btn btn-danger', t(text), `delete-${scope}`, () => this.#start(scope));
    keyed(this.#from.input, 'delete-from');
    keyed(this.#to.input, 'delete-to');
    keyed(this.#notes.input, 'delete-notes').id = 'data-delete-notes';
    this.#spinner.hidden = true;
    append(
      this.element,
      append(el('div', 'card-head'), el('h2', '', t({ de: 'Daten löschen', en: 'Delete data' })), this.#spinner),
      el('p', 'hint', t(ONLY_HERE)),
      append(
        el('div', 'actions delete-row'),
        button('today', { de: 'Heutigen Tag löschen…', en: 'Delete today…' }),
        append(
          el('div', 'actions'),
          append(el('label'), t({ de: 'von', en: 'from' }), this.#from.element),
          append(el('label'), t({ de: 'bis', en: 'to' }), this.#to.element),
          button('range', { de: 'Zeitraum löschen…', en: 'Delete period…' }),
        ),
        button('all', { de: 'Alles löschen…', en: 'Delete everything…' }),
      ),
      this.#notes.row,
      el('p', 'hint', t(ABOUT_EVERYTHING)),
    );
  }

  async #start(scope: DeleteScope): Promise<void> {
    const request = this.#request(scope);
    if (request === null) return this.listener.tell({ kind: 'error', text: t(NO_DAYS) });
    this.#setBusy(true);
    this.listener.tell(null);
    const { outcome, info } = await this.#run(scope, request).catch(
      (error): Ending => ({ outcome: failureMessage(error) }),
    );
    this.#setBusy(false);
    if (document.activeElement === document.body) focusByKey(this.element, `delete-${scope}`);
    await this.listener.ended(outcome, info);
  }

  /** Today goes by its bounds: the question may stand past midnight, and must delete the day that it counted. */
  #request(scope: DeleteScope): DeleteRequest | null {
    const notes = this.#notes.input.checked;
    if (scope === 'all') return { scope, notes };
    const today = todayKey();
    const range =
      scope === 'today'
        ? dayKeysToRange(today, today)
        : dayKeysToRange(this.#from.dayKey() ?? '', this.#to.dayKey() ?? '');
    return range && { scope: 'range', notes, ...range };
  }

  async #run(scope: DeleteScope, request: DeleteRequest): Promise<Ending> {
    const count = await tracker.countData(request);
    if (!count.ok) return { outcome: { kind: 'error', text: count.message } };
    if (count.value.rows === 0 && count.value.notes === 0)
      return { outcome: { kind: 'warn', text: t(NOTHING_STORED) } };
    const question = deletionQuestion(scope, count.value, request.notes === true, request);
    if (!(await askToConfirm(question, t({ de: 'Löschen', en: 'Delete' })))) return { outcome: null };
    // It waits for the scans that are running.
    this.#spinner.hidden = false;
    const deleted = await tracker.deleteData(request).finally(() => this.listener.deleted());
    if (!deleted.ok) return { outcome: { kind: 'error', text: deleted.message } };
    return { outcome: deletionOutcome(scope, deleted.value), info: deleted.value.info };
  }

  #setBusy(isBusy: boolean): void {
    for (const button of this.element.querySelectorAll<HTMLButtonElement>('.btn-danger')) button.disabled = isBusy;
    this.#notes.input.disabled = isBusy;
    this.#spinner.hidden = true;
  }
}
