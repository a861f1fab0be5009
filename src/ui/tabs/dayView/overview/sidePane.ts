import { t } from '../../../../shared/i18n/texts.js';
import { type AskBoxTexts, BrainAsk } from '../../../shared/brain/brainAsk.js';
import { append, el } from '../../../shared/elements.js';
import { panelBand } from '../../../shared/panelBand.js';
import { readOverviewAskOpen, writeOverviewAskOpen } from '../storedChoices.js';
import type { DayTopics } from './dayTopics.js';
import { BookingProposal } from './proposal.js';

const ASK_TEXTS: AskBoxTexts = {
  idPrefix: 'simple',
  placeholder: t({ de: 'Deine Frage zu diesem Tag', en: 'Your question about this day' }),
  examples: [
    t({ de: 'Woran habe ich am Nachmittag gearbeitet?', en: 'What did I work on in the afternoon?' }),
    t({ de: 'Wie viel Zeit ging in Calls?', en: 'How much time went into calls?' }),
    t({ de: 'Was habe ich vor 7 oder nach 19 Uhr gemacht?', en: 'What did I do before 7 am or after 7 pm?' }),
  ],
  setupIntro: t({
    de: 'Stell Fragen zu deinem Tag in eigenen Worten, etwa „Wie viel Zeit ging in Calls?“. Dafür brauchst du eine eigene KI: einen API-Key (z. B. von Claude oder OpenAI) oder ein lokales Modell (Ollama, LM Studio). Ohne sie funktioniert alles andere wie gewohnt.',
    en: 'Ask about your day in your own words, such as "How much time went into calls?". That needs an AI of your own: an API key (from Claude or OpenAI, for example) or a local model (Ollama, LM Studio). Everything else works without one.',
  }),
  setupSent: t({
    de: 'Gesendet wird nur deine Frage und eine Zusammenfassung des Tages – nur an das Modell, das du einträgst. Der Key bleibt verschlüsselt auf diesem Rechner.',
    en: 'Only your question and a summary of the day are sent, and only to the model you enter. The key stays encrypted on this computer.',
  }),
  sendScope: t({ de: 'dieses Tages', en: 'of this day' }),
};

/** "Frag deine KI" beside the overview: questions about the shown day, and a proposal to book it. */
export class SidePane {
  readonly element = el('aside', 'simple-pane');
  readonly #brain: BrainAsk;
  readonly #proposal: BookingProposal;
  readonly #band = panelBand({
    id: 'brain',
    title: t({ de: 'Frag deine KI', en: 'Ask your AI' }),
    tag: 'section',
    sectionClass: 'simple-brain',
    bodyId: 'simple-brain-body',
    open: readOverviewAskOpen(),
    tooltip: t({
      de: 'Fragen zu diesem Tag in eigenen Worten, beantwortet von deiner KI, die du unter Einstellungen › KI einrichtest.',
      en: 'Questions about this day in your own words, answered by your AI, which you set up in Settings › AI.',
    }),
    onToggle: writeOverviewAskOpen,
  });

  constructor(topics: DayTopics, openSettings: () => void) {
    this.#brain = new BrainAsk(openSettings);
    this.#proposal = new BookingProposal(topics, openSettings);
    this.#band.summary.textContent = t({
      de: 'Fragen zum Tag in eigenen Worten',
      en: 'Questions about the day in your words',
    });
    this.element.ariaLabel = t({ de: 'Seitenleiste des Überblicks', en: 'Side panel of the overview' });
    append(this.element, this.#band.section);
  }

  invalidate(): void {
    this.#brain.invalidate();
  }

  forget(): void {
    this.#brain.forgetAnswers();
    this.#proposal.forget();
  }

  show(dayKey: string): void {
    const { body, figure } = this.#band;
    const card = this.#brain.card(
      { fromDayKey: dayKey, toDayKey: dayKey },
      {
        ...ASK_TEXTS,
        onDestination: (destination) => figure.replaceChildren(destination),
        extra: () => this.#proposal.section(dayKey),
      },
    );
    if (card.parentNode !== body) body.replaceChildren(card);
  }
}
