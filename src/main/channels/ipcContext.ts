import type { Assistant } from '../../core/brain/assistant.js';
import type { Telemetry } from '../../core/telemetry/telemetry.js';
import type { RangeAnalytics } from '../../shared/analytics/rangeAnalytics.js';
import type { LegacyCopiesAnswer, UiUpdateStatus } from '../../shared/bridge/data.js';
import type { PairingAnswer, UiPairingRequest } from '../../shared/bridge/pairing.js';
import type {
  RemoteAgentFolders,
  RemoteDirListing,
  RemoteTestResult,
  RepoSuggestion,
  RootCheck,
} from '../../shared/bridge/remote.js';
import type { AutostartState, RenderReport, UiDemo, UiLocale } from '../../shared/bridge/status.js';
import type {
  AnalyticsRequest,
  ShortcutStatus,
  TrackerAnswers,
  TrackerChannel,
} from '../../shared/bridge/trackerApi.js';
import type { SourceLabels } from '../../shared/config/recordingSetup.js';
import type { BilingualText } from '../../shared/i18n/texts.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import type { BoardSnapshot, BoardSources, BoardTaskDetail } from '../../shared/taskboard/board.js';
import type { DesktopShell, ShellWindow } from '../../shell/contract.js';
import type { RuntimeHost } from '../runtimeHost.js';

/** What the main window's channels work with. Requests for a service that is absent are answered as not available. */
export interface IpcContext {
  readonly shell: Pick<DesktopShell, 'app' | 'channels' | 'desktop' | 'dialogs'>;
  readonly host: RuntimeHost;
  readonly locale: () => UiLocale;
  /** Addresses of the pages that may call. */
  readonly trustedUrls: readonly string[];
  readonly getWindow: () => ShellWindow | null;
  readonly isShuttingDown?: () => boolean;

  readonly pairing?: PairingQuestions;
  readonly noteShortcut?: () => ShortcutStatus;
  readonly autostart?: Autostart;
  readonly updates?: Updates;
  readonly legacyCopies?: LegacyCopies;
  /** Sends nothing while the user has not agreed. */
  readonly telemetry?: Pick<Telemetry, 'track'>;
  readonly remoteSettings?: RemoteSettings;
  readonly assistant?: Assistant;
  readonly board?: AgentsBoard;

  /** Present in the demo only. */
  readonly demo?: UiDemo;
  readonly demoPairing?: DemoPairing;
  /** The scripted sweep through the window. */
  readonly uitest?: boolean;
  readonly onRendered?: (report: RenderReport) => void;
  /** In place of the insights that are computed from the runtime. */
  readonly analytics?: Analytics;
  /** In place of the repositories that the runtime knows. */
  readonly repos?: () => readonly RepoInfo[];
  /** In place of the names in the configuration. */
  readonly sourceLabels?: SourceLabels;
  /** The "now" of everything that is computed about recorded days. */
  readonly nowMs?: () => number;
}

/** The waiting questions of one-click pairing. */
export interface PairingQuestions {
  list(): readonly UiPairingRequest[];
  answer(request: string, allow: boolean): PairingAnswer;
}

/** Whether the program starts with the user's session. Neither throws; a failure is a hint in the state. */
export interface Autostart {
  read(): AutostartState;
  write(enabled: boolean): AutostartState;
}

export interface Updates {
  status(): UiUpdateStatus;
  check(): Promise<UiUpdateStatus>;
  /** True when a loaded update is being applied, which ends the program. */
  apply(): boolean;
  setPreview(preview: boolean): Promise<UiUpdateStatus>;
}

export interface LegacyCopies {
  list(): Promise<readonly string[]>;
  /** Moves a copy to the trash if a fresh look still finds it. */
  trash(path: string): Promise<LegacyCopiesAnswer>;
}

/** The insights. They keep finished days until `clear`. */
export interface Analytics {
  compute(request: AnalyticsRequest): Promise<RangeAnalytics>;
  clear(): void;
}

/** The connections of the settings card, apart from those that record. */
export interface RemoteSettings {
  listSshHosts(): Promise<readonly string[]>;
  /** Whether the card may connect: to configured hosts, tested ones and those of the user's SSH configuration. */
  isAllowed(alias: string, configured: readonly string[]): Promise<boolean>;
  test(alias: string, folders: RemoteAgentFolders): Promise<RemoteTestResult>;
  listDir(alias: string, path: string): Promise<RemoteDirListing>;
  suggestRepos(alias: string): Promise<readonly RepoSuggestion[]>;
  checkRoot(alias: string, root: string): Promise<RootCheck>;
  closeAll(): void;
}

/** The board of the coding agents' sessions, read from their files. */
export interface AgentsBoard {
  snapshot(sources: BoardSources): Promise<BoardSnapshot>;
  /** Null for a session that is not on the board any more. */
  detail(id: string): Promise<BoardTaskDetail | null>;
  /** The address that opens a session in its desktop app, or null. */
  openUrl(id: string): string | null;
}

/** The demo's calendar, which only looks paired. */
export interface DemoPairing {
  isPaired(): boolean;
  /** Answers the state it left, or throws why it could not change. */
  setPaired(paired: boolean): boolean;
}

/** What answers each channel. A handler gets the payload as the window sent it, and never the sender. */
export type TrackerHandlers = {
  readonly [Channel in TrackerChannel]: (
    payload: unknown,
  ) => TrackerAnswers[Channel] | Promise<TrackerAnswers[Channel]>;
};

export const NOT_AVAILABLE: BilingualText = { de: 'Das gibt es hier nicht.', en: 'This is not available here.' };
export const NOT_IN_DEMO: BilingualText = { de: 'In der Demo nicht verfügbar.', en: 'Not available in the demo.' };
