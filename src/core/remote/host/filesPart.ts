import { inQuotes } from '../../../shared/base/text.js';
import { isDeletedAt } from '../../agents/deletedRanges.js';
import type { FileChangeAggregatorOptions } from '../../files/fileChangeAggregator.js';
import type { FileChangeEvent } from '../../providers/ports.js';
import type { SignalStore } from '../../store/contract.js';
import { RemoteFilePoller, type RemoteFilesPollResult } from '../files/filePoller.js';
import { writeFileChanges } from '../files/writeFileChanges.js';
import { expandedIncludeFolders } from '../remoteFolders.js';
import { isSeedPending, markSeeded, readDeletedPauses } from '../remoteState.js';
import type { HostAccess } from './hostAccess.js';

/** The changed files of a remote host. */
export class FilesPart {
  #poller: RemoteFilePoller | null = null;

  constructor(
    private readonly host: HostAccess,
    private readonly buckets: Omit<FileChangeAggregatorOptions, 'store'>,
    /** Has the pauses, which are rows of this machine. */
    private readonly observations: Pick<SignalStore, 'queryRange'>,
  ) {}

  /** What was found is written, also when it then rejects for the folders that could not be read in full. */
  async tick(): Promise<RemoteFilesPollResult> {
    const { store } = this.host;
    this.#poller ??= await this.#createPoller();
    if (isSeedPending(store, 'files')) {
      this.#poller.reseed();
      markSeeded(store, 'files');
    }
    const result = await this.#poller.poll((events) =>
      writeFileChanges(this.#outsidePauses(events), { ...this.buckets, store }),
    );
    const problems = problemsOf(result);
    if (problems.length > 0) throw new Error(problems.join('; '));
    return result;
  }

  /** A listing finds whatever changed since the last one, also while the user had paused the recording. */
  #outsidePauses(events: readonly FileChangeEvent[]): FileChangeEvent[] {
    const times = events.map(({ atMs }) => Math.floor(atMs));
    const range = { fromMs: Math.min(...times), toMs: Math.max(...times) + 1 };
    const pauses = this.observations.queryRange({ ...range, types: ['tracker.paused'] });
    const isPausedAt = (atMs: number) =>
      pauses.some(({ beginMs, endMs }) => beginMs <= atMs && atMs < (endMs ?? beginMs));
    const deleted = readDeletedPauses(this.host.store);
    return events.filter(({ atMs }) => !isPausedAt(atMs) && !isDeletedAt(deleted, atMs));
  }

  async #createPoller(): Promise<RemoteFilePoller> {
    const { clock, config, executor, store } = this.host;
    const roots = expandedIncludeFolders(config.files.includeFolders, await this.host.home());
    return new RemoteFilePoller({ executor, store, clock, roots, excludeGlobs: config.files.excludeGlobs });
  }
}

function problemsOf({ missing, truncated, tooSlow }: RemoteFilesPollResult): string[] {
  const problems: string[] = [];
  if (missing.length > 0) problems.push(`folder not found on the machine: ${missing.map(inQuotes).join(', ')}`);
  if (truncated.length > 0) {
    problems.push(
      `more changed files than one poll reads in ${truncated.map(inQuotes).join(', ')}, the rest was skipped`,
    );
  }
  return [...problems, ...tooSlow];
}
