import { mkdirSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { remoteCollectorId } from '../../../core/runtime/remoteHosts.js';
import type { TrackerRuntimeOptions } from '../../../core/runtime/runtimeOptions.js';
import { TrackerRuntime } from '../../../core/runtime/trackerRuntime.js';
import { RemoteShell } from '../../../platform/ssh/remoteShell.js';
import { HOUR_MS, MINUTE_MS } from '../../../shared/base/time.js';
import type { TrackerStatus } from '../../../shared/model/trackerStatus.js';
import { type AtEnd, failureText } from '../checkMode.js';
import { isHealthy, prepareDamagedDatabase, startupOutcome } from './damagedDatabase.js';
import { type FixtureAgent, prepareFixtures, produceFileChanges } from './inputFiles.js';
import { writeAudioCaptureProbe, writeNoteProbe, writeWifiProbe } from './probes.js';
import { profilePaths, SELFTEST_ORIGIN, SELFTEST_REMOTE_ID, selftestConfig } from './profile.js';
import { prepareRepository, type RepositoryOutcome } from './repository.js';
import { questionApi, wifiRowsOf } from './requests.js';

const WATCHED_FILES = 5;
const WATCHED_FILE_GAP_MS = 400;
/** A host that cannot connect must not hold up the others. */
const LONGEST_FORCED_PASS_MS = 30_000;

/** The collectors that the run gives work to, and the rows that it has to become. */
const FED_COLLECTORS = [
  ['git', ['git.commit', 'git.checkout']],
  ['files', ['file.changed']],
  // Their sessions are older than the span that is counted.
  ['claude', []],
  ['codex', []],
  ['copilot', []],
] as const;

const PHASES = {
  claudeFixturesMs: 0,
  corruptionMs: 0,
  startMs: 0,
  gitSetupMs: 0,
  workMs: 0,
  runPendingMs: 0,
  httpMs: 0,
  stopMs: 0,
};

export interface SelftestOptions
  extends Pick<TrackerRuntimeOptions, 'userDataPath' | 'appVersion' | 'platform' | 'parts'> {
  /** The program's folder, which holds the agents' invented sessions. */
  readonly appFolder: string;
  /** How long after the begin of the run the collectors are made to look once more. */
  readonly seconds: number;
}

/** Runs the real runtime on invented work in a temporary profile, and asks its API what it has recorded. */
export async function runSelftest(options: SelftestOptions, atEnd: AtEnd) {
  const findings = await new Selftest(options).run(atEnd);
  const essentials = essentialsOf(findings);
  return { ok: Object.values(essentials).every(Boolean), ...findings, essentials };
}

export type Findings = Awaited<ReturnType<Selftest['run']>>;

/** Only what cannot depend on somebody sitting at the keyboard: a locked screen records neither presence nor windows. */
export function essentialsOf(findings: Findings) {
  const { audioCapture, codex, copilot, countsInStore, durations, http, notes, recovery, remote, wifi } = findings;
  return {
    computerActive: (countsInStore['computer.active'] ?? 0) > 0,
    audioCapture: audioCapture.written && audioCapture.readBack && audioCapture.viaApi > 0,
    apiReachable: http.info === 200 && http.signals === 200 && http.agentSessions === 200,
    foreignOriginRefused: http.foreignOrigin === 403,
    databaseRecovered:
      recovery.detected &&
      recovery.startupKind === 'recovered' &&
      recovery.imported > 0 &&
      recovery.freshDatabaseHealthy,
    contextOnWorker: http.workBlocks === 200 && findings.rangeContext.mode === 'worker',
    codexServed:
      codex.fixturesCopied &&
      http.codexSessionCount === 1 &&
      http.codexSessionsWithRangeUsage === 1 &&
      http.agentUsage === 200 &&
      http.codexUsageModels > 0,
    copilotServed:
      copilot.fixturesCopied &&
      http.copilotSessionCount === 2 &&
      http.copilotSessionsWithCredits === 1 &&
      http.copilotUsageModels > 0,
    wifiServed:
      wifi.probeWritten &&
      wifi.servedByApi > 0 &&
      wifi.explicitStatus === 200 &&
      wifi.explicitServed > 0 &&
      wifi.probeServed &&
      !wifi.inWorkBlocks,
    remoteIsolated:
      remote.infoState === 'error' &&
      remote.connectionError !== null &&
      remote.collectorErrors === 0 &&
      remote.rows === 0 &&
      durations.runPendingMs < LONGEST_FORCED_PASS_MS,
    notesServed: notes.written && notes.served,
  };
}

/** One run. What it can carry on from becomes a line of its errors; everything else rejects it. */
class Selftest {
  readonly #startedMs = Date.now();
  readonly #paths: ReturnType<typeof profilePaths>;
  readonly #errors: string[] = [];
  readonly #notices: string[] = [];
  readonly #durations = { ...PHASES };

  constructor(private readonly options: SelftestOptions) {
    this.#paths = profilePaths(options.userDataPath);
  }

  async run(atEnd: AtEnd) {
    const { seconds, userDataPath } = this.options;
    const errors = this.#errors;
    const { agents, damage } = await this.#prepareProfile();
    const runtime = await this.#timed('startMs', () => this.#startRuntime(atEnd));
    const { token } = runtime.tokens.create(SELFTEST_ORIGIN, 'selftest');
    const work = await this.#timed('workMs', () => this.#produceWork(atEnd));
    const audioProbe = writeAudioCaptureProbe(runtime.store, errors);
    const probeWritten = writeWifiProbe(runtime.store, errors);
    const { id: noteId, ...noteFailure } = writeNoteProbe(runtime.store, errors);

    await wait(Math.max(0, this.#startedMs + seconds * 1000 - Date.now()));
    await this.#timed('runPendingMs', () =>
      runtime.runPendingNow().catch((error: unknown) => errors.push(`runPendingNow: ${failureText(error)}`)),
    );
    const status = runtime.status();
    const api = await this.#timed('httpMs', () => questionApi({ port: status.apiPort, token, noteId }, errors));
    const stored = readStore(runtime, this.#startedMs - HOUR_MS);
    const fed = {
      git: work.git.available,
      files: work.files.created > 0,
      claude: agents.claude.fixturesCopied,
      codex: agents.codex.fixturesCopied,
      copilot: agents.copilot.fixturesCopied,
    };
    errors.push(...unrecordedWork(fed, stored.recent, status));
    const mode = runtime.contextMode;
    await this.#timed('stopMs', () => runtime.stop('quit'));

    return {
      seconds,
      platform: this.options.platform.system,
      databasePath: status.databasePath,
      userDataPath,
      countsInStore: Object.fromEntries(stored.recent),
      countsAllTime: Object.fromEntries(stored.allTime),
      countsFromApi: Object.fromEntries(api.counts),
      http: api.http,
      rangeContext: { mode, contexts: api.contexts },
      collectors: status.collectors,
      windowRowsHaveProcessName: stored.windowRowsHaveProcessName,
      idleSeconds: status.idleSeconds,
      locked: status.locked,
      ...work,
      audioCapture: { ...audioProbe, viaApi: api.audioCaptureRows },
      ...agents,
      wifi: {
        connectedRows: Math.max(0, (stored.recent.get('wifi.connected') ?? 0) - Number(probeWritten)),
        scanRows: stored.recent.get('wifi.scan') ?? 0,
        probeWritten,
        servedByApi: wifiRowsOf(api.counts),
        ...api.wifi,
      },
      notes: { written: noteId !== null, ...api.notes, ...noteFailure },
      durations: { ...this.#durations, totalMs: Date.now() - this.#startedMs },
      recovery: {
        ...damage,
        ...startupOutcome(runtime.storeStartup),
        // Only a closed store has written its log back.
        freshDatabaseHealthy: isHealthy(this.#paths.database),
        notices: this.#notices,
      },
      remote: { infoState: api.remoteState, ...remoteErrors(status), rows: stored.remoteRows },
      errors,
    };
  }

  async #prepareProfile() {
    const { database, repos, watched } = this.#paths;
    for (const folder of [watched, repos]) mkdirSync(folder, { recursive: true });
    const agents = {
      claude: await this.#timed('claudeFixturesMs', () => this.#copyFixtures('claude')),
      codex: this.#copyFixtures('codex'),
      copilot: this.#copyFixtures('copilot'),
    };
    return { agents, damage: await this.#timed('corruptionMs', () => prepareDamagedDatabase(database, this.#errors)) };
  }

  #copyFixtures(agent: FixtureAgent) {
    const outcome = prepareFixtures(this.options.appFolder, agent, this.#paths[agent]);
    if (!outcome.fixturesCopied) this.#errors.push(`${agent} fixtures: ${outcome.detail}`);
    return outcome;
  }

  async #startRuntime(atEnd: AtEnd): Promise<TrackerRuntime> {
    const { appVersion, parts = {}, platform, userDataPath } = this.options;
    const runtime = await TrackerRuntime.create({
      userDataPath,
      config: selftestConfig(userDataPath),
      appVersion,
      parts,
      // Without a client the host fails at once, and nothing reaches the network.
      platform: {
        ...platform,
        createRemoteShell: (alias) => new RemoteShell({ alias, sshPath: this.#paths.missingSsh }),
      },
      onStoreProblem: ({ kind, title }) => this.#notices.push(`${kind}: ${title}`),
    });
    atEnd(() => runtime.stop('quit'));
    runtime.start();
    await runtime.whenServing();
    return runtime;
  }

  /** What the collectors have to notice, now that they run. */
  async #produceWork(atEnd: AtEnd) {
    let preparing: Promise<RepositoryOutcome> | undefined;
    // A git that outlives the run would make its folders anew.
    atEnd(() => preparing);
    preparing = this.#timed('gitSetupMs', () => prepareRepository(this.#paths.repos));
    const git = await preparing;
    if (!git.available) this.#errors.push(`git: ${git.detail}`);
    const created = await produceFileChanges(this.#paths.watched, WATCHED_FILES, WATCHED_FILE_GAP_MS);
    return { git, files: { created } };
  }

  async #timed<T>(phase: keyof typeof PHASES, step: () => T | Promise<T>): Promise<T> {
    const sinceMs = Date.now();
    const result = await step();
    this.#durations[phase] = Date.now() - sinceMs;
    return result;
  }
}

function readStore(runtime: TrackerRuntime, fromMs: number) {
  const toMs = Date.now() + MINUTE_MS;
  const windows = runtime.store.queryRange({ fromMs, toMs, types: ['window.active'] });
  return {
    recent: runtime.countsInRange(fromMs, toMs),
    allTime: runtime.countsInRange(0, toMs),
    windowRowsHaveProcessName: windows.some(({ data }) => Boolean(data['ProcessName'])),
    remoteRows: runtime.store.count(SELFTEST_REMOTE_ID),
  };
}

/** One line for each thing that a collector failed at, of those whose work could be prepared. */
function unrecordedWork(
  fed: Readonly<Record<(typeof FED_COLLECTORS)[number][0], boolean>>,
  counts: ReadonlyMap<string, number>,
  { errors }: TrackerStatus,
): string[] {
  return FED_COLLECTORS.filter(([id]) => fed[id]).flatMap(([id, types]) => [
    ...types.filter((type) => !counts.get(type)).map((type) => `collector ${id}: no ${type} was stored`),
    ...errors.filter(({ collector }) => collector === id).map(({ code }) => `collector ${id}: ${code}`),
  ]);
}

/** A broken connection has to be one error of the host, and none of its collectors. */
function remoteErrors({ errors }: TrackerStatus) {
  const host = remoteCollectorId(SELFTEST_REMOTE_ID);
  return {
    connectionError: errors.find(({ collector }) => collector === host)?.code ?? null,
    collectorErrors: errors.filter(({ collector }) => collector.startsWith(`${host}:`)).length,
  };
}
