import type { RouteResult } from '../routeResult.js';
import type { RouteSources } from '../routerDeps.js';

const API_VERSION = 1;

/** What a client may expect of this build. Clients look for single names; none is ever taken away. */
const CAPABILITIES = [
  'signals',
  'typed-signals',
  'agent-sessions',
  'work-blocks',
  'wifi',
  'session-range-usage',
  'context-colours',
  'agent-kinds',
  'agent-usage',
  'session-range-metrics',
  'agent-usage-session',
  'session-cost-kinds',
  'agent-usage-cost-kinds',
  'tracked-folders',
  'session-first-prompt',
  'notes',
  'topic-blocks',
  'agent-credits',
  'pairing',
];

/** Base64url: at least 128 bits of the caller's randomness. */
const CHALLENGE = /^[\w-]{22,64}$/;

/** Tells that this program listens here. Who shows no token learns no more, except that its own tokens are known. */
export function infoRoute(
  query: URLSearchParams,
  origin: string,
  authenticated: boolean,
  { info, tokenProofs }: RouteSources,
): RouteResult {
  const { name, version, deviceName, platform, timeZone, collectors, sources } = info();
  if (!authenticated) {
    const challenge = query.get('challenge') ?? '';
    const proofs = CHALLENGE.test(challenge) && tokenProofs && { tokenProofs: tokenProofs(origin, challenge) };
    return { status: 200, body: { name, apiVersion: API_VERSION, ...proofs } };
  }
  return {
    status: 200,
    body: {
      name,
      apiVersion: API_VERSION,
      version,
      deviceName,
      platform,
      timeZone,
      capabilities: CAPABILITIES,
      collectors,
      sources,
    },
  };
}
