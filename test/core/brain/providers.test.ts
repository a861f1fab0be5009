import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BrainCallOptions, brainCalls } from '../../../src/core/brain/brainCalls.js';
import { DEFAULT_BRAIN_SETTINGS } from '../../../src/core/brain/settingsStore.js';
import { brainProblemOf } from '../../../src/shared/brain/errors.js';
import type { BrainProblem, BrainProvider } from '../../../src/shared/bridge/assistant.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { answer, chatAnswer, type ModelAnswer, modelServer, stalling } from '../../support/modelServer.js';

setLanguage('en');

const KEY = 'secret-key-123';
const MESSAGES = [
  { role: 'system', content: 'one' },
  { role: 'system', content: 'two' },
  { role: 'user', content: 'three' },
] as const;

function calls(provider: BrainProvider, url: string, options: BrainCallOptions = {}, key = KEY) {
  const settings = { ...DEFAULT_BRAIN_SETTINGS, provider, baseUrl: ` ${url}/v1/ `, model: 'm' };
  return brainCalls(settings, key, { claudeBaseURL: url, ...options });
}

const failureOf = (call: Promise<unknown>) =>
  call.then(
    () => assert.fail('it answered'),
    (error: Error) => ({ problem: brainProblemOf(error), message: error.message }),
  );

const refusing = (status: number, message: string) => answer(status, { error: { message } });

const claudeAnswer = (fields: object) =>
  answer(200, { model: 'other', content: [], usage: { input_tokens: 7, output_tokens: 3 }, ...fields });

test('a chat server is asked again without each field that it refuses, and no more often', async (t) => {
  const refusal = refusing(400, 'No TEMPERATURE and no response_format here');
  const usage = { prompt_tokens: 7, completion_tokens: 3 };
  const { url, heard } = await modelServer(t, refusal, refusal, chatAnswer('{}', { usage, model: 'other' }), refusal);
  const { durationMs, ...reply } = await calls('openai', url).propose(MESSAGES, []);
  assert.deepEqual(reply, { content: '{}', usage: { promptTokens: 7, completionTokens: 3 }, model: 'other' });
  assert.deepEqual([heard[0]?.url, heard[0]?.headers.authorization], ['/v1/chat/completions', `Bearer ${KEY}`]);

  assert.equal((await failureOf(calls('openai', url, {}, '').ask(MESSAGES))).problem, 'retry');
  assert.deepEqual(
    heard.map(({ body }) => Object.keys(body).slice(2).join()),
    ['temperature,response_format', 'response_format', '', 'temperature', ''],
  );
  assert.equal(heard[3]?.headers.authorization, undefined);
});

test('a failure is told with the step that helps, and never with the key', async (t) => {
  const elsewhere = await modelServer(t, chatAnswer('hello'));
  const redirect = answer(307, '', { location: elsewhere.url });
  const endless: ModelAnswer = (response) => response.end(Buffer.alloc(17 * 1024 * 1024, 32));
  const cases: readonly (readonly [BrainProvider, ModelAnswer, BrainProblem, RegExp])[] = [
    ['openai', refusing(401, `bad key ${KEY}`), 'settings', /^the AI endpoint answered 401: bad key …$/],
    ['openai', answer(404, { error: 'x'.repeat(1_000) }), 'settings', /answered 404: x{300}$/],
    ['openai', answer(500, '<html>'), 'retry', /answered 500$/],
    ['openai', redirect, 'retry', /answered 307$/],
    ['openai', chatAnswer(' \n'), 'retry', /without text$/],
    ['openai', answer(200, 'null'), 'retry', /without text$/],
    ['openai', answer(200, '{"cho'), 'retry', /JSON/],
    ['openai', endless, 'retry', /too large/],
    ['claude', refusing(401, KEY), 'settings', /refused the key \(401\)/],
    ['claude', refusing(403, `not for ${KEY}`), 'settings', /^Claude answered 403: not for …$/],
    ['claude', refusing(429, ''), 'retry', /rate limited/],
    ['claude', refusing(500, 'broken'), 'retry', /^Claude answered 500: broken$/],
    ['claude', redirect, 'retry', /answered 307/],
    ['claude', claudeAnswer({ stop_reason: 'refusal' }), 'none', /declined the request \(no category\)/],
    ['claude', claudeAnswer({ stop_reason: 'max_tokens', content: [{ type: 'text', text: '{}' }] }), 'none', /cut off/],
    ['claude', answer(200, {}), 'retry', /without text$/],
  ];
  for (const [provider, reply, problem, message] of cases) {
    const { url, heard } = await modelServer(t, reply);
    const failure = await failureOf(calls(provider, url).ask(MESSAGES));
    assert.match(failure.message, message);
    assert.deepEqual([failure.problem, heard.length], [problem, 1], failure.message);
  }
  assert.deepEqual(elsewhere.heard, []);
});

for (const provider of ['openai', 'claude'] as const) {
  test(`${provider}: deadline and cancellation hold for a server that stalls after the head`, async (t) => {
    const user = new AbortController();
    const { url, close } = await modelServer(
      t,
      stalling(() => user.abort()),
    );
    const ask = (options: BrainCallOptions, key = KEY) => failureOf(calls(provider, url, options, key).ask(MESSAGES));
    assert.deepEqual(await ask({ signal: user.signal }), { problem: 'cancelled', message: 'Cancelled.' });
    assert.match((await ask({ timeoutMs: 100 })).message, /did not answer within 0 s$/);
    assert.doesNotMatch((await ask({}, 'pasted\nwith a line feed')).message, /pasted/);
    close();
    assert.match((await ask({})).message, /not reachable \(.*ECONN/);
  });
}

test('Claude gets one message and the targets as a schema, and nothing from the environment', async (t) => {
  const gateway = await modelServer(t, answer(500, ''));
  const environment = {
    ANTHROPIC_BASE_URL: gateway.url,
    ANTHROPIC_API_KEY: 'foreign',
    ANTHROPIC_AUTH_TOKEN: 'foreign',
    ANTHROPIC_CUSTOM_HEADERS: 'x-gateway: foreign\nx-api-key: foreign',
  };
  Object.assign(process.env, environment);
  t.after(() => {
    for (const name of Object.keys(environment)) delete process.env[name];
  });
  const content = [{ type: 'thinking' }, { type: 'text', text: '{' }, { type: 'text', text: '}' }];
  const { url, heard } = await modelServer(t, claudeAnswer({ content }));
  const reply = await calls('claude', url).propose(MESSAGES, [{ id: 'c1', key: 'k', label: 'K', examples: [] }]);
  assert.deepEqual([reply.content, reply.usage], ['{}', { promptTokens: 7, completionTokens: 3 }]);
  const { output_config, ...body } = heard[0]?.body ?? {};
  assert.deepEqual(body, {
    model: 'm',
    max_tokens: 16_000,
    fallbacks: 'default',
    system: 'one\n\ntwo',
    messages: [{ role: 'user', content: 'three' }],
  });
  assert.match(JSON.stringify(output_config), /"effort":"medium".*"enum":\["c1","unknown"\]/);
  assert.equal(heard[0]?.headers['x-api-key'], KEY);
  assert.match(String(heard[0]?.headers['anthropic-beta']), /server-side-fallback/);
  assert.doesNotMatch(JSON.stringify(heard), /foreign/);

  assert.equal((await failureOf(calls('claude', url, {}, '').ask(MESSAGES))).problem, 'settings');
  const ownAddress = t.mock.method(globalThis, 'fetch', async () => new Response('{"data":[]}', { status: 500 }));
  await failureOf(brainCalls({ ...DEFAULT_BRAIN_SETTINGS, provider: 'claude' }, KEY).models());
  assert.match(String(ownAddress.mock.calls[0]?.arguments[0]), /^https:\/\/api\.anthropic\.com\//);
  assert.deepEqual([heard.length, gateway.heard.length], [1, 0]);
});

test('the lists of models hold what can chat, newest first, and have an end', async (t) => {
  const data = [{ id: 'b' }, { id: 'Text-Embedding', created: 9 }, null, { id: 'a' }, { id: 'c', created: 1 }];
  const chat = await modelServer(t, answer(200, { data }));
  assert.deepEqual(await calls('openai', chat.url).models(), ['c', 'a', 'b']);

  const page = { data: Array.from({ length: 90 }, (_, at) => ({ id: `m${at}` })), has_more: true, last_id: 'm89' };
  const claude = await modelServer(t, answer(200, page));
  assert.equal((await calls('claude', claude.url).models()).length, 200);
});
