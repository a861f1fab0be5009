import type { TrackerConfig } from '../../shared/config/schema.js';
import type { TrackedFolder } from '../../shared/day/fileForest.js';
import type { Clock } from '../../shared/model/clock.js';
import { dayViewSettings } from '../config/dayViewSettings.js';
import { tokenProof } from '../http/bearerTokens.js';
import type { RouterDeps } from '../http/routerDeps.js';
import type { TokenFileStore } from '../http/tokenFileStore.js';
import type { PairingRequests } from '../pairing/pairingRequests.js';
import type { NoteStore, SignalStore } from '../store/contract.js';

type Source<Name extends keyof RouterDeps> = NonNullable<RouterDeps[Name]>;

/** What the API asks of a runtime. */
interface ServedRuntime {
  readonly store: SignalStore & NoteStore;
  readonly config: TrackerConfig;
  readonly apiPort: number | null;
  readonly tokens: TokenFileStore;
  readonly trackedFoldersOverride: readonly TrackedFolder[] | undefined;
  readonly info: Source<'info'>;
  readonly agentSessions: Source<'agentSessions'>;
  readonly agentUsageBySource: Source<'agentUsage'>;
  readonly agentUsageSources: Source<'agentUsageSources'>;
  readonly repositories: Source<'repos'>;
  readonly computeRangeContext: Source<'computeRangeContext'>;
  readonly computeTopicBlocks: Source<'computeTopicBlocks'>;
  readonly topicIdentity: Source<'topicIdentity'>;
  sourceLabels(sourceId: string): string | undefined;
}

/** Where the API reads. All of it is asked anew for each request, so that a changed setting shows in the next answer. */
export function apiSources(runtime: ServedRuntime, clock: Clock, pairing: PairingRequests | undefined) {
  return {
    store: runtime.store,
    notes: runtime.store,
    clock,
    info: () => runtime.info(),
    agentSessions: (fromMs, toMs) => runtime.agentSessions(fromMs, toMs),
    agentUsage: (fromMs, toMs) => runtime.agentUsageBySource(fromMs, toMs),
    agentUsageSources: () => runtime.agentUsageSources(),
    subscriptions: () => runtime.config.usage.subscriptions,
    currency: () => runtime.config.usage.currency,
    repos: () => runtime.repositories(),
    computeRangeContext: (input) => runtime.computeRangeContext(input),
    computeTopicBlocks: (input) => runtime.computeTopicBlocks(input),
    topicIdentity: () => runtime.topicIdentity(),
    dayView: () =>
      dayViewSettings(
        runtime.config,
        runtime.store,
        (sourceId) => runtime.sourceLabels(sourceId),
        runtime.trackedFoldersOverride,
      ),
    tokenProofs: (origin, challenge) => {
      const port = runtime.apiPort;
      if (port === null) return [];
      return runtime.tokens.listForOrigin(origin).map(({ tokenHash }) => tokenProof(tokenHash, challenge, port));
    },
    ...(pairing !== undefined && { pairing }),
  } satisfies RouterDeps;
}
