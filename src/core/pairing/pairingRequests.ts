import type { Clock } from '../../shared/model/clock.js';
import { type PairingClient, pairingClientName } from './pairingInput.js';

/** Questions of one origin that may wait at the same time. */
const PAIRING_MAX_PENDING = 3;
/** New questions of one origin within `PAIRING_RATE_WINDOW_MS`, whatever became of them. */
const PAIRING_MAX_NEW_PER_WINDOW = 10;
const PAIRING_RATE_WINDOW_MS = 60_000;
/** How long a question waits for the user. */
const PAIRING_EXPIRY_MS = 120_000;
/** How long the calendar can collect a granted token. */
const PAIRING_PICKUP_MS = 60_000;
/** How long the id of a finished question answers for it. */
const PAIRING_FINISHED_RETENTION_MS = 600_000;

export interface PairingRequestsOptions {
  readonly clock: Clock;
  /** Issues a token, labelled with the browser that the user saw. May throw. */
  readonly createToken: (origin: string, label: string) => { readonly id: string; readonly token: string };
  readonly revokeToken: (id: string) => void;
}

/** A question that waits for the user. */
export interface PendingPairing {
  readonly request: string;
  readonly origin: string;
  readonly client: PairingClient;
  readonly createdAtMs: number;
  readonly expiresAtMs: number;
  readonly expiresInMs: number;
}

/** What a calendar learns when it asks. `client` is the browser as the question first named it. */
export type PairingAskResult =
  | {
      readonly kind: 'pending';
      readonly expiresInMs: number;
      /** Whether this call opened the question. */
      readonly created: boolean;
      readonly client: PairingClient;
    }
  | { readonly kind: 'granted'; readonly token: string; readonly client: PairingClient }
  | { readonly kind: 'denied' | 'expired'; readonly client: PairingClient }
  /** The question is another origin's. */
  | { readonly kind: 'forbidden' }
  | { readonly kind: 'limited'; readonly retryAfterSec: number };

type QuestionState =
  | { readonly kind: 'pending' | 'denied' | 'expired' }
  | { readonly kind: 'granted'; readonly token: string; readonly tokenId: string; readonly collected: boolean };

interface Question {
  readonly request: string;
  /** Only this origin may ever see or end the question. */
  readonly origin: string;
  readonly client: PairingClient;
  state: QuestionState;
  /** When the state began, and when it ends by itself. */
  sinceMs: number;
  untilMs: number;
}

/**
 * The questions of calendars that want to be paired with one click. In memory only: a restart forgets them. A token is
 * only ever made by the user's answer; the calendar collects it by asking again with the same id.
 */
export class PairingRequests {
  readonly #options: PairingRequestsOptions;
  readonly #questions = new Map<string, Question>();
  /** When each origin's questions of the last minute were accepted, oldest first. */
  #accepted: readonly { readonly origin: string; readonly atMs: number }[] = [];
  readonly #listeners = new Set<() => void>();

  constructor(options: PairingRequestsOptions) {
    this.#options = options;
  }

  /** Calls the listener after every change; answers the function that ends this. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Opens a question, or tells what became of it. */
  ask(origin: string, request: string, client: string): PairingAskResult {
    const now = this.#sweepNow();
    const question = this.#questions.get(request);
    if (question !== undefined) return this.#report(question, origin, now);

    const retryAtMs = this.#limitedUntil(origin);
    if (retryAtMs !== null) {
      return { kind: 'limited', retryAfterSec: Math.max(1, Math.ceil((retryAtMs - now) / 1000)) };
    }
    const opened: Question = {
      request,
      origin,
      client: pairingClientName(client),
      state: { kind: 'pending' },
      sinceMs: now,
      untilMs: now + PAIRING_EXPIRY_MS,
    };
    this.#questions.set(request, opened);
    this.#accepted = [...this.#accepted, { origin, atMs: now }];
    this.#notify();
    return { kind: 'pending', expiresInMs: PAIRING_EXPIRY_MS, created: true, client: opened.client };
  }

  /** Takes the user's answer. Throws what `createToken` throws; the question then goes on waiting. */
  answer(request: string, allow: boolean): 'granted' | 'denied' | 'gone' {
    const now = this.#sweepNow();
    const question = this.#questions.get(request);
    if (question?.state.kind !== 'pending') return 'gone';
    if (allow) {
      const { id, token } = this.#options.createToken(question.origin, question.client);
      enter(question, { kind: 'granted', token, tokenId: id, collected: false }, now, PAIRING_PICKUP_MS);
    } else {
      enter(question, { kind: 'denied' }, now, PAIRING_FINISHED_RETENTION_MS);
    }
    this.#notify();
    return allow ? 'granted' : 'denied';
  }

  /** The calendar gives up its question. A token that it has not collected yet is revoked. */
  withdraw(origin: string, request: string): 'withdrawn' | 'forbidden' | 'gone' {
    const now = this.#sweepNow();
    const question = this.#questions.get(request);
    if (question === undefined) return 'gone';
    if (question.origin !== origin) return 'forbidden';
    const { state } = question;
    if (state.kind !== 'pending' && (state.kind !== 'granted' || state.collected)) return 'gone';
    this.#expire(question, now);
    this.#notify();
    return 'withdrawn';
  }

  /** The waiting questions, oldest first. */
  pending(): PendingPairing[] {
    const now = this.#sweepNow();
    return [...this.#questions.values()]
      .filter(({ state }) => state.kind === 'pending')
      .map(({ request, origin, client, sinceMs, untilMs }) => {
        const expiresInMs = untilMs - now;
        return { request, origin, client, createdAtMs: sinceMs, expiresAtMs: untilMs, expiresInMs };
      })
      .sort((a, b) => a.createdAtMs - b.createdAtMs);
  }

  /** Ends what is due. Every other call does so first; this one is for the time without calls. */
  sweep(): void {
    this.#sweepNow();
  }

  /** When `sweep` next has something to end that a window shows; null for never. */
  nextDeadlineMs(): number | null {
    const open = [...this.#questions.values()].filter(({ state }) => !isFinished(state));
    return open.length === 0 ? null : Math.min(...open.map(({ untilMs }) => untilMs));
  }

  #report(question: Question, origin: string, now: number): PairingAskResult {
    if (question.origin !== origin) return { kind: 'forbidden' };
    const { state, client } = question;
    if (state.kind === 'pending') {
      return { kind: 'pending', expiresInMs: question.untilMs - now, created: false, client };
    }
    if (state.kind !== 'granted') return { kind: state.kind, client };
    // The token is handed out until its time is up: an answer that got lost costs no pairing.
    if (!state.collected) {
      question.state = { ...state, collected: true };
      this.#notify();
    }
    return { kind: 'granted', token: state.token, client };
  }

  /** When the origin may open its next question; null for now. */
  #limitedUntil(origin: string): number | null {
    const waiting = [...this.#questions.values()].filter(
      (question) => question.origin === origin && question.state.kind === 'pending',
    );
    if (waiting.length >= PAIRING_MAX_PENDING) return Math.min(...waiting.map(({ untilMs }) => untilMs));
    const accepted = this.#accepted.filter((entry) => entry.origin === origin);
    const [oldest] = accepted;
    return oldest !== undefined && accepted.length >= PAIRING_MAX_NEW_PER_WINDOW
      ? oldest.atMs + PAIRING_RATE_WINDOW_MS
      : null;
  }

  #sweepNow(): number {
    const now = this.#options.clock.now();
    // Times in the future are from before the clock was set back, and would last for as long as it was.
    this.#accepted = this.#accepted.filter(({ atMs }) => atMs > now - PAIRING_RATE_WINDOW_MS && atMs <= now);
    let changed = false;
    for (const question of this.#questions.values()) {
      if (now >= question.sinceMs && now < question.untilMs) continue;
      if (isFinished(question.state)) {
        this.#questions.delete(question.request);
      } else {
        this.#expire(question, now);
        changed = true;
      }
    }
    if (changed) this.#notify();
    return now;
  }

  #expire(question: Question, now: number): void {
    const { state } = question;
    enter(question, { kind: 'expired' }, now, PAIRING_FINISHED_RETENTION_MS);
    if (state.kind !== 'granted' || state.collected) return;
    try {
      this.#options.revokeToken(state.tokenId);
    } catch {
      // The token stays in the list of the pairing area, where the user can revoke it.
    }
  }

  #notify(): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener();
      } catch {
        // The change stands, whatever a window makes of it.
      }
    }
  }
}

function isFinished({ kind }: QuestionState): boolean {
  return kind === 'denied' || kind === 'expired';
}

function enter(question: Question, state: QuestionState, now: number, lastsMs: number): void {
  question.state = state;
  question.sinceMs = now;
  question.untilMs = now + lastsMs;
}
