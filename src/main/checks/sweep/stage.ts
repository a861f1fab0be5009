import path from 'node:path';
import { createAssistant } from '../../../core/brain/assistant.js';
import { DisplaySettings } from '../../../core/config/displaySettings.js';
import { toUiStatus } from '../../../core/ipc/uiStatus.js';
import { PairingRequests } from '../../../core/pairing/pairingRequests.js';
import { RemoteSettingsService } from '../../../core/remote/settings/remoteSettingsService.js';
import { startOfLocalDay } from '../../../shared/attribution/localDays.js';
import { HOUR_MS } from '../../../shared/base/time.js';
import type { UiLocale } from '../../../shared/bridge/status.js';
import type { Clock } from '../../../shared/model/clock.js';
import type { DesktopShell, WindowEvents } from '../../../shell/contract.js';
import { BUILT, bridgeFile, PAGES_FOLDER } from '../../builtFiles.js';
import { registerIpcHandlers } from '../../channels/registerIpcHandlers.js';
import { TrackerWindow, UI_INDEX_URL } from '../../mainWindow.js';
import { PairingPrompt } from '../../pairingPrompt.js';
import { RuntimeHost } from '../../runtimeHost.js';
import { type AtEnd, failureText } from '../checkMode.js';
import { freeLoopbackPort } from '../loopback.js';
import { FIXTURE_TOKEN_LABEL, PAIRING_TEST_ORIGIN } from './constants.js';
import { PageScripts } from './pageScripts.js';
import { QUIET_MACHINE, UITEST_SYSTEM_LOCALE, uitestConfig, zoneAtNoon } from './pretence.js';
import { RenderReports } from './renderReports.js';
import { FIXTURE_REMOTE_SOURCE, FIXTURE_REPOS } from './syntheticDay/facts.js';
import { type FixtureNotes, type Seeded, seedFixtureNotes, seedSyntheticDay } from './syntheticDay/seed.js';

/** What is really recorded during a run falls into the evening of the synthetic day, where it moves no axis. */
const RUN_BEGINS_MS = 18 * HOUR_MS;

/** The real program around the synthetic day: its runtime, its channels and its windows, which no screen shows. */
export interface Stage extends Recording, Seeds {
  readonly mainWindow: TrackerWindow;
  readonly prompt: PairingPrompt;
  readonly pageScripts: PageScripts;
  readonly reports: RenderReports;
  /** Every failed check, in the order in which they arose. */
  readonly errors: string[];
  /** The errors and warnings in the console of any window. */
  readonly consoleProblems: string[];
  readonly durations: Map<string, number>;
  /** Settles when nothing writes into the folder any more. */
  close(): Promise<void>;
}

interface Recording {
  readonly shell: DesktopShell;
  readonly host: RuntimeHost;
  readonly pairingRequests: PairingRequests;
  /** Begins at 18:00 of the synthetic day, which is today. */
  readonly clock: Clock;
  readonly dayStartMs: number;
  readonly locale: () => UiLocale;
}

interface Seeds {
  /** Empty when the day could not be written. */
  readonly seeded: Seeded;
  readonly fixtureNotes: FixtureNotes | null;
  readonly fixtureTokenId: string | null;
}

/** The main window is still to be shown. Puts this process into a time zone and a language of its own. */
export async function openStage(shell: DesktopShell, userDataPath: string, atEnd: AtEnd): Promise<Stage> {
  const errors: string[] = [];
  const consoleProblems: string[] = [];
  const durations = new Map<string, number>();
  const recording = await timed(durations, 'startMs', () => startRecording(shell, userDataPath));
  const { host, clock, locale } = recording;
  const undo: (() => void)[] = [];
  const close = async () => {
    for (const step of undo.splice(0).reverse()) step();
    await Promise.all([host.stop('quit'), shell.windows.close()]);
  };
  atEnd(close);
  const seeds = await timed(durations, 'seedMs', () => seed(recording, errors));

  shell.pages.serve(PAGES_FOLDER);
  const mainWindow = new TrackerWindow({
    shell,
    bridge: bridgeFile('tracker'),
    headless: true,
    onConsoleMessage: consoleListener(consoleProblems),
    onGone: (reason) => errors.push(`renderer: ${reason}`),
  });
  undo.push(() => mainWindow.destroy());
  undo.push(host.onStatusChange(() => mainWindow.send('tracker:status-changed', toUiStatus(host.status()))));

  const prompt = new PairingPrompt({
    shell,
    requests: recording.pairingRequests,
    clock,
    bridge: bridgeFile('pairing'),
    getLocale: locale,
    headless: true,
    sendToMainWindow: (questions) => mainWindow.send('tracker:pairing-requests-changed', questions),
    onConsoleMessage: consoleListener(consoleProblems, 'pairing prompt '),
  });
  undo.push(prompt.start());

  const reports = new RenderReports();
  undo.push(
    registerIpcHandlers({
      shell,
      host,
      locale,
      trustedUrls: [UI_INDEX_URL],
      getWindow: () => mainWindow.window,
      uitest: true,
      onRendered: (report) => reports.take(report),
      pairing: prompt,
      assistant: createAssistant(userDataPath, shell.secrets),
      // Without one, nobody would be asked about usage data.
      telemetry: { track() {} },
      remoteSettings: new RemoteSettingsService({
        listSshHosts: async () => [],
        createShell: QUIET_MACHINE.createRemoteShell,
      }),
      nowMs: () => clock.now(),
      repos: () => FIXTURE_REPOS,
      sourceLabels: (id) => (id === FIXTURE_REMOTE_SOURCE.id ? FIXTURE_REMOTE_SOURCE.label : undefined),
    }),
  );
  const pageScripts = new PageScripts(path.join(BUILT, 'bridge', 'sweepScripts.js'));
  return {
    ...recording,
    ...seeds,
    mainWindow,
    prompt,
    pageScripts,
    reports,
    errors,
    consoleProblems,
    durations,
    close,
  };
}

/** Keeps the errors and warnings of a window's console. */
export function consoleListener(problems: string[], prefix = ''): WindowEvents['console'] {
  return (level, text, line, source) => {
    if (level !== 'info') problems.push(`${prefix}${level}: ${text} (${source}:${line})`);
  };
}

/** Adds the time that the work took to that of the name. */
export async function timed<Result>(
  durations: Map<string, number>,
  name: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const beginMs = performance.now();
  const result = await work();
  durations.set(name, (durations.get(name) ?? 0) + Math.round(performance.now() - beginMs));
  return result;
}

async function startRecording(shell: DesktopShell, userDataPath: string): Promise<Recording> {
  const startedMs = Date.now();
  const zone = zoneAtNoon(startedMs);
  process.env['TZ'] = zone;
  shell.windows.setTimeZone(zone);
  const dayStartMs = startOfLocalDay(startedMs);
  const clock = { now: () => dayStartMs + RUN_BEGINS_MS + Date.now() - startedMs };

  // A real port, because no save of the settings accepts 0.
  const config = uitestConfig(userDataPath, await freeLoopbackPort());
  const display = new DisplaySettings(shell.look);
  display.applyUiSettings(config, UITEST_SYSTEM_LOCALE);
  const pairingRequests: PairingRequests = new PairingRequests({
    clock,
    createToken: (origin, label) => {
      const { record, token } = host.tokens.create(origin, label);
      return { id: record.id, token };
    },
    revokeToken: (id) => host.tokens.revoke(id),
  });
  const host: RuntimeHost = await RuntimeHost.create({
    userDataPath,
    config,
    appVersion: shell.app.version,
    platform: { ...QUIET_MACHINE, system: shell.app.platform },
    clock,
    pairing: pairingRequests,
    onConfigApplied: (applied) => display.applyUiSettings(applied, UITEST_SYSTEM_LOCALE),
  });
  return { shell, host, pairingRequests, clock, dayStartMs, locale: () => display.currentUiLocale() };
}

/** What cannot be written is a line, and the run goes on without it. */
async function seed({ host, dayStartMs }: Recording, errors: string[]): Promise<Seeds> {
  let seeded: Seeded = {};
  let fixtureNotes: FixtureNotes | null = null;
  let fixtureTokenId: string | null = null;
  try {
    await host.use(({ store }) => {
      seeded = seedSyntheticDay(store, { dayStartMs });
      fixtureNotes = seedFixtureNotes(store, { dayStartMs });
    });
  } catch (error) {
    errors.push(`seed: ${failureText(error)}`);
  }
  try {
    fixtureTokenId = host.tokens.create(PAIRING_TEST_ORIGIN, FIXTURE_TOKEN_LABEL).record.id;
  } catch (error) {
    errors.push(`token: ${failureText(error)}`);
  }
  return { seeded, fixtureNotes, fixtureTokenId };
}
