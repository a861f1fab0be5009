import { AGENT_FOLDERS } from '../../../shared/agents/agentFolders.js';
import { inQuotes } from '../../../shared/base/text.js';
import { AgentCollector, type AgentScanResult } from '../../agents/agentCollector.js';
import type { AgentOptions } from '../../agents/agentOptions.js';
import { rememberDeletedRange } from '../../agents/deletedRanges.js';
import { CLAUDE_SOURCE } from '../../claude/claudeSource.js';
import { CODEX_SOURCE } from '../../codex/codexSource.js';
import { COPILOT_SOURCE } from '../../copilot/copilotSource.js';
import { throwTranscriptErrors } from '../../errors/sourceFailures.js';
import { SlowListings } from '../deadline.js';
import { expandHome } from '../remoteFolders.js';
import type { RemoteSessionStates } from '../remoteSessions.js';
import { firstStartMs, isFirstStart, isSeedPending, markSeeded, markStarted } from '../remoteState.js';
import type { HostAccess } from './hostAccess.js';

/** The listing of each goes just deep enough to answer everything that its collector asks. */
const AGENTS = {
  claude: { source: CLAUDE_SOURCE, listing: { maxDepth: 6, prunes: ['tool-results'] } },
  codex: { source: CODEX_SOURCE, listing: { maxDepth: 4 } },
  copilot: { source: COPILOT_SOURCE, listing: { maxDepth: 2 } },
} as const;

/** The sessions of one coding agent on a remote host. */
export class AgentPart {
  readonly #slowListings: SlowListings;
  #collector: AgentCollector | null = null;

  constructor(
    private readonly id: keyof typeof AGENTS,
    private readonly host: HostAccess,
    private readonly sessions: RemoteSessionStates,
    private readonly options: Partial<AgentOptions> = {},
  ) {
    this.#slowListings = new SlowListings(host.clock);
  }

  async tick(): Promise<AgentScanResult> {
    const { clock, config, executor, fs, store } = this.host;
    this.#collector ??= await this.#createCollector();
    const collector = this.#collector;
    const { dir } = collector;
    const listing = { ...AGENTS[this.id].listing, includeDirectories: true };
    const { entries, truncated } = await this.#slowListings.list(dir, () => fs.prefetch(dir, listing));
    if (isSeedPending(store, this.id) || (isFirstStart(store, this.id) && !config.importHistory)) {
      await this.#seed(collector);
    }
    const result = await collector.scan();
    executor.throwIfFailed();
    markStarted(store, this.id, clock.now());
    throwTranscriptErrors(this.id, result.errors);
    if (truncated) {
      throw new Error(
        `the listing of ${inQuotes(dir)} was cut at ${entries.length} entries, its folders are read one by one`,
      );
    }
    return result;
  }

  async #createCollector(): Promise<AgentCollector> {
    const { clock, config, fs, store } = this.host;
    const { source } = AGENTS[this.id];
    const folder = {
      claude: config.claude.projectsDir,
      codex: config.codex.sessionsDir,
      copilot: config.copilot.sessionStateDir,
    }[this.id];
    const dir = expandHome(folder ?? AGENT_FOLDERS[this.id], await this.host.home());
    // Also for a host that an earlier version seeded, which remembered nothing.
    const seededMs = config.importHistory ? null : firstStartMs(store, this.id);
    if (seededMs !== null) this.#keepAwayBefore(seededMs);
    const states = this.sessions.cacheOf(config.id, source);
    return new AgentCollector({ store, clock, fs, dir, source, states, options: this.options });
  }

  /** A fork copies old lines into a new transcript, and after a recovery every transcript is read from its start again. */
  #keepAwayBefore(seededMs: number): void {
    rememberDeletedRange(this.host.store, Number.MIN_SAFE_INTEGER, seededMs, AGENTS[this.id].source);
  }

  /** One that fails is repeated in full. One that worked never is: it would skip what came in between. */
  async #seed(collector: AgentCollector): Promise<void> {
    const { clock, executor, store } = this.host;
    // A session that begins while this runs is read.
    const beganMs = clock.now();
    const { errors } = await collector.seedAtEnd();
    executor.throwIfFailed();
    throwTranscriptErrors(this.id, errors);
    store.transaction(() => {
      this.#keepAwayBefore(beganMs);
      markSeeded(store, this.id);
      markStarted(store, this.id, beganMs);
    });
  }
}
