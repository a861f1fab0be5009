import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { PairingRequests } from '../../src/core/pairing/pairingRequests.js';
import { PAIRING_PROMPT_URL, PairingPrompt, type PairingPromptOptions } from '../../src/main/pairingPrompt.js';
import { setLanguage } from '../../src/shared/i18n/texts.js';
import { FakeClock } from '../../src/shared/model/clock.js';
import type { DesktopShell } from '../../src/shell/contract.js';
import { createShell } from '../../src/shell/createShell.js';
import { FakeShell } from '../../src/shell/fake/fakeShell.js';
import { CALENDAR, testApi } from '../core/http/testApi.js';
import { privateDesktop } from '../support/desktop.js';
import { tempFolder } from '../support/tempFolder.js';
import { until } from '../support/until.js';

/** How long a question waits. */
const WAIT_MS = 120_000;
const [FIRST, SECOND, THIRD] = ['a', 'b', 'c'].map((letter) => letter.repeat(22)) as [string, string, string];

function startPrompt(
  t: TestContext,
  shell: DesktopShell,
  requests: PairingRequests,
  more: Partial<PairingPromptOptions>,
) {
  const prompt = new PairingPrompt({
    shell,
    requests,
    clock: { now: () => Date.now() },
    bridge: fileURLToPath(new URL('../../src/bridge/pairingBridge.js', import.meta.url)),
    getLocale: () => ({ language: 'en', formatLocale: 'en-GB', systemLanguage: 'en' }),
    sendToMainWindow: () => {},
    ...more,
  });
  t.after(prompt.start());
  return prompt;
}

/** A prompt on a desktop in memory, where the test plays the page. */
function fakePrompt(t: TestContext) {
  setLanguage('en');
  const shell = new FakeShell();
  const clock = new FakeClock(1_000_000);
  const failure = { ofToken: null as Error | null };
  const requests = new PairingRequests({
    clock,
    createToken: () => {
      if (failure.ofToken) throw failure.ofToken;
      return { id: 'id', token: 'token' };
    },
    revokeToken: () => {},
  });
  const mainWindow: string[][] = [];
  const log: string[] = [];
  const prompt = startPrompt(t, shell, requests, {
    clock,
    sendToMainWindow: (list) => mainWindow.push(list.map(({ request }) => request)),
    log: (level, message) => log.push(`${level}: ${message}`),
  });
  const page = (channel: string, payload?: unknown) =>
    shell.request(channel, payload, { url: PAIRING_PROMPT_URL, isMainFrame: true });
  return {
    shell,
    clock,
    requests,
    prompt,
    mainWindow,
    log,
    failure,
    page,
    ask: (request: string) => requests.ask(CALENDAR, request, 'Firefox'),
    /** What the page does after every drawing. */
    draw: (height: unknown = 300, drawn = prompt.list().map(({ request }) => request)) =>
      page('pairing:resize', { height, requests: drawn }),
    window: () => shell.windows.all.at(-1) ?? assert.fail('there is no window'),
  };
}

test('a question comes to the front bottom right once it is drawn, and others join without the keyboard', async (t) => {
  const { ask, draw, prompt, requests, window } = fakePrompt(t);
  ask(FIRST);
  assert.equal(window().visible, false, 'nobody sees an empty window');
  await draw(340);
  assert.deepEqual(window().calls, ['on top', 'show']);
  assert.deepEqual(window().bounds(), { x: 1472, y: 672, width: 420, height: 340 });

  ask(SECOND);
  await draw(700);
  assert.deepEqual(window().calls.slice(2), ['on top']);
  window().minimize();
  ask(THIRD);
  await draw(760);
  assert.deepEqual(window().calls.slice(3), ['restore', 'on top', 'show']);
  assert.deepEqual(
    window()
      .pushes.filter(({ channel }) => channel === 'pairing:revealed')
      .map(({ payload }) => payload),
    [{ focused: true }, { focused: false }, { focused: true }],
  );

  window().requestClose();
  assert.equal(requests.pending().length, 3, 'closing answers nothing');
  for (const request of [FIRST, SECOND]) prompt.answer(request, false);
  assert.equal(window().visible, false, 'fewer questions are no news');
});

test('a question that is gone before the page has drawn it leaves no window', async (t) => {
  const { ask, draw, requests, window } = fakePrompt(t);
  ask(FIRST);
  requests.withdraw(CALENDAR, FIRST);
  await draw();
  assert.deepEqual(window().calls, []);
});

test('a question that takes the place of another comes up when it is drawn, not with the emptied page', async (t) => {
  const { ask, draw, requests, window } = fakePrompt(t);
  ask(FIRST);
  await draw(307);
  requests.withdraw(CALENDAR, FIRST);
  ask(SECOND);
  await draw(40, []);
  assert.equal(window().visible, false);
  await draw(307);
  assert.deepEqual([window().visible, window().bounds().height], [true, 307]);
});

test('the window is as high as its page within bounds, and grows upwards on its own display', async (t) => {
  const { ask, draw, shell, window } = fakePrompt(t);
  shell.screen.areas = [
    { x: 0, y: 0, width: 1920, height: 1040 },
    { x: 0, y: -1080, width: 1920, height: 1080 },
  ];
  shell.screen.pointerAt = { x: 900, y: -500 };
  ask(FIRST);
  const cases: [height: unknown, y: number, shown: number][] = [
    [300.4, -328, 300],
    [100, -188, 160],
    ['500', -188, 160],
    [900, -788, 760],
  ];
  for (const [height, y, shown] of cases) {
    await draw(height);
    assert.deepEqual(window().bounds(), { x: 1472, y, width: 420, height: shown }, `asked for ${height}`);
  }
  window().setBounds({ y: -1070, height: 160 });
  await draw(400);
  assert.equal(window().bounds().y, -1080);
});

test('the first answer counts, from whichever window', async (t) => {
  const { ask, draw, failure, log, mainWindow, page, prompt, window } = fakePrompt(t);
  ask(FIRST);
  await draw();
  failure.ofToken = new Error('disk full');
  const answer = { request: FIRST, allow: true };
  const notCreated = 'The token could not be created: disk full';
  assert.deepEqual(await page('pairing:answer', answer), { ok: false, message: notCreated });
  failure.ofToken = null;
  assert.deepEqual(prompt.answer(FIRST, true), { ok: true, granted: true });
  assert.equal(window().visible, false);
  const gone = 'The question is no longer waiting – it expired or was answered already.';
  assert.deepEqual(await page('pairing:answer', answer), { ok: false, message: gone });
  assert.deepEqual(mainWindow, [[FIRST], []]);
  assert.deepEqual(log, ['warn: the token of a pairing could not be created: disk full', 'info: pairing granted']);
});

test('a question ends on time although no calendar asks any more', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { ask, clock, draw, mainWindow, window } = fakePrompt(t);
  ask(FIRST);
  await draw();
  clock.advance(WAIT_MS);
  t.mock.timers.tick(WAIT_MS + 49);
  assert.equal(window().visible, true);
  t.mock.timers.tick(1);
  assert.equal(window().visible, false);
  assert.deepEqual(mainWindow, [[FIRST], []]);
});

test('a page that died costs no question, and the next one gets a new window', async (t) => {
  const { ask, draw, log, requests, shell, window } = fakePrompt(t);
  ask(FIRST);
  await draw();
  window().fire('gone', 'crashed');
  assert.deepEqual([window().destroyed, requests.pending().length], [true, 1]);
  ask(SECOND);
  await draw();
  assert.deepEqual([shell.windows.all.length, window().visible], [2, true]);
  assert.deepEqual(log, ['error: pairing prompt: crashed']);
});

test('a calendar asks, the user allows, and the calendar reads', async (t) => {
  const shell = createShell();
  // The browser ends first: before its display, and before the folder in which it writes.
  t.after(() => shell.windows.close());
  await privateDesktop(t);
  shell.app.setUserData(tempFolder(t));
  await shell.app.ready();
  shell.pages.serve(fileURLToPath(new URL('../../src/ui', import.meta.url)));

  const requests: PairingRequests = new PairingRequests({
    clock: { now: () => Date.now() },
    createToken: (origin, label) => {
      const { record, token } = api.tokens.create(origin, label);
      return { id: record.id, token };
    },
    revokeToken: (id) => api.tokens.revoke(id),
  });
  const api = await testApi(t, { pairing: requests });
  const problems: string[] = [];
  const prompt = startPrompt(t, shell, requests, {
    onConsoleMessage: (level, text) => level !== 'info' && problems.push(text),
  });

  const ask = (request: string, more = '') => api.get(`/api/v1/pairing?request=${request}&client=Firefox${more}`, '');
  assert.deepEqual((await ask(FIRST)).status, 202);
  await until(() => prompt.window?.visible);
  const { check } = prompt.window ?? assert.fail();
  await until(() => check.run('document.hasFocus()'));
  assert.equal(await check.run('document.activeElement.dataset.focus'), `pairing-card:${FIRST}`);
  const fits = () =>
    check.run('innerHeight === Math.ceil(document.querySelector("#pairing-prompt").getBoundingClientRect().height)');
  await until(fits);

  // A second later, by the clock that the page looks at.
  await check.run('void (performance.now = () => 1e9)');
  const [x, y] = await check.run<[number, number]>(`(() => {
    const { x, y, width, height } = document.querySelector('[data-focus^="pairing-allow:"]').getBoundingClientRect();
    return [x + width / 2, y + height / 2];
  })()`);
  for (const kind of ['move', 'press', 'release'] as const) await check.pointer(kind, x, y);
  await until(() => prompt.window?.visible === false);

  const granted = await ask(FIRST);
  assert.deepEqual([granted.status, granted.body.state], [200, 'granted']);
  const range = 'from=2026-10-20T00:00:00Z&to=2026-10-21T00:00:00Z';
  const read = await api.get(`/api/v1/signals?${range}`, `Bearer ${granted.body.token}`);
  assert.deepEqual([read.status, read.body.signals], [200, []]);

  await ask(SECOND);
  await until(() => prompt.window?.visible);
  await check.run('document.querySelector(".pairing-prompt-x").click()');
  await until(() => prompt.window?.visible === false);
  // It comes back with both questions, and higher than it went.
  await ask(THIRD);
  await until(() => prompt.window?.visible);
  await until(fits);
  for (const request of [SECOND, THIRD]) assert.equal((await ask(request, '&cancel=1')).status, 410);
  assert.equal(prompt.window?.visible, false);
  assert.deepEqual(problems, []);
});
