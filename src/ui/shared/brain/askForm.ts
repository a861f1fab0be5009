import { type BrainDestination, brainDestination } from '../../../shared/brain/destination.js';
import { MAX_QUESTION_CHARS } from '../../../shared/brain/limits.js';
import type { BrainSettings } from '../../../shared/bridge/assistant.js';
import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../elements.js';
import { keyed, keyedButton } from '../focusKeys.js';
import { clearIconButton } from '../iconButtons.js';
import { answerList } from './answerList.js';
import type { AskFailure, AskPeriod, AskSession, KeptAnswer, QuestionOut } from './askSession.js';
import {
  brainCancelButton,
  brainProblemView,
  hideCancel,
  setBrainBusy,
  type WaitingStatus,
  waitingStatus,
} from './requestPieces.js';

/** A screen reader repeats the same words only if the region was empty for a moment. */
const ANNOUNCE_AFTER_MS = 50;

export interface AskFormTexts {
  /** The field's id is this followed by `-ask-input`. */
  readonly idPrefix: string;
  readonly placeholder: string;
  readonly examples: readonly string[];
  /** What the summary covers, such as "dieses Tages". */
  readonly sendScope: string;
}

interface AskFormOptions {
  readonly session: AskSession;
  readonly period: AskPeriod;
  readonly settings: BrainSettings;
  readonly texts: AskFormTexts;
  readonly openSettings: () => void;
}

/** The question of one period with what became of it. */
export class AskForm {
  readonly elements: readonly HTMLElement[];
  readonly #options: AskFormOptions;
  readonly #field = keyed(el('textarea'), 'ask-input');
  readonly #clear = keyed(clearIconButton(t({ de: 'Frage löschen', en: 'Clear the question' })), 'ask-clear');
  readonly #submit = keyed(el('button', 'btn btn-primary', t({ de: 'Fragen', en: 'Ask' })), 'ask-submit');
  readonly #cancel = brainCancelButton('ask-cancel');
  readonly #examples = el('div', 'simple-ask-examples');
  readonly #status = el('div', 'simple-ask-status');
  readonly #answers = el('div', 'simple-ask-answers');
  readonly #announcement = el('p', 'sr-only');
  #waiting: WaitingStatus | null = null;
  #drawn: {
    readonly status: QuestionOut | AskFailure | null;
    readonly newest: KeptAnswer | undefined;
    readonly isWaiting: boolean;
  } | null = null;

  constructor(options: AskFormOptions) {
    this.#options = options;
    const { session, settings, texts, openSettings } = options;
    this.#announcement.role = 'status';
    this.#fillExamples();
    this.elements = [
      this.#questionRow(),
      append(
        el('p', 'hint simple-ask-destination'),
        destinationSentence(brainDestination(settings), texts.sendScope),
        keyedButton('btn-link', t({ de: 'KI ändern', en: 'Change AI' }), 'ask-change', openSettings),
      ),
      this.#examples,
      this.#status,
      this.#answers,
      this.#announcement,
    ];
    this.#setQuestion(session.question);
    this.draw();
  }

  /** Changes only what differs from the last drawing, so that opened folds stay open. */
  draw(): void {
    const { out, failure, answers } = this.#options.session.stateOf(this.#options.period);
    const before = this.#drawn;
    const now = { status: out ?? failure, newest: answers[0], isWaiting: out !== null };
    this.#drawn = now;

    setBrainBusy(this.#submit, now.isWaiting);
    if (now.isWaiting) this.#cancel.hidden = false;
    else hideCancel(this.#cancel, this.#submit);
    this.#examples.hidden = now.newest !== undefined;
    if (before?.status !== now.status) this.#drawStatus(out, failure);
    if (before?.newest !== now.newest || before?.isWaiting !== now.isWaiting) {
      this.#answers.replaceChildren(...answerList(answers, now.isWaiting));
    }
    if (before !== null && now.newest !== undefined && now.newest !== before.newest) this.#announce();
  }

  stop(): void {
    this.#waiting?.stop();
  }

  #questionRow(): HTMLFormElement {
    const { idPrefix, placeholder } = this.#options.texts;
    const field = Object.assign(this.#field, {
      id: `${idPrefix}-ask-input`,
      rows: 2,
      maxLength: MAX_QUESTION_CHARS,
      placeholder,
    });
    const label = el('label', 'sr-only', t({ de: 'Frage', en: 'Question' }));
    label.htmlFor = field.id;
    field.addEventListener('input', () => this.#setQuestion(field.value));
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      this.#ask();
    });
    this.#clear.addEventListener('click', () => this.#offer(''));
    const form = append(
      el('form', 'simple-ask-row'),
      label,
      append(el('div', 'simple-ask-field'), field, this.#clear),
      append(el('div', 'actions'), this.#submit, this.#cancel),
    );
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      this.#ask();
    });
    return form;
  }

  #fillExamples(): void {
    this.#examples.role = 'group';
    this.#examples.ariaLabel = t({ de: 'Beispielfragen', en: 'Example questions' });
    this.#examples.append(
      el('span', 'hint', t({ de: 'Beispiele:', en: 'Examples:' })),
      ...this.#options.texts.examples.map((example, index) =>
        keyedButton('btn-link', example, `ask-example-${index}`, () => this.#offer(example)),
      ),
    );
  }

  #setQuestion(question: string): void {
    if (this.#field.value !== question) this.#field.value = question;
    this.#options.session.question = question;
    this.#clear.hidden = question === '';
  }

  #offer(question: string): void {
    this.#setQuestion(question);
    this.#field.focus();
  }

  #ask(): void {
    const { session, period, settings } = this.#options;
    if (session.stateOf(period).out !== null) return;
    const question = this.#field.value.trim();
    if (question === '') this.#field.focus();
    else void session.ask(question, period, settings.model);
  }

  #drawStatus(out: QuestionOut | null, failure: AskFailure | null): void {
    this.stop();
    this.#status.replaceChildren();
    if (out) {
      this.#waiting = waitingStatus(t({ de: 'Deine KI denkt nach…', en: 'Your AI is thinking…' }), out.sinceMs);
      this.#status.append(el('p', 'simple-question', out.question), this.#waiting.element);
    } else if (failure) {
      const retry = () => {
        this.#setQuestion(failure.question);
        // The button that was clicked goes away with its banner.
        this.#submit.focus();
        this.#ask();
      };
      const retryLabel = t({ de: 'Erneut fragen', en: 'Ask again' });
      this.#status.append(brainProblemView(failure, { retryLabel, retry, openSettings: this.#options.openSettings }));
    }
  }

  #announce(): void {
    this.#announcement.textContent = '';
    // A timer: a hidden window draws no frames.
    setTimeout(() => {
      this.#announcement.textContent = t({ de: 'Antwort da.', en: 'Answer is here.' });
    }, ANNOUNCE_AFTER_MS);
  }
}

function destinationSentence({ long, local }: BrainDestination, sendScope: string): string {
  return local
    ? t({
        de: `Fragen gehen an ${long}; nichts verlässt diesen Rechner. `,
        en: `Questions go to ${long}; nothing leaves this computer. `,
      })
    : t({
        de: `Fragen gehen mit einer Zusammenfassung ${sendScope} an ${long}. `,
        en: `Questions go with a summary ${sendScope} to ${long}. `,
      });
}
