import { NOT_SET_UP, providerName } from '../../../../shared/brain/destination.js';
import type { BrainSettingsView } from '../../../../shared/bridge/assistant.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { failureMessage } from '../../../shared/message.js';
import { buildNote } from '../../../shared/techNotes/note.js';
import { card } from '../card.js';
import { CardState, messageBanner } from './cardState.js';
import { BrainSetup, isSetUp } from './setup.js';
import { ProposalBench, QuestionBench } from './testBench.js';

/**
 * Where the assistant is set up. It has a store of its own and saves every change at once; it asks a provider only when
 * the user does. Its elements are built once and changed in place, so nothing that is typed or pressed is ever lost.
 */
export class BrainCard {
  /** Hears that the card saved something. */
  onChange: (() => void) | null = null;
  readonly #card = card('brain', t({ de: 'Deine KI', en: 'Your AI' })).card;
  readonly #body = append(el('div', 'brain-block'), el('p', 'banner', t({ de: 'wird geladen…', en: 'loading…' })));
  #state: CardState | null = null;
  #benches: readonly (QuestionBench | ProposalBench)[] = [];

  constructor() {
    this.#card.classList.add('brain-card');
    this.#card.querySelector('.card-head')?.append(el('span', 'pill', t({ de: 'Vorschau', en: 'Preview' })));
    this.#card.append(this.#body);
  }

  /** Never rejects: after a failure the settings read before stay. */
  async load(): Promise<void> {
    try {
      const settings = await tracker.getBrainSettings();
      this.#state ??= this.#fill(settings);
      this.#state.settings = settings;
      this.#state.draw();
    } catch (error) {
      if (this.#state === null) this.#body.replaceChildren(messageBanner(failureMessage(error)));
    }
  }

  navSummary(): string {
    const settings = this.#state?.settings;
    if (settings === undefined) return '';
    return isSetUp(settings) ? `${providerName(settings)} · ${settings.model}` : t(NOT_SET_UP);
  }

  build(): HTMLElement {
    this.#state?.announce('');
    return this.#card;
  }

  forgetAnswers(): void {
    for (const bench of this.#benches) bench.forget();
  }

  #fill(settings: BrainSettingsView): CardState {
    const state = new CardState(settings, {
      draw: () => {
        for (const part of [setup, ...this.#benches]) part.draw();
      },
      saved: () => this.onChange?.(),
    });
    const setup: BrainSetup = new BrainSetup(state);
    this.#benches = [new QuestionBench(state), new ProposalBench(state)];
    this.#body.before(state.live);
    this.#body.replaceChildren(
      ...introduction(),
      setup.element,
      technicalDetails(this.#benches.map(({ element }) => element)),
    );
    return state;
  }
}

function introduction(): HTMLElement[] {
  const lead = t({
    de: 'Deine KI beantwortet Fragen zu deinem Tag und schlägt Buchungen vor („Frag deine KI“ in der Tagesansicht unter „Überblick“); in den Auswertungen beantwortet sie Fragen zu einem Zeitraum. Hier richtest du ihr Sprachmodell ein: Claude oder OpenAI mit deinem eigenen API-Schlüssel, oder ein lokales Modell (Ollama, LM Studio). Ohne Modell funktioniert alles andere wie gewohnt. Die Funktion ist eine Vorschau: Vorschläge und Antworten können falsch sein.',
    en: 'Your AI answers questions about your day and proposes bookings (“Ask your AI” in the day view under “Overview”); in Insights it answers questions about a period. Here you set up its language model: Claude or OpenAI with your own API key, or a local model (Ollama, LM Studio). Everything else works as usual without a model. The feature is a preview: proposals and answers may be wrong.',
  });
  const leaves = t({
    de: 'Nur wenn du fragst oder einen Vorschlag anforderst, sendet Novlet die Frage und eine Zusammenfassung der Tage: Beginn, Ende und Verlauf deiner Arbeitszeit, Anwendungen und Fenstertitel, Anrufe mit Zeit und Anwendung, Tickets, Commit-Nachrichten mit Repository und Branch, Titel und Zeiten von Sitzungen, die Namen deiner Arbeitsbereiche und Themen und die Pfade geänderter Dateien, mit einem Buchungsexport auch deine Projekte und Buchungstexte. Sie gehen an das Modell, das du hier einträgst, mit deinem Schlüssel und zu den Bedingungen seines Anbieters – direkt von diesem Rechner, nicht über Orvane. Mit einem lokalen Modell bleibt alles auf dem Rechner. Jede Antwort zeigt unter „Was gesendet wurde“, was hinausging. Kläre vorher, ob dein Unternehmen den Anbieter dafür freigegeben hat.',
    en: 'Only when you ask or request a proposal does Novlet send the question and a summary of the days: the start, end and course of your working time, applications and window titles, calls with time and application, tickets, commit messages with repository and branch, titles and times of sessions, the names of your workspaces and topics and the paths of changed files, and with a bookings export also your projects and booking texts. They go to the model you enter here, with your key and under the terms of its provider – straight from this computer, not through Orvane. With a local model everything stays on the computer. Every answer shows under “What was sent” what went out. Check first that your company has approved the provider for this use.',
  });
  const title = el('h3', '', t({ de: 'Was den Rechner verlässt', en: 'What leaves this computer' }));
  return [el('p', 'card-lead', lead), append(el('div', 'brain-leaves'), title, el('p', '', leaves))];
}

const NOTES: readonly BilingualText[] = [
  {
    de: 'Jede Anfrage stellt der Hintergrundprozess von Novlet; das Fenster selbst darf keine Verbindung aufbauen.',
    en: 'Every request is made by the background process of Novlet; the window itself may not open a connection.',
  },
  {
    de: 'Der Schlüssel liegt, mit der Verschlüsselung des Betriebssystems, im Datenordner: brain-key-claude.bin für Claude, brain-key.bin für OpenAI-kompatible Endpoints. Anbieter, Endpoint und Modell stehen in brain.json.',
    en: 'The key is kept in the data folder, encrypted by the operating system: brain-key-claude.bin for Claude, brain-key.bin for OpenAI-compatible endpoints. Provider, endpoint and model are in brain.json.',
  },
  {
    de: 'Eine Frage oder ein Vorschlag wartet höchstens fünf Minuten auf die Antwort und lässt sich abbrechen.',
    en: 'A question or a proposal waits at most five minutes for the answer and can be cancelled.',
  },
  {
    de: 'Lehnt ein OpenAI-kompatibles Modell eine feste Temperatur oder den JSON-Modus ab, fragt Novlet einmal ohne.',
    en: 'If an OpenAI-compatible model refuses a fixed temperature or the JSON mode, Novlet asks once without.',
  },
];

function technicalDetails(benches: readonly HTMLElement[]): HTMLElement {
  const purpose = t({
    de: 'Zum Ausprobieren von Modellen: Fragen über mehrere Tage, und ein Vorschlag mit den Projekten eines Buchungsexports. Jede Antwort nennt Modell, Dauer und Tokens.',
    en: 'For trying models out: questions over several days, and a proposal with the projects of a bookings export. Every answer names model, duration and tokens.',
  });
  return append(
    el('details', 'settings-sub tech-notes'),
    el('summary', '', t({ de: 'Technische Details', en: 'Technical details' })),
    ...buildNote([{ label: { de: 'So arbeitet deine KI', en: 'How your AI works' }, items: NOTES }]),
    el('p', 'tech-notes-label', t({ de: 'Testbank', en: 'Test bench' })),
    append(el('div', 'brain-block brain-bench'), el('p', 'hint', purpose), ...benches),
  );
}
