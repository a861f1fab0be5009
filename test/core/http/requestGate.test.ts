import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CALENDAR, OTHER_CALENDAR, testApi } from './testApi.js';

const HOST = 'Host: 127.0.0.1:PORT';
const ORIGIN = `Origin: ${CALENDAR}`;
const SIGNALS = 'GET /api/v1/signals HTTP/1.1';
const PREFLIGHT = 'OPTIONS /api/v1/signals HTTP/1.1';

type Case = [request: string[], status: number, outcome: string];

test('a request with several faults is answered for the first one, and no page reads an answer before its origin passed', async (t) => {
  const api = await testApi(t);
  const { token: foreignToken } = api.tokens.create(OTHER_CALENDAR);
  const beforeTheOrigin: Case[] = [
    [['POST /api/v1/signals HTTP/1.1', ORIGIN], 403, 'forbidden_host'],
    [['POST /api/v1/signals HTTP/1.1', 'Host: evil.example:PORT', ORIGIN], 403, 'forbidden_host'],
    [[SIGNALS, 'Host: localhost', ORIGIN], 403, 'forbidden_host'],
    [[SIGNALS, 'Host: [::1]:PORT', ORIGIN], 403, 'forbidden_host'],
    [[SIGNALS, HOST, HOST, ORIGIN], 403, 'forbidden_host'],
    [[`POST /${'a'.repeat(2048)} HTTP/1.1`, HOST, ORIGIN], 405, 'method_not_allowed'],
    [['HEAD /api/v1/info HTTP/1.1', HOST, ORIGIN], 405, 'method_not_allowed'],
    [[`GET /${'a'.repeat(2048)} HTTP/1.1`, HOST, 'Content-Length: 1', '', 'x'], 414, 'uri_too_long'],
    [[SIGNALS, HOST, 'Content-Length: 1', '', 'x'], 400, 'request_body_rejected'],
    [[SIGNALS, HOST, ORIGIN, 'Transfer-Encoding: chunked', '', '0', '', ''], 400, 'request_body_rejected'],
    [[SIGNALS, HOST], 403, 'forbidden_origin:missing'],
    [[PREFLIGHT, HOST, 'Origin: null'], 403, 'forbidden_origin:null'],
    [[SIGNALS, HOST, 'Origin: *'], 403, 'forbidden_origin:not_allowed'],
    [[SIGNALS, HOST, `${ORIGIN}/`], 403, 'forbidden_origin:not_allowed'],
    [[SIGNALS, HOST, ORIGIN, ORIGIN], 403, 'forbidden_origin:not_allowed'],
  ];
  const own = `Authorization: Bearer ${api.token}`;
  const afterTheOrigin: Case[] = [
    [['GET /api/v1/info?%74oken HTTP/1.1', HOST, ORIGIN, 'Authorization: Bearer wrong'], 400, 'token_in_query'],
    [['GET /api/v1/info?access_token=a HTTP/1.1', HOST, ORIGIN, own], 400, 'token_in_query'],
    [[SIGNALS, HOST, ORIGIN], 401, 'unauthorized:missing'],
    [['GET /API/v1/info HTTP/1.1', HOST, ORIGIN, 'Authorization:  '], 401, 'unauthorized:missing'],
    [['GET /api/v1/info HTTP/1.1', HOST, ORIGIN, 'Authorization: Bearer'], 401, 'unauthorized:malformed'],
    [[SIGNALS, HOST, ORIGIN, own, own], 401, 'unauthorized:malformed'],
    [['GET /api/v1/info HTTP/1.1', HOST, ORIGIN, 'Authorization: Bearer wrong'], 401, 'unauthorized:unknown_token'],
    [[SIGNALS, HOST, ORIGIN, `Authorization: Bearer ${foreignToken}`], 403, 'token_origin_mismatch'],
  ];
  for (const [cases, isReadable] of [
    [beforeTheOrigin, false],
    [afterTheOrigin, true],
  ] as const) {
    for (const [request, status, outcome] of cases) {
      const answer = await api.send(request);
      const logged = api.accessLog.entries().at(-1);
      assert.deepEqual([answer.status, logged?.status, logged?.outcome], [status, status, outcome], request.join('\n'));
      assert.equal(answer.headers.includes(`Access-Control-Allow-Origin: ${CALENDAR}`), isReadable);
    }
  }
});

test('the calendar is served, whichever way it writes the same thing', async (t) => {
  const api = await testApi(t);
  const cases: [request: string[], outcome: string][] = [
    [['GET /api/v1/info/ HTTP/1.1', 'Host: LOCALHOST:PORT', ORIGIN], 'ok_anonymous'],
    [['GET /api/v1/info?Token=1 HTTP/1.1', HOST, ORIGIN, `Authorization: bearer \t ${api.token} `], 'ok'],
    [['GET /api/v1/info HTTP/1.1', HOST, ORIGIN, 'Content-Length: 0'], 'ok_anonymous'],
    [['OPTIONS /api/v1/signals?token=1 HTTP/1.1', HOST, ORIGIN], 'options'],
  ];
  for (const [request, outcome] of cases) {
    await api.send(request);
    assert.equal(api.accessLog.entries().at(-1)?.outcome, outcome, request.join('\n'));
  }
});

test('a preflight is answered without content and says what the calendar may send', async (t) => {
  const api = await testApi(t);
  const asked = ['Access-Control-Request-Method: DELETE', 'Access-Control-Request-Private-Network: true'];
  const answer = await api.send([PREFLIGHT, HOST, ORIGIN, ...asked]);
  assert.deepEqual(answer, {
    status: 204,
    headers: [
      'Cache-Control: no-store',
      'X-Content-Type-Options: nosniff',
      'Cross-Origin-Resource-Policy: same-origin',
      'Referrer-Policy: no-referrer',
      `Access-Control-Allow-Origin: ${CALENDAR}`,
      'Vary: Origin',
      'Access-Control-Allow-Methods: GET, OPTIONS',
      'Access-Control-Allow-Headers: Authorization, Content-Type',
      'Access-Control-Max-Age: 600',
      'Access-Control-Allow-Private-Network: true',
      'Connection: close',
    ],
    text: '',
  });
  assert.equal(api.accessLog.entries().at(-1)?.outcome, 'preflight');
});

test('ten wrong tokens within a minute block an origin until the first is a minute old', async (t) => {
  const api = await testApi(t);
  const statusOf = async (authorization?: string, origin?: string) =>
    (await api.get('/api/v1/info', authorization, origin)).status;
  for (let i = 0; i < 10; i += 1) {
    assert.equal(await statusOf('Bearer wrong'), 401);
    api.clock.advance(100);
  }
  const blocked = await api.get('/api/v1/info');
  assert.equal(blocked.body.error.code, 'rate_limited');
  assert.ok(blocked.headers.includes('Retry-After: 59'));
  assert.equal(await statusOf(''), 429);
  assert.equal(await statusOf('', OTHER_CALENDAR), 200);
  assert.equal((await api.send([PREFLIGHT, HOST, ORIGIN])).status, 204);

  api.clock.advance(58_999);
  assert.equal(await statusOf(), 429);
  api.clock.advance(1);
  assert.equal(await statusOf(), 200);
});

test('a clock that is set back blocks nobody for longer', async (t) => {
  const api = await testApi(t);
  for (let i = 0; i < 10; i += 1) await api.get('/api/v1/info', 'Bearer wrong');
  api.clock.set(api.clock.now() - 3_600_000);
  assert.equal((await api.get('/api/v1/info')).status, 200);
});
