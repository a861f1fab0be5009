import { scriptGroup } from './scriptGroup.js';

export interface ConsentOffer {
  readonly text: string;
  readonly buttons: readonly string[];
}

export interface HelpOffer {
  readonly title: string;
  readonly buttons: readonly string[];
  /** The card lies below the `?`, and its arrow under the middle of it. */
  readonly pointsAtHelp: boolean;
}

export interface HiddenHelp {
  readonly goneAfterHide: boolean;
  readonly stored: string;
  /** Also after the next drawing. */
  readonly staysGone: boolean;
}

/** The two things that only a fresh profile is asked. */
export const FIRST_VISIT_SCRIPTS = scriptGroup<{
  consentBanner(): ConsentOffer | null;
  /** Whether the banner went. */
  declineConsent(): Promise<boolean>;
  helpIntro(): Promise<HelpOffer | null>;
  hideHelpIntro(): Promise<HiddenHelp>;
}>('firstVisit');
