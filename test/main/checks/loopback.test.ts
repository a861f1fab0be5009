import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { test } from 'node:test';
import { freeLoopbackPort, send } from '../../../src/main/checks/loopback.js';

test('a request carries the headers of a calendar, and half an answer is none', async (t) => {
  const port = await freeLoopbackPort();
  await assert.rejects(send(port, '/', 'https://a.example'), /ECONNREFUSED/);
  const server = createServer(({ url, headers }, response) => {
    if (url === '/cut') response.write('{', () => response.destroy());
    else response.writeHead(418).end([headers.host, headers.origin, headers.authorization].join('|'));
  });
  t.after(() => server.close());
  await once(server.listen(port, '127.0.0.1'), 'listening');
  const body = `127.0.0.1:${port}|https://a.example|`;
  assert.deepEqual(await send(port, '/', 'https://a.example'), { status: 418, body });
  assert.equal((await send(port, '/', 'https://a.example', 'ü')).body, `${body}Bearer ü`);
  await assert.rejects(send(port, '/cut', 'https://a.example'));
});
