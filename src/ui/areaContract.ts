import type { UiPairing } from '../shared/bridge/pairing.js';
import type { AutostartState, UiStatus, UiTab } from '../shared/bridge/status.js';
import type { TelemetryConsent } from '../shared/bridge/trackerApi.js';

/** What an area drew, for the sweep that looks through the window. */
export interface RenderResult {
  /** Whole numbers by name. */
  readonly counts: Readonly<Record<string, number>>;
  /** What the area found wrong with its own drawing. */
  readonly problems: readonly string[];
}

/**
 * One of the six areas of the main window. Its constructor takes the area's panel, which belongs to it from then on,
 * and reads nothing yet.
 *
 * Timers run only in the area on screen, and in none while nobody can see the window. That also holds for an area that
 * is left, or whose window is hidden, while its `activate` still waits: it starts no timer when the answer comes.
 */
export interface Area {
  /** Hears every drawing. */
  onRendered: ((result: RenderResult) => void) | null;
  /** Loads and draws; called again for the area on screen, it draws afresh. Settles when that is done. */
  activate(): Promise<void>;
  /** The user went to another area. */
  deactivate(): void;
  /** Told to every area on each change. One that is not on screen only remembers it. */
  setWindowHidden?(hidden: boolean): void;
  /** Something recorded was deleted: the area drops whatever it keeps of any day, and what is on its way. */
  forgetRecorded?(): void;
  /** Hears that the area may have deleted something recorded. */
  onDeleted?: (() => void) | null;
}

/** Opens a section of the settings, such as `g:brain`. */
type OpenSettings = (section: string) => void;

export interface DayViewArea extends Area {
  onOpenTab: ((tab: UiTab) => void) | null;
  onOpenSettings: OpenSettings | null;
  /** The day on screen, or the one that the next activation shows. */
  readonly dayKey: string;
  setPlatform(platform: string): void;
  /** Reads and draws that day. */
  load(dayKey: string): Promise<void>;
  /** Sets the day of the next activation. */
  startOn(dayKey: string): void;
  /** Somebody read the pairing. */
  setPairing(pairing: UiPairing): void;
  /** The note window changed a note. */
  reloadNotes(): void;
  /** Draws again from what is loaded. */
  render(): void;

  // How the sweep through the window steers and reads the view. Minutes count from the day's midnight.
  startInDetailsForTest(): void;
  /** False while no day is loaded. */
  selectMinutesForTest(start: number, end: number): boolean;
  clearSelectionForTest(): void;
  selectionMinutesForTest(): readonly (readonly [start: number, end: number])[];
  snapEdgesForTest(): readonly number[];
  zoomForTest(): { readonly mode: string | number; readonly pixelsPerHour: number };
  setZoomForTest(mode: string | number): void;
  keywordHighlightForTest(): string | null;
  highlightIdForTest(): string | null;
  cloudWordsForTest(): number;
}

export interface InsightsArea extends Area {
  onOpenSettings: OpenSettings | null;
  setEnvironment(environment: {
    readonly appVersion: string;
    readonly platform: string;
    readonly uitest: boolean;
  }): void;
}

export interface SettingsArea extends Area {
  /** Hears when the edited settings start or stop to differ from the saved ones. */
  onDirtyChange: ((isDirty: boolean) => void) | null;
  /** Hears the consent that was given or taken back here. */
  onTelemetryChange: ((consent: TelemetryConsent) => void) | null;
  /** A consent given elsewhere, which is no unsaved edit. */
  setTelemetry(consent: TelemetryConsent): void;
  show(section: string): void;
  setEnvironment(environment: {
    readonly isPackaged: boolean;
    readonly platform: string;
    readonly autostart: AutostartState;
  }): void;
}

export interface PairingArea extends Area {
  /** Hears every pairing state that the area read. */
  onPairing: ((pairing: UiPairing) => void) | null;
}

export interface DataArea extends Area {
  /** The window shows the demo. */
  setDemo(): void;
  /** Shown at once where the area tells of it. */
  setStatus(status: UiStatus): void;
}
