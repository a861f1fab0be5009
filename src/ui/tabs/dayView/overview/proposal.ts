import type { BrainProposal, BrainResult } from '../../../../shared/bridge/assistant.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import {
  type BrainFailure,
  brainCancelButton,
  brainFailureOf,
  brainProblemView,
  hideCancel,
  setBrainBusy,
  type WaitingStatus,
  waitingStatus,
} from '../../../shared/brain/requestPieces.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import type { DayTopics, TopicWait } from './dayTopics.js';
import { proposalList } from './proposalList.js';

const WITHOUT_TOPICS: Partial<Record<TopicWait['kind'], BilingualText>> = {
  timeout: {
    de: 'Ohne Themen als Ziele vorgeschlagen: der Tag war noch nicht ausgewertet.',
    en: 'Proposed without topics as targets: the day was not evaluated yet.',
  },
  failed: {
    de: 'Ohne Themen als Ziele vorgeschlagen: der Tag ließ sich nicht auswerten.',
    en: 'Proposed without topics as targets: the day could not be evaluated.',
  },
};

const WORKING: BilingualText = {
  de: 'Der Vorschlag entsteht, das kann eine Minute dauern…',
  en: 'Working on the proposal; this may take a minute…',
};

/** The last request, and what became of it. A failure keeps the earlier result of its day. */
interface KeptProposal {
  readonly dayKey: string;
  out: { readonly sinceMs: number; readonly stopWaiting: () => void } | null;
  result: BrainProposal | null;
  failure: BrainFailure | null;
  note: BilingualText | undefined;
}

/** The bookings that the assistant proposes. It keeps one day, and a request outlives the section it was made in. */
export class BookingProposal {
  #kept: KeptProposal | null = null;
  #drawSection = () => {};
  #waiting: WaitingStatus | null = null;

  constructor(
    private readonly topics: DayTopics,
    private readonly openSettings: () => void,
  ) {}

  /** Takes the place of the section built before. */
  section(dayKey: string): HTMLElement {
    const kept = () => (this.#kept?.dayKey === dayKey ? this.#kept : null);
    const propose = keyedButton('btn', '', 'propose', () => {
      if (!kept()?.out) void this.#request(dayKey, kept()?.result ?? null);
    });
    const cancel = brainCancelButton('propose-cancel');
    cancel.addEventListener('click', () => kept()?.out?.stopWaiting());
    const status = el('div', 'simple-proposal-status');
    const list = el('div', 'simple-proposal-result');
    list.ariaLive = 'polite';

    this.#drawSection = () => {
      const { out, result } = kept() ?? {};
      propose.textContent = result
        ? t({ de: 'Neu vorschlagen', en: 'Propose again' })
        : t({ de: 'Buchungen vorschlagen', en: 'Propose bookings' });
      setBrainBusy(propose, Boolean(out));
      if (out) cancel.hidden = false;
      else hideCancel(cancel, propose);
      status.replaceChildren(...this.#statusOf(kept(), propose));
      list.replaceChildren(...(result && !out ? [proposalList(result)] : []));
    };
    this.#drawSection();

    const hint = t({
      de: 'Deine KI schlägt Buchungen mit Beschreibung vor. Gebucht wird nichts.',
      en: 'Your AI proposes bookings with descriptions. Nothing is booked.',
    });
    return append(
      el('section', 'simple-proposal'),
      el('h3', '', t({ de: 'Vorschlag', en: 'Proposal' })),
      append(el('div', 'actions'), propose, cancel),
      el('p', 'hint', hint),
      status,
      list,
    );
  }

  forget(): void {
    this.#kept = null;
    this.#drawSection();
  }

  #statusOf(kept: KeptProposal | null, propose: HTMLButtonElement): HTMLElement[] {
    this.#waiting?.stop();
    if (kept?.out) {
      this.#waiting = waitingStatus(t(WORKING), kept.out.sinceMs);
      return [this.#waiting.element];
    }
    if (!kept?.failure) return kept?.note ? [el('p', 'hint', t(kept.note))] : [];
    const retry = () => {
      propose.focus();
      propose.click();
    };
    const retryLabel = t({ de: 'Erneut vorschlagen', en: 'Propose again' });
    return [brainProblemView(kept.failure, { retryLabel, retry, openSettings: this.openSettings })];
  }

  async #request(dayKey: string, earlier: BrainProposal | null): Promise<void> {
    const kept: KeptProposal = { dayKey, out: null, result: earlier, failure: null, note: undefined };
    const cancelled = new Promise<TopicWait>((resolve) => {
      kept.out = { sinceMs: Date.now(), stopWaiting: () => resolve({ kind: 'left' }) };
    });
    this.#kept = kept;
    this.#drawSection();

    const wait = await Promise.race([this.topics.topicsOf(dayKey), cancelled]);
    const answer = await proposeAfter(wait, dayKey);
    kept.out = null;
    if (answer.ok) {
      kept.result = answer.value;
      kept.note = WITHOUT_TOPICS[wait.kind];
    } else kept.failure = answer;
    if (kept === this.#kept) this.#drawSection();
  }
}

async function proposeAfter(wait: TopicWait, dayKey: string): Promise<BrainResult<BrainProposal>> {
  if (wait.kind === 'left') return { ok: false, message: '', problem: 'cancelled' };
  try {
    return await tracker.proposeWithBrain(dayKey, wait.kind === 'ready' ? wait.topics : []);
  } catch (error) {
    return { ok: false, ...brainFailureOf(error) };
  }
}
