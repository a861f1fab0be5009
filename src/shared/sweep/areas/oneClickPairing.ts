import { scriptGroup } from '../scriptGroup.js';

export interface PairingWays {
  readonly shown: boolean;
  readonly headings: readonly string[];
  readonly buttons: readonly string[];
  readonly manualFolded: boolean;
  readonly manualSummary: string;
  readonly waiting: string;
  readonly pulse: boolean;
  readonly status: string;
  readonly hintHidden: boolean;
}

export interface Question {
  readonly title: string;
  readonly chip: string;
  readonly devWarning: boolean;
  readonly buttons: readonly string[];
}

export interface QuestionCard extends Question {
  readonly meta: string;
  readonly waysGone: boolean;
  readonly statusDetail: string;
}

export interface PairedRow {
  readonly name: string;
  readonly chip: string;
  readonly origin: string;
  readonly hint: string;
  readonly more: string;
  readonly feed: readonly string[];
}

/** For the pairing area, and those that name the prompt for its window. Each waits for what it reads or presses. */
export const ONE_CLICK_SCRIPTS = scriptGroup<{
  ways(): Promise<PairingWays>;
  card(): Promise<QuestionCard | null>;
  /** Whether the card went. */
  answerCard(label: string): Promise<boolean>;
  /** Presses "Erlauben" the moment the card is there, and answers the warning that this brings. */
  allowCardAtOnce(request: string): Promise<string | null>;
  /** What the warning says once it has had the time to go. */
  lastingWarning(): Promise<string>;
  pairedRow(): Promise<PairedRow>;
  changeOrigin(change: 'addOrigin' | 'removeOrigin', origin: string): Promise<boolean>;

  prompt(): Promise<(Question & { readonly bar: string; readonly focused: string }) | null>;
  /** Whether the question went. */
  allowInPrompt(): Promise<boolean>;
  /** Answers the line that this brings, and what a screen reader hears; null without the button. */
  allowInPromptAtOnce(request: string): Promise<{ readonly line: string; readonly live: string } | null>;
  /** Answers the key of what has the focus, after giving it to the control of this key. */
  focusInPrompt(key?: string): string;
}>('oneClickPairing');
