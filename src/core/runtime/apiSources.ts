import type { Clock } from '../../shared/model/clock.js';
import { dayViewSettings } from '../config/dayViewSettings.js';
import { tokenProof } from '../http/bearerTokens.js';
import type { RouterDeps } from '../http/routerDeps.js';
import type { PairingRequests } from '../pairing/pairingRequests.js';
import type { TrackerRuntime } from './trackerRuntime.js';

/** Where the API reads. All of it is asked anew for each request, so that a changed setting shows in the next answer. */
export function apiSources(runtime: TrackerRuntime, clock: Clock, pairing: PairingRequests | undefined) {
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
