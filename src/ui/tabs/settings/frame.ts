import type { AutostartState, UiLocale } from '../../../shared/bridge/status.js';
import type { ConfigIssue, TelemetryConsent, UiProcessName } from '../../../shared/bridge/trackerApi.js';
import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import type { TrackerConfig } from '../../../shared/config/schema.js';
import type { Message } from '../../shared/message.js';

/** What the cards know of the program and of this computer. */
export interface Environment {
  isPackaged: boolean;
  platform: string;
  /** From the start of the window, then from each answer of the switch. */
  autostart: AutostartState;
  /** Null until it was read. */
  locale: UiLocale | null;
  /** The applications of today. */
  processNames: readonly UiProcessName[];
}

/** What the settings area does for its cards. A card lives from one drawing to the next. */
export interface SettingsFrame {
  /** The working copy of this moment: whatever waited for an answer reads it again. */
  readonly config: TrackerConfig;
  readonly environment: Environment;
  /** What the last save refused. */
  readonly issues: readonly ConfigIssue[];
  /** The message of the first refusal at that path or below it. */
  issueFor(path: string): string | undefined;
  /** Shows that refusal, if there is one, at the end of a field. */
  withIssue(path: string, field: HTMLElement): HTMLElement;
  /** Tells that the list at that path lost an entry, so that the refusals stay with their entries. */
  entryRemoved(listPath: string, index: number): void;
  /** Draws the whole area anew. A control that is `keyed` keeps focus, text and caret, unless another key is named. */
  render(focusKey?: string): void;
  /** Brings marks and save bar up to date after an edit that was no `input` or `change` event. */
  updateDirty(): void;
  /** Sets or clears the message of the save bar. It shows with the next `render` or `updateDirty`. */
  message(message: Message | null): void;
  /** The consent was saved, here and at once. */
  consentSaved(consent: TelemetryConsent): void;
  /** Settles once no save is running. */
  whenSaved(): Promise<void>;
  /** False for a host that is only in the working copy. */
  isSavedHost(id: string): boolean;
  /** A host was put into the working copy: shows its connection. */
  hostAdded(host: RemoteHost): void;
  /** A saved host was removed, which left this configuration: takes over its hosts and shows this computer. */
  hostRemoved(saved: TrackerConfig, withSignals: boolean): void;
}

/** What a card drew, for the render report. */
export type Counts = Record<string, number>;
