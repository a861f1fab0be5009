import { dayCount } from '../../../shared/analytics/aggregate/dayKeys.js';
import type { DayRange } from '../../../shared/analytics/rangeAnalytics.js';
import { remembered } from '../../../shared/attribution/remembered.js';
import { FULL_DETAIL_DAYS, MAX_ASK_DAYS } from '../../../shared/brain/limits.js';
import { t } from '../../../shared/i18n/texts.js';
import { type AskBoxTexts, BrainAsk } from '../../shared/brain/brainAsk.js';
import { append, el } from '../../shared/elements.js';
import { panelBand } from '../../shared/panelBand.js';
import { readStored, writeStored } from '../../shared/storage.js';

const FOLDED_KEY = 'insights.brainFolded.v1';

/** "Frag deine KI" about the selected range. What is typed there outlives every drawing of the dashboards. */
export class AskSection {
  readonly #band = panelBand({
    id: 'brain',
    title: t({ de: 'Frag deine KI', en: 'Ask your AI' }),
    tag: 'section',
    sectionClass: 'ins-brain',
    bodyId: 'ins-brain-body',
    open: readStored(FOLDED_KEY) !== 'true',
    tooltip: t({
      de: 'Fragen zum gewählten Zeitraum in eigenen Worten, beantwortet von deiner KI, die du unter Einstellungen › KI einrichtest.',
      en: 'Questions about the selected period in your own words, answered by your AI, which you set up in Settings › AI.',
    }),
    onToggle: (open) => writeStored(FOLDED_KEY, String(!open)),
  });
  readonly #box: BrainAsk;
  readonly #limitNote = remembered(limitNote);
  #isLimited = false;

  constructor(openSettings: () => void) {
    this.#box = new BrainAsk(openSettings);
  }

  get element(): HTMLElement {
    return this.#band.section;
  }

  /** The assistant's settings may have changed in another area. */
  invalidate(): void {
    this.#box.invalidate();
  }

  forgetAnswers(): void {
    this.#box.forgetAnswers();
  }

  draw({ fromDayKey, toDayKey }: DayRange): void {
    const { section, summary, body } = this.#band;
    const days = dayCount(fromDayKey, toDayKey);
    this.#isLimited = days > MAX_ASK_DAYS;
    section.classList.toggle('is-limited', this.#isLimited);
    summary.textContent = this.#isLimited
      ? t({ de: `nur bis ${MAX_ASK_DAYS} Tage`, en: `up to ${MAX_ASK_DAYS} days only` })
      : t({ de: 'Fragen zum Zeitraum in eigenen Worten', en: 'Questions about the period in your words' });
    this.#drawDestination();
    const content = this.#isLimited
      ? this.#limitNote(days)
      : this.#box.card({ fromDayKey, toDayKey }, { ...boxTexts(), onDestination: () => this.#drawDestination() });
    if (content.parentNode !== body) body.replaceChildren(content);
  }

  #drawDestination(): void {
    this.#band.figure.textContent = this.#isLimited ? '' : this.#box.destination;
  }
}

function boxTexts(): AskBoxTexts {
  return {
    idPrefix: 'ins',
    placeholder: t({ de: 'Deine Frage zu diesem Zeitraum', en: 'Your question about this period' }),
    examples: [
      t({ de: 'Woran habe ich am meisten gearbeitet?', en: 'What did I work on most?' }),
      t({ de: 'Wie viel Zeit ging in Calls?', en: 'How much time went into calls?' }),
      t({ de: 'An welchen Tagen habe ich am längsten gearbeitet?', en: 'On which days did I work longest?' }),
    ],
    sendScope: t({ de: 'der Tage dieses Zeitraums', en: 'of the days of this period' }),
    setupIntro: t({
      de: 'Stell Fragen zum gewählten Zeitraum in eigenen Worten, etwa „Wie viel Zeit ging in Calls?“. Dafür brauchst du eine eigene KI: einen API-Key, etwa von Claude oder OpenAI, oder ein lokales Modell (Ollama, LM Studio). Alles andere geht auch ohne.',
      en: 'Ask about the selected period in your own words, such as “How much time went into calls?”. For that you need an AI of your own: an API key, from Claude or OpenAI for example, or a local model (Ollama, LM Studio). Everything else works without one.',
    }),
    setupSent: t({
      de: 'Gesendet werden nur deine Frage und eine Zusammenfassung der Tage des Zeitraums, und nur an das Modell, das du einträgst. Der Key bleibt verschlüsselt auf diesem Rechner.',
      en: 'Only your question and a summary of the days of the period are sent, and only to the model that you enter. The key stays encrypted on this computer.',
    }),
  };
}

function limitNote(days: number): HTMLElement {
  const limit = t({
    de: `Deine KI beantwortet Fragen über höchstens ${MAX_ASK_DAYS} Tage, der gewählte Zeitraum hat ${days}. Wähle einen kürzeren, etwa „Letzter Monat“ oder „Letzte 30 Tage“.`,
    en: `Your AI answers questions about at most ${MAX_ASK_DAYS} days; the selected period has ${days}. Pick a shorter one, such as “Last month” or “Last 30 days”.`,
  });
  const why = t({
    de: `Mit jeder Frage gehen die Fakten aller Tage des Zeitraums an das Modell, und der Platz einer Frage ist begrenzt. Ab ${FULL_DETAIL_DAYS + 1} Tagen bekommt jeder Tag nur eine kurze Zusammenfassung ohne Zeitleiste; bei noch mehr Tagen stünde die Antwort auf zu wenig oder ließe Tage aus.`,
    en: `Every question sends the facts of all days of the period to the model, and a question has limited room. From ${FULL_DETAIL_DAYS + 1} days on every day gets only a brief summary without a timeline; with even more days the answer would rest on too little or leave days out.`,
  });
  return append(el('div', 'ins-brain-limit'), el('p', '', limit), el('p', 'hint', why));
}
