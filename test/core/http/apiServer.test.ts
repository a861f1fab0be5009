import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { connect } from 'node:net';
import { test } from 'node:test';
import { AccessLog } from '../../../src/core/http/accessLog.js';
import { startApiServer } from '../../../src/core/http/apiServer.js';
import { CALENDAR, sendRaw, testApi } from './testApi.js';

const WORK_BLOCKS = '/api/v1/work-blocks?from=2026-10-20T00:00Z&to=2026-10-21T00:00Z';

test('a request that cannot be read gets one fixed answer and leaves no entry', async (t) => {
  const { accessLog, server } = await testApi(t);
  const requests = ['no HTTP at all\r\n\r\n', `GET / HTTP/1.1\r\nX-Large: ${'a'.repeat(8192)}\r\n\r\n`];
  for (const request of requests) {
    assert.deepEqual(await sendRaw(server.port, request), {
      status: 400,
      headers: [
        'Cache-Control: no-store',
        'X-Content-Type-Options: nosniff',
        'Cross-Origin-Resource-Policy: same-origin',
        'Referrer-Policy: no-referrer',
        'Connection: close',
        'Content-Length: 0',
      ],
      text: '',
    });
  }
  assert.deepEqual(accessLog.entries(), []);
});

test('a taken port makes room for the next one, and only the bound port counts as host', async (t) => {
  const { clock, server, store, tokens } = await testApi(t);
  const second = await startApiServer({
    port: server.port,
    allowedOrigins: [CALENDAR],
    tokens,
    clock,
    accessLog: new AccessLog(),
    router: { store, clock, info: () => assert.fail() },
    onFailure: () => {},
  });
  t.after(() => second.close());
  assert.ok(second.port > server.port);
  const request = `GET /api/v1/info HTTP/1.1\r\nHost: 127.0.0.1:${server.port}\r\nConnection: close\r\n\r\n`;
  assert.match((await sendRaw(second.port, request)).text, /forbidden_host/);
});

test('a failing route tells the caller nothing, and the tracker everything', async (t) => {
  const api = await testApi(t, { computeRangeContext: () => Promise.reject(new Error('no memory for C:\\secret')) });
  const { status, body } = await api.get(WORK_BLOCKS);
  assert.equal(status, 500);
  assert.deepEqual(body, { error: { code: 'internal_error', message: 'The request could not be handled.' } });
  assert.deepEqual(api.failures, ['api.route: Error: no memory for C:\\secret']);
  assert.equal(api.accessLog.entries().at(-1)?.outcome, 'internal_error');
});

test('a caller that leaves before its answer is ready is logged, and nothing breaks', async (t) => {
  const steps = new EventEmitter();
  const api = await testApi(t, {
    computeRangeContext: async () => {
      steps.emit('asked');
      await once(steps, 'computed');
      return { contexts: [], keywordsBySlice: { sliceMs: 300_000, words: [], slices: [] } };
    },
  });
  const socket = connect(api.server.port, '127.0.0.1');
  const head = [`Host: 127.0.0.1:${api.server.port}`, `Origin: ${CALENDAR}`, `Authorization: Bearer ${api.token}`];
  socket.write([`GET ${WORK_BLOCKS} HTTP/1.1`, ...head, '', ''].join('\r\n'));
  await once(steps, 'asked');
  socket.resetAndDestroy();
  // The server has seen the end of that connection by the time it answers on a new one.
  assert.equal((await api.get('/api/v1/info')).status, 200);
  steps.emit('computed');
  assert.equal((await api.get('/api/v1/info')).status, 200);
  assert.deepEqual(
    api.accessLog.entries().map(({ path, outcome }) => `${path} ${outcome}`),
    ['/api/v1/info ok', '/api/v1/work-blocks ok', '/api/v1/info ok'],
  );
});
