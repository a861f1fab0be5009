import type { TrackerConfig } from '../config/schema.js';
import type { BilingualText, Language } from '../i18n/texts.js';
import type { TrackerStatus } from '../model/trackerStatus.js';

/** The areas of the main window in the order of its rail. */
export const UI_TABS = ['heute', 'agenten', 'auswertungen', 'einstellungen', 'koppeln', 'daten'] as const;

export type UiTab = (typeof UI_TABS)[number];

/** The answer of a request that acts: what came of it, or one sentence for the user. */
export type IpcAnswer<Value> =
  { readonly ok: true; readonly value: Value } | { readonly ok: false; readonly message: string };

/** What the tracker is doing right now, as plain data. */
export interface UiStatus
  extends Pick<
    TrackerStatus,
    'recording' | 'paused' | 'pausedUntilMs' | 'pauseReason' | 'apiEnabled' | 'apiPort' | 'collectors' | 'idleSeconds'
  > {
  /** Where the API listens; null while it doesn't. */
  readonly apiAddress: string | null;
  /** The open failures. */
  readonly errors: readonly UiTrackerError[];
  /** Rows of today by signal type. */
  readonly countsToday: Readonly<Record<string, number>>;
  /** Null when nobody can tell. */
  readonly locked: boolean | null;
  readonly nowMs: number;
}

export interface UiTrackerError {
  readonly collector: string;
  readonly code: string;
  readonly detail?: string;
  readonly beginMs: number;
}

/** What the main page reads once when it starts. */
export interface UiBootstrap {
  readonly appName: string;
  readonly appVersion: string;
  readonly platform: string;
  /** An installed build, not a run from the sources. */
  readonly isPackaged: boolean;
  readonly userDataPath: string;
  readonly databasePath: string;
  /** The scripted sweep through the window. */
  readonly uitest: boolean;
  readonly status: UiStatus;
  readonly config: TrackerConfig;
  readonly autostart: AutostartState;
  /** Present in the demo only. */
  readonly demo?: UiDemo;
}

/** What a window asks for before it draws. */
export interface UiLocale {
  readonly language: Language;
  readonly formatLocale: string;
  /** What the language setting `system` means on this machine. */
  readonly systemLanguage: Language;
}

export interface AutostartState {
  /** The switch can work here. */
  readonly supported: boolean;
  readonly enabled: boolean;
  /** Why it cannot work, or what it writes; empty when there is nothing to say. */
  readonly hint: string;
}

/** Which marks of the demo the window shows. */
export interface DemoDisplay {
  readonly badge: boolean;
  readonly bar: boolean;
}

export interface UiDemo {
  /** Day key around which the demo days are laid out. */
  readonly anchor: string;
  readonly days: readonly DemoDay[];
  readonly display: DemoDisplay;
}

export interface DemoDay {
  readonly id: string;
  /** Day key. */
  readonly date: string;
  readonly title: BilingualText;
  readonly pitch: BilingualText;
  /** False for a day that only fills the weeks before. */
  readonly featured: boolean;
}

/** What an area drew, for the sweep that looks through the window. */
export interface RenderReport {
  readonly tab: UiTab;
  readonly counts: Readonly<Record<string, number>>;
  readonly problems: readonly string[];
}
