import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TestContext } from 'node:test';

export interface HeardRequest {
  readonly url: string;
  readonly headers: IncomingHttpHeaders;
  readonly body: Readonly<Record<string, unknown>>;
}

export type ModelAnswer = (response: ServerResponse) => void;

/** A language model on the loopback interface. It gives the answers in their order, the last one for good. */
export async function modelServer(t: TestContext, ...answers: readonly ModelAnswer[]) {
  const heard: HeardRequest[] = [];
  const server = createServer(async (request, response) => {
    const count = heard.push({
      url: request.url ?? '',
      headers: request.headers,
      body: JSON.parse((await text(request)) || '{}'),
    });
    answers[Math.min(count, answers.length) - 1]?.(response);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const close = () => server.close().closeAllConnections();
  t.after(close);
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, heard, close };
}

export function answer(status: number, body: object | string, headers = {}): ModelAnswer {
  return (response) =>
    response
      .writeHead(status, { 'content-type': 'application/json', ...headers })
      .end(typeof body === 'string' ? body : JSON.stringify(body));
}

export function chatAnswer(content: string, fields: object = {}): ModelAnswer {
  return answer(200, { choices: [{ message: { content } }], ...fields });
}

/** Sends the head and half an answer, and no more. */
export function stalling(meanwhile = () => {}): ModelAnswer {
  return (response) => response.writeHead(200, { 'content-type': 'application/json' }).write('{"cho', meanwhile);
}
