import type { AgentUsageDimension, AgentUsageReport } from '../agents/usage.js';
import type { DayRange, RangeAnalytics } from '../analytics/rangeAnalytics.js';
import type { RemoteHost } from '../config/remoteHosts.js';
import type { ColourSettings, TrackerConfig } from '../config/schema.js';
import type { RemoteHostStatus } from '../model/trackerStatus.js';
import type { BoardSnapshot, BoardTaskDetail } from '../taskboard/board.js';
import type { TopicBlocksOutline } from '../topics/topic.js';
import type {
  BrainAnswer,
  BrainProposal,
  BrainResult,
  BrainSettingsChange,
  BrainSettingsView,
  ProposalTopic,
} from './assistant.js';
import type {
  DataCount,
  DeleteRequest,
  DeletionReport,
  LegacyCopiesAnswer,
  UiDataInfo,
  UiUpdateStatus,
} from './data.js';
import type { UiDay, UiNote } from './day.js';
import type { ApiChange, OriginRemoved, PairingAnswer, TokenCreated, UiPairing, UiPairingRequest } from './pairing.js';
import type {
  RemoteAgentFolders,
  RemoteDirListing,
  RemoteHostRemoved,
  RemoteTestResult,
  RepoSuggestion,
  RootCheck,
} from './remote.js';
import type {
  AutostartState,
  DemoDisplay,
  IpcAnswer,
  RenderReport,
  UiBootstrap,
  UiLocale,
  UiStatus,
  UiTab,
} from './status.js';

/** A half-open range of epoch milliseconds. */
export interface MsRange {
  readonly fromMs: number;
  readonly toMs: number;
}

export interface AgentUsageRequest {
  readonly ranges: readonly MsRange[];
  readonly groupBy: readonly AgentUsageDimension[];
}

export interface AnalyticsRequest extends DayRange {
  /** Computes finished days again. */
  readonly refresh?: boolean;
}

export interface DayActiveTime {
  readonly dayKey: string;
  readonly activeMs: number;
}

/** An application of today, for the settings' exclusion with one click. */
export interface UiProcessName {
  readonly name: string;
  /** Stretches in front. */
  readonly segments: number;
  readonly totalMs: number;
  /** It was only ever recorded blacked out. */
  readonly redacted: boolean;
}

export interface ConfigIssue {
  /** Keys from the root of the configuration, joined by dots; empty for the form as a whole. */
  readonly path: string;
  readonly message: string;
}

export type ConfigSaveAnswer =
  | {
      readonly ok: true;
      readonly config: TrackerConfig;
      readonly status: UiStatus;
      readonly restarted: boolean;
      /** Saved, but not all of it works yet. */
      readonly warning?: string;
    }
  | { readonly ok: false; readonly issues: readonly ConfigIssue[] };

export interface TelemetryConsent {
  readonly enabled: boolean;
  /** The question was answered. */
  readonly asked: boolean;
}

export interface ShortcutStatus {
  readonly accelerator: string;
  /** `ungranted`: the desktop, or its user, has yet to grant the keys, or said no. */
  readonly state: 'off' | 'registered' | 'ungranted' | 'taken' | 'invalid';
}

/** The fields of a note that the day view can change. */
export type NotePatch = Partial<Pick<UiNote, 'text' | 'time' | 'endMs' | 'noEnd' | 'workspace'>>;

/**
 * What the main process answers on each channel of the main window, in the order of registration. A request that the
 * main process refuses, or an unforeseen failure, rejects.
 */
export interface TrackerAnswers {
  'tracker:bootstrap': UiBootstrap;
  'tracker:status': UiStatus;
  'tracker:day': UiDay;
  'tracker:agent-usage': AgentUsageReport;
  'tracker:active-days': readonly DayActiveTime[];
  'tracker:analytics': RangeAnalytics;
  'tracker:topic-blocks': TopicBlocksOutline;
  'tracker:pairing': UiPairing;
  'tracker:pairing-answer': PairingAnswer;
  'tracker:pairing-open-calendar': string;
  'tracker:token-create': IpcAnswer<TokenCreated>;
  'tracker:demo-paired': IpcAnswer<{ readonly paired: boolean }>;
  'tracker:token-revoke': IpcAnswer<UiPairing>;
  'tracker:origin-add': IpcAnswer<UiPairing>;
  'tracker:api-set': IpcAnswer<UiPairing>;
  'tracker:origin-remove': IpcAnswer<OriginRemoved>;
  'tracker:config-get': TrackerConfig;
  'tracker:locale': UiLocale;
  'tracker:colours-save': IpcAnswer<ColourSettings>;
  'tracker:config-save': ConfigSaveAnswer;
  'tracker:pick-folder': readonly string[];
  'tracker:process-names': readonly UiProcessName[];
  'tracker:autostart-set': AutostartState;
  'tracker:telemetry-consent': IpcAnswer<TelemetryConsent>;
  'tracker:data-info': UiDataInfo;
  'tracker:data-count': IpcAnswer<DataCount>;
  'tracker:data-delete': IpcAnswer<DeletionReport>;
  'tracker:data-folder-open': undefined;
  'tracker:update-status': UiUpdateStatus;
  'tracker:update-check': UiUpdateStatus;
  'tracker:update-apply': boolean;
  'tracker:update-preview': UiUpdateStatus;
  'tracker:licenses-open': string;
  'tracker:legacy-copies': LegacyCopiesAnswer;
  'tracker:legacy-copy-trash': LegacyCopiesAnswer;
  'tracker:website-open': string;
  'tracker:calendar-open': string;
  'tracker:pause': UiStatus;
  'tracker:resume': UiStatus;
  'remote:listSshHosts': readonly string[];
  'remote:newHost': IpcAnswer<RemoteHost>;
  'remote:test': IpcAnswer<RemoteTestResult>;
  'remote:listDir': IpcAnswer<RemoteDirListing>;
  'remote:suggestRepos': IpcAnswer<readonly RepoSuggestion[]>;
  'remote:checkRoot': IpcAnswer<RootCheck>;
  'remote:status': readonly RemoteHostStatus[];
  'remote:remove': IpcAnswer<RemoteHostRemoved>;
  'brain:get': BrainSettingsView;
  'brain:save': IpcAnswer<BrainSettingsView>;
  'brain:models': IpcAnswer<readonly string[]>;
  'taskboard:list': BoardSnapshot;
  'taskboard:detail': IpcAnswer<BoardTaskDetail>;
  'taskboard:open': string;
  'brain:cancel': undefined;
  'brain:propose': BrainResult<BrainProposal>;
  'brain:ask': BrainResult<BrainAnswer>;
  'tracker:clipboard-write': boolean;
  'tracker:note-update': IpcAnswer<UiNote>;
  'tracker:note-delete': IpcAnswer<true>;
  'tracker:note-shortcut': ShortcutStatus;
}

export type TrackerChannel = keyof TrackerAnswers;

type Answer<Channel extends TrackerChannel> = Promise<TrackerAnswers[Channel]>;

/** A listener, or null for none. A setter replaces the listener before. */
type Listener<Args extends readonly unknown[]> = ((...args: Args) => void) | null;

/**
 * `tracker`, the bridge object of the main window. A day is named by its key, `YYYY-MM-DD`. The functions that open
 * something outside the program answer an empty text, or why it did not open.
 */
export interface TrackerApi {
  bootstrap(): Answer<'tracker:bootstrap'>;
  getStatus(): Answer<'tracker:status'>;

  getDay(dayKey: string): Answer<'tracker:day'>;
  getActiveDays(dayKeys: readonly string[]): Answer<'tracker:active-days'>;
  getAgentUsage(request: AgentUsageRequest): Answer<'tracker:agent-usage'>;
  getAnalytics(request: AnalyticsRequest): Answer<'tracker:analytics'>;
  getTopicBlocks(dayKey: string): Answer<'tracker:topic-blocks'>;

  getPairing(): Answer<'tracker:pairing'>;
  /** Without a label the token is named after the day. */
  createToken(origin: string, label?: string | null): Answer<'tracker:token-create'>;
  revokeToken(id: string): Answer<'tracker:token-revoke'>;
  answerPairing(request: string, allow: boolean): Answer<'tracker:pairing-answer'>;
  openCalendarToPair(): Answer<'tracker:pairing-open-calendar'>;
  /** Without an argument it only asks. */
  setDemoPaired(paired?: boolean): Answer<'tracker:demo-paired'>;
  addOrigin(origin: string): Answer<'tracker:origin-add'>;
  removeOrigin(origin: string): Answer<'tracker:origin-remove'>;
  setApi(change: ApiChange): Answer<'tracker:api-set'>;

  getConfig(): Answer<'tracker:config-get'>;
  getLocale(): Answer<'tracker:locale'>;
  /** Takes the whole configuration; `api` and `telemetry` keep their running values. */
  saveConfig(config: unknown): Answer<'tracker:config-save'>;
  saveColours(colours: ColourSettings): Answer<'tracker:colours-save'>;
  pickFolder(): Answer<'tracker:pick-folder'>;
  getProcessNamesToday(): Answer<'tracker:process-names'>;
  setAutostart(enabled: boolean): Answer<'tracker:autostart-set'>;
  setTelemetryConsent(enabled: boolean): Answer<'tracker:telemetry-consent'>;

  getDataInfo(): Answer<'tracker:data-info'>;
  countData(request: DeleteRequest): Answer<'tracker:data-count'>;
  deleteData(request: DeleteRequest): Answer<'tracker:data-delete'>;
  openDataFolder(): Answer<'tracker:data-folder-open'>;
  openLicenses(): Answer<'tracker:licenses-open'>;
  openWebsite(): Answer<'tracker:website-open'>;
  /** Opens the paired calendar on that day. */
  openCalendar(dayKey: string): Answer<'tracker:calendar-open'>;
  getLegacyCopies(): Answer<'tracker:legacy-copies'>;
  trashLegacyCopy(path: string): Answer<'tracker:legacy-copy-trash'>;
  getUpdateStatus(): Answer<'tracker:update-status'>;
  /** Answers when the look has ended, a download included. */
  checkForUpdates(): Answer<'tracker:update-check'>;
  applyUpdate(): Answer<'tracker:update-apply'>;
  setUpdatePreview(preview: boolean): Answer<'tracker:update-preview'>;

  /** Null pauses until resumed. */
  pause(minutes: number | null): Answer<'tracker:pause'>;
  resume(): Answer<'tracker:resume'>;
  /** Rejects when the clipboard did not take the text. */
  copyToClipboard(text: string): Promise<void>;
  getNoteShortcut(): Answer<'tracker:note-shortcut'>;
  updateNote(id: string, patch: NotePatch): Answer<'tracker:note-update'>;
  deleteNote(id: string): Answer<'tracker:note-delete'>;

  listSshHosts(): Answer<'remote:listSshHosts'>;
  /** Builds the record of a new host; the settings form saves it. */
  newRemoteHost(
    alias: string,
    label?: string,
    existingIds?: readonly string[],
    importHistory?: boolean,
  ): Answer<'remote:newHost'>;
  testRemote(
    alias: string,
    claudeProjectsDir?: RemoteAgentFolders['claudeProjectsDir'],
    codexSessionsDir?: RemoteAgentFolders['codexSessionsDir'],
    copilotSessionStateDir?: RemoteAgentFolders['copilotSessionStateDir'],
  ): Answer<'remote:test'>;
  /** Starts in the home folder when no path is given. */
  listRemoteDir(alias: string, path?: string): Answer<'remote:listDir'>;
  suggestRemoteRepos(alias: string): Answer<'remote:suggestRepos'>;
  checkRemoteRoot(alias: string, path: string): Answer<'remote:checkRoot'>;
  getRemoteStatus(): Answer<'remote:status'>;
  removeRemoteHost(id: string, deleteData: boolean): Answer<'remote:remove'>;

  getBrainSettings(): Answer<'brain:get'>;
  saveBrainSettings(change: BrainSettingsChange): Answer<'brain:save'>;
  listBrainModels(): Answer<'brain:models'>;
  proposeWithBrain(dayKey: string, topics?: readonly ProposalTopic[]): Answer<'brain:propose'>;
  askBrain(question: string, fromDayKey: string, toDayKey: string): Answer<'brain:ask'>;
  cancelBrain(): Answer<'brain:cancel'>;

  getAgentBoard(): Answer<'taskboard:list'>;
  getAgentBoardTask(id: string): Answer<'taskboard:detail'>;
  openAgentBoardTask(id: string): Answer<'taskboard:open'>;

  /** Tells the sweep through the window what an area drew. */
  reportRendered(report: RenderReport): void;

  onStatus(listener: Listener<[status: UiStatus]>): void;
  /** Another window asks for an area. A wish that nobody heard is handed over once. */
  onSelectTab(listener: Listener<[tab: UiTab]>): void;
  /** The note window saved or ended a note. */
  onNotesChanged(listener: Listener<[]>): void;
  onUpdateStatus(listener: Listener<[status: UiUpdateStatus]>): void;
  onDemoPaired(listener: Listener<[paired: boolean]>): void;
  onDemoDisplay(listener: Listener<[display: DemoDisplay]>): void;
  /** Whether anybody can see the window. Hands over the last known value at once. */
  onWindowVisibility(listener: Listener<[visible: boolean]>): void;
  /** Hands over the last known list at once. */
  onPairingRequests(listener: Listener<[requests: readonly UiPairingRequest[]]>): void;
}
