import type { UiPairingRequest } from '../../shared/bridge/pairing.js';
import { formatClock } from '../../shared/i18n/formatters.js';
import { getLanguage, t } from '../../shared/i18n/texts.js';
import { dottedLine } from '../shared/dottedLine.js';
import { append, el } from '../shared/elements.js';
import { keyedButton } from '../shared/focusKeys.js';

/** The pieces of a question to pair. The prompt and the pairing area arrange them, each in its own way. */
export interface PairingRequestParts {
  readonly titleLine: HTMLElement;
  readonly text: HTMLElement;
  /** Only for the calendar's test environment. */
  readonly devWarning: HTMLElement | null;
  readonly caution: HTMLElement;
  readonly meta: HTMLElement;
  /** Stands in `meta`; `updateCountdown` keeps it going. */
  readonly countdown: HTMLElement;
  readonly allow: HTMLButtonElement;
  readonly deny: HTMLButtonElement;
}

/** `deadlineMs` is when the question expires, on this window's own clock. */
export function pairingRequestParts(request: UiPairingRequest, deadlineMs: number): PairingRequestParts {
  const { origin, client, createdAtMs, environment, testEnvironment } = request;
  const countdown = el('span', 'pairing-countdown', countdownText(deadlineMs - Date.now()));
  return {
    titleLine: append(
      el('span', 'pairing-request-title-line'),
      el('b', 'pairing-request-title', t({ de: 'Orvane möchte koppeln', en: 'Orvane wants to pair' })),
      environment !== null && environmentChip(environment, testEnvironment),
    ),
    text: el(
      'p',
      'pairing-request-text',
      t({
        de: 'Der Orvane Kalender möchte die Signale dieses Rechners lesen, um sie neben deinen Buchungen zu zeigen. Er kann nur lesen, nichts ändern. Widerrufen geht jederzeit hier unter Koppeln.',
        en: 'The Orvane calendar wants to read the signals of this computer to show them next to your bookings. It can only read, not change anything. You can revoke it at any time here under Pairing.',
      }),
    ),
    devWarning: testEnvironment ? buildDevWarning() : null,
    caution: append(
      el('p', 'pairing-request-caution'),
      t({ de: 'Erlaube nur, wenn du gerade selbst im Kalender auf ', en: 'Only allow if you just clicked ' }),
      quoted(pairButtonName()),
      t({ de: ' geklickt hast.', en: ' in the calendar yourself.' }),
    ),
    meta: append(
      dottedLine(
        el('span', 'pairing-request-meta'),
        shortOrigin(origin),
        client,
        t({ de: 'angefragt um ', en: 'asked at ' }) + formatClock(createdAtMs),
        t({ de: 'verfällt in ', en: 'expires in ' }),
      ),
      countdown,
    ),
    countdown,
    allow: keyedButton('btn btn-primary', t({ de: 'Erlauben', en: 'Allow' }), `pairing-allow:${request.request}`),
    deny: keyedButton('btn', t({ de: 'Ablehnen', en: 'Decline' }), `pairing-deny:${request.request}`),
  };
}

/** Minutes and seconds. The last second reads 0:01 until it is over. */
export function countdownText(remainingMs: number): string {
  const seconds = Math.max(0, Math.ceil(remainingMs / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

export function updateCountdown(countdown: Element, deadlineMs: number): void {
  const text = countdownText(deadlineMs - Date.now());
  if (countdown.textContent !== text) countdown.textContent = text;
}

/** The address of a calendar as a reader knows it. */
export function shortOrigin(origin: string): string {
  return origin.replace(/^https?:\/\//, '');
}

export function environmentChip(label: string, testEnvironment: boolean): HTMLElement {
  return el('span', testEnvironment ? 'env-chip is-test' : 'env-chip', label);
}

/** A label of the calendar, in quotation marks and on one line. */
export function quoted(text: string): HTMLElement {
  return el('span', 'pair-quote', getLanguage() === 'en' ? `“${text}”` : `„${text}“`);
}

/** What the button reads with which the calendar asks. */
export function pairButtonName(): string {
  return t({ de: 'Mit Novlet koppeln', en: 'Pair with Novlet' });
}

/** A dot that says that something is being waited for. */
export function waitingPulse(): HTMLElement {
  const pulse = el('span', 'waiting-pulse');
  pulse.ariaHidden = 'true';
  return pulse;
}

export function pairingAnswerFailed(message: string): string {
  return `${t({ de: 'Die Antwort ging nicht durch: ', en: 'The answer did not go through: ' })}${message}`;
}

function buildDevWarning(): HTMLElement {
  return append(
    el('p', 'pairing-devwarn'),
    el('b', '', t({ de: 'Dev ist die Testumgebung von Orvane.', en: 'Dev is the test environment of Orvane.' })),
    t({
      de: ' Dort ändert sich laufend etwas; sie ist für Sandbox-Tenants gedacht. Erlaube nur, wenn du dort bewusst arbeitest.',
      en: ' Things change there all the time; it is meant for sandbox tenants. Only allow if you work there on purpose.',
    }),
  );
}
