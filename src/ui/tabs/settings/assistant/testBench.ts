import { MAX_ASK_DAYS, MAX_QUESTION_CHARS } from '../../../../shared/brain/limits.js';
import type { BrainResult } from '../../../../shared/bridge/assistant.js';
import { shiftDayKey, todayKey } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { brainCancelButton, setBrainBusy } from '../../../shared/brain/requestPieces.js';
import { dateInput } from '../../../shared/dateInput.js';
import { append, el, field, textInput } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { subSection } from '../card.js';
import { answerResult, proposalResult } from './benchResults.js';
import { type CardState, handFocusTo, MessageSlot } from './cardState.js';

const ANSWERS_KEPT = 10;

const CONNECT_FIRST: BilingualText = {
  de: 'Zuerst oben verbinden und ein Modell wählen.',
  en: 'Connect above and pick a model first.',
};

const REQUEST_TEXTS = {
  ask: {
    start: { de: 'Fragen', en: 'Ask' },
    busy: { de: 'denkt nach…', en: 'thinking…' },
    begun: { de: 'Das Modell denkt nach…', en: 'The model is thinking…' },
    done: { de: 'Antwort ist da.', en: 'The answer is here.' },
  },
  propose: {
    start: { de: 'Buchungen vorschlagen', en: 'Propose bookings' },
    busy: { de: 'schlägt vor… (kann eine Minute dauern)', en: 'proposing… (may take a minute)' },
    begun: { de: 'Das Modell schlägt vor…', en: 'The model is proposing…' },
    done: { de: 'Vorschlag ist da.', en: 'The proposal is here.' },
  },
};

/** A question over several days, for trying models out. */
export class QuestionBench {
  readonly element: HTMLElement;
  readonly #question = keyed(el('textarea'), 'question');
  readonly #from = dayField('from');
  readonly #to = dayField('to');
  readonly #request: BenchRequest;
  readonly #hint = el('p', 'hint');
  readonly #answers = el('div', 'brain-block');

  constructor(private readonly state: CardState) {
    this.#request = new BenchRequest(state, 'ask', () => void this.#ask());
    Object.assign(this.#question, {
      rows: 3,
      maxLength: MAX_QUESTION_CHARS,
      placeholder: t({
        de: 'z. B. „Wie viel Zeit ging diese Woche in Meetings?“',
        en: 'e.g. “How much time went into meetings this week?”',
      }),
    });
    this.#question.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      this.#request.start.click();
    });
    const keys = t({ de: 'Strg + Enter schickt sie ab.', en: 'Ctrl + Enter sends it.' });
    this.element = subSection(
      t({ de: 'Fragen über mehrere Tage', en: 'Questions over several days' }),
      this.#request.message.element,
      field(t({ de: 'Frage', en: 'Question' }), this.#question, keys),
      append(
        el('div', 'actions brain-period'),
        field(t({ de: 'Von', en: 'From' }), this.#from.element),
        field(t({ de: 'bis', en: 'to' }), this.#to.element),
        this.#request.start,
        this.#request.cancel,
      ),
      this.#hint,
      this.#answers,
    );
  }

  draw(): void {
    for (const part of [this.#from, this.#to, this.#request]) part.draw();
    const limit = { de: `Höchstens ${MAX_ASK_DAYS} Tage.`, en: `At most ${MAX_ASK_DAYS} days.` };
    this.#hint.textContent = t(this.state.settings.model === '' ? CONNECT_FIRST : limit);
  }

  forget(): void {
    this.#request.dropAnswer();
    this.#answers.replaceChildren();
  }

  async #ask(): Promise<void> {
    const question = this.#question.value.trim();
    if (question === '') {
      const text = t({ de: 'Bitte eine Frage eingeben.', en: 'Please enter a question.' });
      this.#request.message.show({ kind: 'warn', text });
      this.#question.focus();
      return;
    }
    const [first = '', last = ''] = [this.#from.dayKey(), this.#to.dayKey()].sort();
    const answer = await this.#request.send(() => tracker.askBrain(question, first, last));
    if (answer) {
      this.#answers.prepend(answerResult(answer));
      this.#answers.children[ANSWERS_KEPT]?.remove();
      // The next question may have been typed while the model was thinking.
      if (this.#question.value.trim() === question) this.#question.value = '';
    }
    handFocusTo(this.#question);
  }
}

/** A proposal for one day, whose candidates come from a bookings export. */
export class ProposalBench {
  readonly element: HTMLElement;
  readonly #day = dayField('day');
  readonly #request: BenchRequest;
  readonly #hint = el('p', 'hint', t(CONNECT_FIRST));
  readonly #result = el('div', 'brain-block');

  constructor(private readonly state: CardState) {
    this.#request = new BenchRequest(state, 'propose', () => void this.#propose());
    const exportFile = keyed(textInput(state.settings.exportFile, 'optional'), 'export');
    exportFile.addEventListener('change', () => void this.#saveExport(exportFile.value.trim()));
    const exportHint = t({
      de: 'Pfad zu einem Export wie .local/my-timesheets.json. Seine Projekte und Tätigkeiten werden die Kandidaten, seine Texte die Stilbeispiele; beides geht mit dem Vorschlag an das Modell.',
      en: 'Path to an export such as .local/my-timesheets.json. Its projects and tasks become the candidates, its texts the style examples; both go to the model with the proposal.',
    });
    this.element = subSection(
      t({ de: 'Vorschlag mit Kandidaten', en: 'Proposal with candidates' }),
      this.#request.message.element,
      field(t({ de: 'Tag', en: 'Day' }), this.#day.element),
      field(t({ de: 'Buchungsexport', en: 'Bookings export' }), append(el('div', 'input-row'), exportFile), exportHint),
      append(el('div', 'actions'), this.#request.start, this.#request.cancel),
      this.#hint,
      this.#result,
    );
  }

  draw(): void {
    this.#day.draw();
    this.#request.draw();
    this.#hint.hidden = this.state.settings.model !== '';
  }

  forget(): void {
    this.#request.dropAnswer();
    this.#result.replaceChildren();
  }

  async #saveExport(exportFile: string): Promise<void> {
    const saved = t({ de: 'Buchungsexport gespeichert.', en: 'Bookings export saved.' });
    this.#request.message.show(await this.state.save(() => ({ exportFile }), saved));
    this.state.draw();
  }

  async #propose(): Promise<void> {
    const proposal = await this.#request.send(() => tracker.proposeWithBrain(this.#day.dayKey()));
    if (proposal) this.#result.replaceChildren(...proposalResult(proposal));
    handFocusTo(this.#request.start);
  }
}

/** The two buttons of a request, and the place of its failure. */
class BenchRequest {
  readonly message = new MessageSlot();
  readonly start: HTMLButtonElement;
  readonly cancel = brainCancelButton();
  #isCancelled = false;
  #isDropped = false;

  constructor(
    private readonly state: CardState,
    private readonly kind: keyof typeof REQUEST_TEXTS,
    press: () => void,
  ) {
    this.start = state.button('btn btn-primary', '', kind, press);
    this.cancel.addEventListener('click', () => {
      this.#isCancelled = true;
    });
  }

  draw(): void {
    const { isBusy, request, settings } = this.state;
    this.start.textContent = t(REQUEST_TEXTS[this.kind][request === this.kind ? 'busy' : 'start']);
    setBrainBusy(this.start, isBusy || settings.model === '');
    this.cancel.hidden = request !== this.kind;
  }

  /** Of the request that is out: it was made from what is deleted now. */
  dropAnswer(): void {
    this.#isDropped = true;
  }

  /** Null when it failed or is not wanted any more. */
  async send<Value>(call: () => Promise<BrainResult<Value>>): Promise<Value | null> {
    const { state, kind } = this;
    let value: Value | null = null;
    this.#isCancelled = false;
    this.#isDropped = false;
    this.message.show(null);
    const failure = await state.run(kind, t(REQUEST_TEXTS[kind].begun), async () => {
      const answer = await call();
      if (this.#isDropped) return null;
      if (!answer.ok && !this.#isCancelled) return { kind: 'error', text: answer.message };
      state.announce(answer.ok ? t(REQUEST_TEXTS[kind].done) : answer.message);
      if (answer.ok) value = answer.value;
      return null;
    });
    if (failure) this.message.show(failure);
    state.draw();
    return value;
  }
}

/** Yesterday at first. A text that is no day leaves the last one in force, which the next drawing shows again. */
function dayField(focusKey: string) {
  let dayKey = shiftDayKey(todayKey(), -1);
  const date = dateInput(dayKey, (chosen) => {
    dayKey = chosen ?? dayKey;
  });
  keyed(date.input, focusKey).id = `brain-${focusKey}`;
  return {
    element: date.element,
    dayKey: () => dayKey,
    draw() {
      date.native.max = todayKey();
      if (document.activeElement !== date.input) date.show(dayKey);
    },
  };
}
