import type { BrainProblem, BrainProposal, ProposedBlock } from '../../../shared/bridge/assistant.js';
import { formatClock } from '../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { append, el } from '../elements.js';
import { errorText } from '../errorText.js';
import { keyed, keyedButton } from '../focusKeys.js';
import { copyIconButton, smallIcon } from '../iconButtons.js';

// What every request to the assistant shows: that it waits, how it is cancelled, why it failed, what went out.

export interface BrainFailure {
  readonly message: string;
  readonly problem: BrainProblem;
}

export interface WaitingStatus {
  readonly element: HTMLElement;
  stop(): void;
}

export const OPEN_AI_SETTINGS: BilingualText = { de: 'Einstellungen › KI öffnen', en: 'Open Settings › AI' };

/** Screen readers hear the line once; the counter is for the eye. */
export function waitingStatus(text: string, sinceMs = Date.now()): WaitingStatus {
  const counter = el('span', 'brain-elapsed');
  counter.ariaHidden = 'true';
  const element = append(el('p', 'hint brain-waiting'), text, ' ', counter);
  element.role = 'status';
  const count = () => {
    const seconds = Math.floor((Date.now() - sinceMs) / 1_000);
    counter.textContent = seconds < 1 ? '' : elapsedText(seconds);
  };
  count();
  const timer = setInterval(count, 1_000);
  return { element, stop: () => clearInterval(timer) };
}

export function elapsedText(seconds: number): string {
  return seconds < 60 ? `${seconds} s` : `${Math.floor(seconds / 60)} min ${String(seconds % 60).padStart(2, '0')} s`;
}

/** A failure with the one step that helps. */
export function brainProblemView(
  { message, problem }: BrainFailure,
  actions: { readonly retryLabel: string; retry(): void; openSettings(): void },
): HTMLElement {
  if (problem === 'cancelled') {
    const note = el('p', 'hint', t({ de: 'Abgebrochen. Es kam keine Antwort.', en: 'Cancelled. No answer came.' }));
    note.role = 'status';
    return note;
  }
  const banner = append(
    el('div', 'banner is-error brain-problem'),
    el('p', 'is-selectable', message),
    problem === 'retry' && keyedButton('btn', actions.retryLabel, `retry:${actions.retryLabel}`, actions.retry),
    problem === 'settings' && keyedButton('btn', t(OPEN_AI_SETTINGS), 'brain-settings', actions.openSettings),
  );
  banner.role = 'alert';
  return banner;
}

export function brainFailureOf(error: unknown): BrainFailure {
  return { message: errorText(error), problem: 'retry' };
}

/** Ends every request that is out, in whichever area. Hidden until its owner shows it. */
export function brainCancelButton(focusKey = 'cancel'): HTMLButtonElement {
  const button = keyedButton('btn', t({ de: 'Abbrechen', en: 'Cancel' }), focusKey, () => {
    // It is refused only while the program quits, which ends the requests as well.
    tracker.cancelBrain().catch(() => {});
  });
  button.hidden = true;
  return button;
}

export function hideCancel(cancel: HTMLButtonElement, start: HTMLButtonElement): void {
  if (document.activeElement === cancel) start.focus();
  cancel.hidden = true;
}

/** The button keeps the focus, which a disabled one would lose: its owner ignores the clicks. */
export function setBrainBusy(button: HTMLButtonElement, isBusy: boolean): void {
  button.ariaDisabled = String(isBusy);
  button.classList.toggle('is-disabled', isBusy);
}

/** A copy icon, and before it the note that says whether it worked. */
export function copyControl(label: string, copied: string, focusKey: string, content: () => string): HTMLElement[] {
  const note = el('span', 'brain-note');
  note.ariaLive = 'polite';
  const button = keyed(copyIconButton(label), focusKey);
  button.addEventListener('click', async () => {
    const isCopied = await tracker.copyToClipboard(content()).then(
      () => true,
      () => false,
    );
    note.textContent = isCopied ? copied : t({ de: 'Kopieren hat nicht geklappt', en: 'Copying did not work' });
    note.classList.toggle('is-problem', !isCopied);
  });
  return [note, button];
}

export function proposedTarget({ target }: ProposedBlock): HTMLElement {
  return target === null
    ? el('span', 'brain-target is-unknown', t({ de: 'unbekannt', en: 'unknown' }))
    : el('span', 'brain-target', target);
}

/** The folded record of what left the computer, with remarks above it. */
export function sentFold(sent: string, focusKey: string, ...remarks: readonly string[]): HTMLDetailsElement {
  const summary = append(
    keyed(el('summary'), focusKey),
    t({ de: 'Was gesendet wurde', en: 'What was sent' }),
    smallIcon('M4.5 11.5l7-7M6 4.5h5.5V10'),
  );
  return append(
    el('details', 'brain-fold brain-sent'),
    summary,
    ...remarks.map((remark) => el('p', 'hint', remark)),
    el('pre', 'is-selectable', sent),
  );
}

/** Says that a proposal does not cover its whole day. */
export function cutWarning({ cutAtMs }: BrainProposal): HTMLElement | false {
  if (cutAtMs === undefined) return false;
  const clock = formatClock(cutAtMs);
  const text = t({
    de: `Der Tag hat zu viele Signale für einen Vorschlag. Was ab ${clock} aufgezeichnet wurde, fehlt darin.`,
    en: `The day has too many signals for one proposal. What was recorded from ${clock} on is missing from it.`,
  });
  return el('p', 'banner is-warn', text);
}
