import { once } from 'node:events';
import { get } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { LOOPBACK_HOST } from '../../core/http/apiServer.js';

const REQUEST_IDLE_MS = 5_000;

export interface HttpAnswer {
  readonly status: number;
  readonly body: string;
}

/** One GET to the program's own API, as a calendar of that origin sends it. Rejects without a whole answer. */
export function send(port: number, requestPath: string, origin: string, token?: string): Promise<HttpAnswer> {
  const headers = {
    Host: `${LOOPBACK_HOST}:${port}`,
    Origin: origin,
    ...(token !== undefined && { Authorization: `Bearer ${token}` }),
  };
  return new Promise((resolve, reject) => {
    // A connection of its own: one that is kept may belong to a server that has been replaced since.
    const options = { host: LOOPBACK_HOST, port, path: requestPath, headers, agent: false, timeout: REQUEST_IDLE_MS };
    const request = get(options, (response) => {
      text(response).then((body) => resolve({ status: response.statusCode ?? 0, body }), reject);
    });
    request.on('timeout', () => request.destroy(new Error('request timed out')));
    request.on('error', reject);
  });
}

/** A port that nobody listens on at this moment. */
export async function freeLoopbackPort(): Promise<number> {
  const server = createServer().listen(0, LOOPBACK_HOST);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await once(server.close(), 'close');
  return port;
}
