import { connect } from 'node:net';
import path from 'node:path';
import type { TestContext } from 'node:test';
import { AccessLog } from '../../../src/core/http/accessLog.js';
import { startApiServer } from '../../../src/core/http/apiServer.js';
import type { RouterDeps } from '../../../src/core/http/routerDeps.js';
import { TokenFileStore } from '../../../src/core/http/tokenFileStore.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { tempFolder } from '../../support/tempFolder.js';

export const CALENDAR = 'https://calendar.example';
export const OTHER_CALENDAR = 'https://preview.calendar.example';

export interface RawAnswer {
  readonly status: number;
  /** As sent, in their order, without those that Node adds. */
  readonly headers: readonly string[];
  readonly text: string;
}

/** A running API over an empty database, with one token for `CALENDAR`. */
export async function testApi(t: TestContext, deps: Partial<RouterDeps> = {}) {
  const clock = new FakeClock(Date.UTC(2026, 9, 20, 12));
  const store = SqliteStore.open(':memory:');
  const tokens = new TokenFileStore(path.join(tempFolder(t), 'tokens.json'), clock);
  const accessLog = new AccessLog();
  const failures: string[] = [];
  const info = {
    name: 'Orvane Novlet',
    version: '1.2.3',
    deviceName: 'desk',
    platform: 'linux',
    timeZone: 'Europe/Vienna',
    collectors: [{ id: 'git', status: 'disabled' }],
    sources: [{ id: 'local', label: 'desk', kind: 'local', state: 'ok' }],
  } as const;
  const server = await startApiServer({
    port: 0,
    allowedOrigins: [CALENDAR, OTHER_CALENDAR, '*', 'null'],
    tokens,
    clock,
    accessLog,
    router: { store, clock, info: () => info, ...deps },
    onFailure: (event, error) => failures.push(`${event}: ${error}`),
  });
  t.after(() => server.close());
  const { token } = tokens.create(CALENDAR);

  /** Sends the lines as they are; `PORT` in them becomes the server's port. */
  const send = ([requestLine = '', ...lines]: readonly string[]) => {
    const request = [requestLine, 'Connection: close', ...lines, '', ''].join('\r\n');
    return sendRaw(server.port, request.replaceAll('PORT', String(server.port)));
  };
  const get = async (target: string, authorization = `Bearer ${token}`, origin = CALENDAR) => {
    const { text, ...answer } = await send([
      `GET ${target} HTTP/1.1`,
      'Host: 127.0.0.1:PORT',
      `Origin: ${origin}`,
      ...(authorization === '' ? [] : [`Authorization: ${authorization}`]),
    ]);
    return { ...answer, body: JSON.parse(text) };
  };
  return { accessLog, clock, failures, get, send, server, store, token, tokens };
}

/** What comes back on a connection until the server ends it. No HTTP client gets to tidy the request. */
export function sendRaw(port: number, request: string): Promise<RawAnswer> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = [];
    const socket = connect(port, '127.0.0.1', () => socket.write(request));
    socket.on('data', (chunk) => chunks.push(chunk));
    socket.on('error', reject);
    socket.on('end', () => {
      const [head = '', text = ''] = Buffer.concat(chunks).toString().split('\r\n\r\n');
      const [statusLine = '', ...headers] = head.split('\r\n');
      resolve({
        status: Number(statusLine.split(' ')[1]),
        headers: headers.filter((line) => !/^Date:/.test(line)),
        text,
      });
    });
  });
}
