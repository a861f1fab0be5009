import type { UiUpdateStatus } from '../shared/bridge/data.js';
import type { UiPairingRequest } from '../shared/bridge/pairing.js';
import type { DemoDisplay, UiStatus, UiTab } from '../shared/bridge/status.js';
import type { TrackerAnswers, TrackerApi, TrackerChannel } from '../shared/bridge/trackerApi.js';
import { isPlainObject } from '../shared/model/validation.js';
import { listenerSlot, readBoolean, readList } from './listenerSlot.js';
import { connect, expose } from './transport.js';

const { request, report, onPush } = connect();

const ask = <Channel extends TrackerChannel>(channel: Channel, payload?: unknown) =>
  request(channel, payload) as Promise<TrackerAnswers[Channel]>;

const tracker: TrackerApi = {
  bootstrap: () => ask('tracker:bootstrap'),
  getStatus: () => ask('tracker:status'),
  getDay: (dayKey) => ask('tracker:day', { dayKey }),
  getActiveDays: (dayKeys) => ask('tracker:active-days', { dayKeys }),
  getAgentUsage: (usage) => ask('tracker:agent-usage', usage),
  getAnalytics: (range) => ask('tracker:analytics', range),
  getTopicBlocks: (dayKey) => ask('tracker:topic-blocks', { dayKey }),

  getPairing: () => ask('tracker:pairing'),
  createToken: (origin, label) => ask('tracker:token-create', { origin, label }),
  revokeToken: (id) => ask('tracker:token-revoke', { id }),
  answerPairing: (question, allow) => ask('tracker:pairing-answer', { request: question, allow }),
  openCalendarToPair: () => ask('tracker:pairing-open-calendar'),
  setDemoPaired: (paired) => ask('tracker:demo-paired', { paired }),
  addOrigin: (origin) => ask('tracker:origin-add', { origin }),
  removeOrigin: (origin) => ask('tracker:origin-remove', { origin }),
  setApi: (change) => ask('tracker:api-set', change),

  getConfig: () => ask('tracker:config-get'),
  getLocale: () => ask('tracker:locale'),
  saveConfig: (config) => ask('tracker:config-save', { config }),
  saveColours: (colours) => ask('tracker:colours-save', { colours }),
  pickFolder: () => ask('tracker:pick-folder'),
  getProcessNamesToday: () => ask('tracker:process-names'),
  setAutostart: (enabled) => ask('tracker:autostart-set', { enabled }),
  setTelemetryConsent: (enabled) => ask('tracker:telemetry-consent', { enabled }),

  getDataInfo: () => ask('tracker:data-info'),
  countData: (scope) => ask('tracker:data-count', scope),
  deleteData: (scope) => ask('tracker:data-delete', scope),
  openDataFolder: () => ask('tracker:data-folder-open'),
  openLicenses: () => ask('tracker:licenses-open'),
  openWebsite: () => ask('tracker:website-open'),
  openCalendar: (dayKey) => ask('tracker:calendar-open', { dayKey }),
  getLegacyCopies: () => ask('tracker:legacy-copies'),
  trashLegacyCopy: (path) => ask('tracker:legacy-copy-trash', { path }),
  getUpdateStatus: () => ask('tracker:update-status'),
  checkForUpdates: () => ask('tracker:update-check'),
  applyUpdate: () => ask('tracker:update-apply'),
  setUpdatePreview: (preview) => ask('tracker:update-preview', { preview }),

  pause: (minutes) => ask('tracker:pause', { minutes }),
  resume: () => ask('tracker:resume'),
  copyToClipboard: async (text) => {
    if (!(await ask('tracker:clipboard-write', { text }))) throw new Error('The clipboard did not take the text.');
  },
  getNoteShortcut: () => ask('tracker:note-shortcut'),
  updateNote: (id, patch) => ask('tracker:note-update', { id, patch }),
  deleteNote: (id) => ask('tracker:note-delete', { id }),

  listSshHosts: () => ask('remote:listSshHosts'),
  newRemoteHost: (alias, label, existingIds, importHistory) =>
    ask('remote:newHost', { alias, label, existingIds, importHistory }),
  testRemote: (alias, claudeProjectsDir, codexSessionsDir, copilotSessionStateDir) =>
    ask('remote:test', { alias, claudeProjectsDir, codexSessionsDir, copilotSessionStateDir }),
  listRemoteDir: (alias, path) => ask('remote:listDir', { alias, path }),
  suggestRemoteRepos: (alias) => ask('remote:suggestRepos', { alias }),
  checkRemoteRoot: (alias, path) => ask('remote:checkRoot', { alias, path }),
  getRemoteStatus: () => ask('remote:status'),
  removeRemoteHost: (id, deleteData) => ask('remote:remove', { id, deleteData }),

  getBrainSettings: () => ask('brain:get'),
  saveBrainSettings: (change) => ask('brain:save', change),
  listBrainModels: () => ask('brain:models'),
  proposeWithBrain: (dayKey, topics) => ask('brain:propose', { dayKey, topics }),
  askBrain: (question, fromDayKey, toDayKey) => ask('brain:ask', { question, fromDayKey, toDayKey }),
  cancelBrain: () => ask('brain:cancel'),

  getAgentBoard: () => ask('taskboard:list'),
  getAgentBoardTask: (id) => ask('taskboard:detail', { id }),
  openAgentBoardTask: (id) => ask('taskboard:open', { id }),

  reportRendered: (rendered) => report('tracker:rendered', rendered),

  onStatus: listenerSlot(onPush, { channel: 'tracker:status-changed', read: (status) => [status as UiStatus] }),
  // The page is loaded when the window first opens: the wish of the tray menu that opened it comes before any listener.
  onSelectTab: listenerSlot(onPush, {
    channel: 'tracker:select-tab',
    read: (tab) => [tab as UiTab],
    keep: 'unheard',
  }),
  onNotesChanged: listenerSlot(onPush, { channel: 'tracker:notes-changed', read: () => [] }),
  onUpdateStatus: listenerSlot(onPush, {
    channel: 'tracker:update-changed',
    read: (status) => [status as UiUpdateStatus],
  }),
  onDemoPaired: listenerSlot(onPush, { channel: 'tracker:demo-paired-changed', read: readBoolean }),
  onDemoDisplay: listenerSlot(onPush, { channel: 'tracker:demo-display-changed', read: readDemoDisplay }),
  onWindowVisibility: listenerSlot(onPush, {
    channel: 'tracker:window-visibility',
    read: readBoolean,
    keep: 'last',
  }),
  onPairingRequests: listenerSlot(onPush, {
    channel: 'tracker:pairing-requests-changed',
    read: readList<UiPairingRequest>,
    keep: 'last',
  }),
};

expose('tracker', tracker);

function readDemoDisplay(payload: unknown): [DemoDisplay] | null {
  if (!isPlainObject(payload)) return null;
  const { badge, bar } = payload;
  return typeof badge === 'boolean' && typeof bar === 'boolean' ? [{ badge, bar }] : null;
}
