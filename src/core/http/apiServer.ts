import { once } from 'node:events';
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import type { Clock } from '../../shared/model/clock.js';
import { errorCode } from '../fs/fsPort.js';
import type { AccessLog } from './accessLog.js';
import type { TokenStore } from './bearerTokens.js';
import { FailureRateLimiter } from './failureRateLimiter.js';
import { type AllowedRequest, type Decision, evaluateRequest, type Gate, HARDENED_HEADERS } from './requestGate.js';
import { errorResult, type ResponseHeaders, type RouteResult } from './routeResult.js';
import { createRouter, type Router } from './router.js';
import type { RouterDeps } from './routerDeps.js';

// An import would read every export, and one of them loads the whole web client of Node.js: 10 MB that nobody needs.
const { createServer } = process.getBuiltinModule('node:http');

/** No other machine can reach this address. */
export const LOOPBACK_HOST = '127.0.0.1';
/** On how many ports from the configured one a calendar looks for the tracker. */
const PORT_TRIES = 10;
const KEEP_ALIVE_TIMEOUT_MS = 5_000;

const SERVER_OPTIONS = {
  maxHeaderSize: 8_192,
  headersTimeout: 5_000,
  requestTimeout: 10_000,
  keepAliveTimeout: KEEP_ALIVE_TIMEOUT_MS,
  // How often the two limits before are looked at. By default a slow head would have half a minute.
  connectionsCheckingInterval: 1_000,
  // The gate has an answer of its own for a missing host, and must see it when a header came twice.
  requireHostHeader: false,
  joinDuplicateHeaders: true,
};

export interface ApiServerOptions {
  /** The wanted port; 0 for any free one. */
  readonly port: number;
  readonly allowedOrigins: readonly string[];
  readonly tokens: TokenStore;
  readonly clock: Clock;
  readonly router: RouterDeps;
  readonly accessLog: AccessLog;
  /** Hears of the failures that the caller is not told about. Must not throw. */
  readonly onFailure: (event: 'api.token-touch' | 'api.route', error: unknown) => void;
}

export interface ApiServer {
  /** The port it really listens on. */
  readonly port: number;
  /** Ends every connection, also those that wait for an answer. */
  close(): Promise<void>;
}

/** Serves the API on the loopback address. Rejects when no port can be had. */
export async function startApiServer(options: ApiServerOptions): Promise<ApiServer> {
  const server = createServer(SERVER_OPTIONS);
  const port = await listenWithFallback(server, options.port);
  const requests = new RequestHandler(options, port);
  // No connection is accepted before this turn of the event loop is over.
  server.on('request', (request, response) => void requests.handle(request, response));
  server.on('clientError', (error, socket) => answerUnreadable(error, socket as Socket));
  return { port, close: () => close(server) };
}

/** Takes the next port where one is in use, or is reserved as Windows does it. */
async function listenWithFallback(server: Server, firstPort: number): Promise<number> {
  const tries = firstPort === 0 ? 1 : PORT_TRIES;
  for (let port = firstPort; ; port += 1) {
    try {
      server.listen(port, LOOPBACK_HOST);
      await once(server, 'listening');
      return (server.address() as AddressInfo).port;
    } catch (error) {
      if (!['EADDRINUSE', 'EACCES'].includes(errorCode(error) ?? '')) throw error;
      if (port + 1 < firstPort + tries) continue;
      throw new Error(`No free port in ${firstPort}..${port}: ${(error as Error).message}`, { cause: error });
    }
  }
}

async function close(server: Server): Promise<void> {
  server.close();
  server.closeAllConnections();
  await once(server, 'close');
}

/** The answer to a request, with its body as it is sent. */
interface Answer {
  readonly result: RouteResult;
  /** Null for an answer without content. */
  readonly payload: Buffer | null;
}

class RequestHandler {
  readonly #options: ApiServerOptions;
  readonly #gate: Gate;
  readonly #router: Router;

  constructor(options: ApiServerOptions, port: number) {
    const { allowedOrigins, clock, router, tokens } = options;
    this.#options = options;
    this.#gate = { port, allowedOrigins, tokens, rateLimiter: new FailureRateLimiter(clock) };
    this.#router = createRouter(router);
  }

  /** Never rejects: no request may end the recording. */
  async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const decision = evaluateRequest(request, this.#gate);
    // Nobody looks at a body, but the next request on the connection comes after it.
    request.resume();
    const { result, payload } =
      decision.kind === 'allow' ? await this.#route(request, decision) : answerWith(decision.result);
    write(response, result.status, { ...decision.headers, ...result.headers }, payload);
    if (!result.quiet) this.#log(decision, result);
  }

  async #route({ method = '', url = '/' }: IncomingMessage, { origin, tokenId }: AllowedRequest): Promise<Answer> {
    if (tokenId !== null) this.#touch(tokenId);
    try {
      return answerWith(await this.#router({ method, url, origin, authenticated: tokenId !== null }));
    } catch (error) {
      this.#options.onFailure('api.route', error);
      return answerWith(errorResult(500, 'internal_error', 'The request could not be handled.'));
    }
  }

  #touch(tokenId: string): void {
    const { clock, onFailure, tokens } = this.#options;
    try {
      tokens.touch(tokenId, clock.now());
    } catch (error) {
      onFailure('api.token-touch', error);
    }
  }

  #log(decision: Decision, { status, outcome, logDetail }: RouteResult): void {
    const { accessLog, clock } = this.#options;
    const { origin, path } = decision;
    const served = decision.kind === 'allow' && decision.tokenId === null ? 'ok_anonymous' : 'ok';
    accessLog.add({
      atMs: clock.now(),
      origin,
      path,
      status,
      outcome: outcome ?? served,
      ...(logDetail !== undefined && { detail: logDetail }),
    });
  }
}

function answerWith(result: RouteResult): Answer {
  // Encoded here: the HTTP layer takes ten times as long for a large text.
  return { result, payload: result.body === undefined ? null : Buffer.from(JSON.stringify(result.body)) };
}

function write(response: ServerResponse, status: number, headers: ResponseHeaders, payload: Buffer | null): void {
  if (payload === null) {
    const { 'Content-Type': _typeOfNothing, ...others } = headers;
    response.writeHead(status, others).end();
  } else {
    response.writeHead(status, { ...headers, 'Content-Length': payload.length }).end(payload);
  }
}

/** One answer for whatever was no HTTP request, too large a head or too slow. */
function answerUnreadable(error: Error, socket: Socket): void {
  if (errorCode(error) === 'ECONNRESET' || !socket.writable) {
    socket.destroy();
    return;
  }
  const { 'Content-Type': _typeOfNothing, ...headers } = HARDENED_HEADERS;
  const lines = Object.entries({ ...headers, Connection: 'close', 'Content-Length': '0' });
  socket.end(['HTTP/1.1 400 Bad Request', ...lines.map((line) => line.join(': ')), '', ''].join('\r\n'));
  // A caller that never hangs up must not keep the connection.
  socket.setTimeout(KEEP_ALIVE_TIMEOUT_MS);
}
