import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TestContext } from 'node:test';

export const INSTRUMENTATION_KEY = '11111111-2222-4333-8444-555555555555';

/** Stands in for the telemetry service and keeps all that arrives. A status of null never answers. */
export async function telemetryListener(t: TestContext, status: number | null = 200) {
  const requests: { readonly url: string | undefined; readonly headers: IncomingHttpHeaders; readonly body: string }[] =
    [];
  const server = createServer(async (request, response) => {
    requests.push({ url: request.url, headers: request.headers, body: await text(request) });
    if (status !== null) response.writeHead(status, { 'content-type': 'application/json' }).end('{"errors":[]}');
    server.emit('kept');
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  t.after(() => server.close().closeAllConnections());
  const { port } = server.address() as AddressInfo;
  return {
    connectionString: `InstrumentationKey=${INSTRUMENTATION_KEY};IngestionEndpoint=http://127.0.0.1:${port}/`,
    requests,
    nextRequest: () => once(server, 'kept'),
  };
}
