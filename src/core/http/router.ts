import { TopicHistoryCache } from '../worker/topicHistory.js';
import { INFO_PATH, PAIRING_PATH } from './requestGate.js';
import { routePath, targetQuery } from './requestTarget.js';
import { errorResult, METHOD_NOT_ALLOWED, type RouteResult, unauthorized } from './routeResult.js';
import { NO_SOURCES, type RouterDeps, type RouteSources } from './routerDeps.js';
import { agentSessionsRoute, agentUsageRoute } from './routes/agentRoutes.js';
import { infoRoute } from './routes/infoRoute.js';
import { notesRoute } from './routes/notesRoute.js';
import { pairingRoute } from './routes/pairingRoute.js';
import { signalsRoute } from './routes/signalsRoute.js';
import { topicBlocksRoute } from './routes/topicBlocksRoute.js';
import { workBlocksRoute } from './routes/workBlocksRoute.js';

/** A request that the gate let through. */
export interface RouteRequest {
  readonly method: string;
  readonly url: string;
  /** The allowed origin that sent it. */
  readonly origin: string;
  /** Whether it carried a token that was issued for this origin. */
  readonly authenticated: boolean;
}

export type Router = (request: RouteRequest) => RouteResult | Promise<RouteResult>;

type ProtectedRoute = (query: URLSearchParams, sources: RouteSources) => RouteResult | Promise<RouteResult>;

const UNKNOWN_ROUTE = errorResult(404, 'not_found', 'Unknown route.');

/** The routes behind the gate. They only read. */
export function createRouter(deps: RouterDeps): Router {
  const sources: RouteSources = { ...NO_SOURCES, ...deps };
  const history = new TopicHistoryCache(deps.store);
  const protectedRoutes = new Map<string, ProtectedRoute>([
    ['/api/v1/signals', signalsRoute],
    ['/api/v1/agent-sessions', agentSessionsRoute],
    ['/api/v1/agent-usage', agentUsageRoute],
    ['/api/v1/work-blocks', workBlocksRoute],
    ['/api/v1/notes', notesRoute],
    ['/api/v1/topic-blocks', (query) => topicBlocksRoute(query, sources, history)],
  ]);

  return ({ method, url, origin, authenticated }) => {
    // The gate refused these already. A fault in how the two are connected must not open a path.
    if (method !== 'GET') return METHOD_NOT_ALLOWED;
    const path = routePath(url);
    const query = targetQuery(url);
    if (path === INFO_PATH) return infoRoute(query, origin, authenticated, sources);
    if (path === PAIRING_PATH) return sources.pairing ? pairingRoute(query, origin, sources.pairing) : UNKNOWN_ROUTE;
    if (!authenticated) return unauthorized('A bearer token is required.');
    return protectedRoutes.get(path)?.(query, sources) ?? UNKNOWN_ROUTE;
  };
}
