import assert from 'node:assert/strict';
import { after, beforeEach, test } from 'node:test';
import type { UiPairing } from '../../../../src/shared/bridge/pairing.js';
import type { TrackerAnswers, TrackerChannel } from '../../../../src/shared/bridge/trackerApi.js';
import { PageStage, type StagedPage } from '../../../support/pages.js';
import { trackerAnswers } from '../../../support/trackerAnswers.js';
import {
  focus,
  focusedKey,
  openPairing,
  pairedToken,
  pairingOrigin,
  pairingQuestion,
  pairingView,
  passSeconds,
  press,
  RELEASE,
  textOf,
  textsAfterPress,
} from '../../pairingPage.js';

const BANNER = '.pairing-main > p.banner';
const OWN = 'https://zeit.example:8443';
const A = pairingQuestion('a');
const B = pairingQuestion('b');

/** What the main process knows and answers; a test changes it while the page is open. */
let view: UiPairing;
let answers: { [Channel in TrackerChannel]?: TrackerAnswers[Channel] };
let payloads: unknown[];

const stage = new PageStage();
after(() => stage.close());
let page: StagedPage;

beforeEach(async () => {
  view = pairingView();
  answers = {};
  payloads = [];
  const change = (channel: TrackerChannel) => (payload: unknown) => {
    payloads.push(payload);
    return answers[channel] as never;
  };
  page = await stage.open({
    answers: trackerAnswers({
      'tracker:pairing': () => view,
      'tracker:pairing-answer': change('tracker:pairing-answer'),
      'tracker:api-set': change('tracker:api-set'),
      'tracker:origin-add': change('tracker:origin-add'),
      'tracker:token-create': change('tracker:token-create'),
      'tracker:token-revoke': change('tracker:token-revoke'),
    }),
  });
  await page.until(() => document.querySelector('.tab.is-active'));
  // Keeps the timers of the area in sight, and those for later in the test's hand.
  await page.run(() => {
    const polls = new Set<unknown>();
    const later: (() => void)[] = [];
    Object.assign(globalThis, { polls, later });
    const { setInterval: start, clearInterval: stop, setTimeout: wait } = globalThis;
    globalThis.setInterval = ((run: () => void, ms: number) => {
      const id = start(run, ms);
      if (ms === 5000) polls.add(id);
      return id;
    }) as typeof setInterval;
    globalThis.clearInterval = (id) => {
      polls.delete(id);
      stop(id);
    };
    globalThis.setTimeout = ((run: () => void, ms: number) =>
      ms > 60_000 ? later.push(run) : wait(run, ms)) as typeof setTimeout;
  });
  await openPairing(page);
});

const banner = () => textOf(page, BANNER);
const appears = (selector: string) => page.until((wanted) => document.querySelector(wanted) !== null, selector);
const disappears = (selector: string) => page.until((wanted) => document.querySelector(wanted) === null, selector);
const type = (key: string, text: string) =>
  page.run(
    (wanted, typed) => {
      const input = document.querySelector<HTMLInputElement>(`[data-focus="${wanted}"]`);
      input?.focus();
      if (input) input.value = typed;
      input?.dispatchEvent(new Event('input'));
    },
    key,
    text,
  );

function push(requests: UiPairing['requests']): void {
  view = { ...view, requests };
  page.window.push('tracker:pairing-requests-changed', requests);
}

test('a question is answered in the area, and the answer is told until there is other news', async () => {
  await appears('.pair-ways');
  await passSeconds(page, 0);
  push([A]);
  await appears('.pairing-request');
  await disappears('.pair-ways');
  const [hint] = await textsAfterPress(page, `pairing-allow:${A.request}`, BANNER);
  assert.match(hint ?? '', /^Einen Moment/);
  assert.deepEqual(payloads, []);

  await passSeconds(page, 2);
  answers['tracker:pairing-answer'] = { ok: true, granted: true };
  await press(page, `pairing-allow:${A.request}`);
  await appears('.banner.is-ok');
  assert.deepEqual(payloads, [{ request: A.request, allow: true }]);
  assert.equal(await focusedKey(page), 'api-enabled');
  push([]);
  await disappears('.pairing-request');
  assert.equal(await banner(), undefined);
});

test('the focus of a question that has gone moves to the next one, not to its buttons', async () => {
  push([A, B]);
  await appears(`[data-focus="pairing-card:${B.request}"]`);
  await focus(page, `pairing-allow:${A.request}`);
  push([B]);
  await disappears(`[data-focus="pairing-card:${A.request}"]`);
  assert.equal(await focusedKey(page), `pairing-card:${B.request}`);
});

test('the area looks for news only while it is seen, and never disturbs who is typing', async () => {
  const polls = () => page.run(() => (globalThis as unknown as { polls: Set<unknown> }).polls.size);
  await page.run(() => document.getElementById('tabbutton-koppeln')?.click());
  assert.equal(await polls(), 1);
  await press(page, 'filter-rejected');
  await press(page, 'manual-pairing');
  await type('token-label', 'Lapt');

  page.window.push('tracker:window-visibility', false);
  assert.equal(await polls(), 0);
  const entry = { atMs: Date.now(), origin: null, path: '/api/v1/info', status: 404, outcome: 'not_found' };
  view = {
    ...view,
    origins: [pairingOrigin(RELEASE, [pairedToken('t', 'Chrome', Date.now())])],
    accessLog: [entry, { ...entry, status: 200, outcome: 'ok' }],
  };
  page.window.push('tracker:window-visibility', true);
  await appears('.feed-item');
  assert.equal(await textOf(page, '.pairing-feed'), await textOf(page, '.feed-item'), 'the filter holds');
  assert.match((await textOf(page, '.feed-item')) ?? '', /not_foundohne Absender · \/info$/);
  assert.match((await textOf(page, '.pairing-status')) ?? '', /^calendar.orvane.example liest/);
  assert.deepEqual([await focusedKey(page), await polls()], ['token-label', 1]);

  await page.run(() => document.getElementById('tabbutton-daten')?.click());
  assert.equal(await polls(), 0);
});

test('a screen reader hears of a calendar that begins or ends to read, and not of every minute since', async () => {
  /** Whether the area says something when it looks again, so long after the last use. */
  const isTold = async (minutesAgo: number) => {
    const lastUsedMs = Date.now() - minutesAgo * 60_000;
    view = { ...view, origins: [pairingOrigin(RELEASE, [pairedToken('t', 'Chrome', lastUsedMs)])] };
    await page.run(() => {
      document.querySelector('#panel-koppeln + [aria-live]')?.replaceChildren('former');
      document.querySelector('.pairing-status')?.classList.add('is-former');
    });
    for (const isVisible of [false, true]) page.window.push('tracker:window-visibility', isVisible);
    await appears('.pairing-status:not(.is-former)');
    const said = await textOf(page, '#panel-koppeln + [aria-live]');
    // A new text follows an empty moment.
    await page.until(() => document.querySelector('#panel-koppeln + [aria-live]')?.textContent !== '');
    return said !== 'former';
  };
  const told: boolean[] = [];
  for (const minutesAgo of [1, 2, 11, 12, 13, 0]) told.push(await isTold(minutesAgo));
  assert.deepEqual(told, [true, false, true, false, false, true]);
});

test('a port that is refused stays to be corrected, and one that is taken shows in the address', async () => {
  answers['tracker:api-set'] = { ok: false, message: 'Bitte eine ganze Zahl eingeben.' };
  await type('api-port', '');
  await press(page, 'api-port-apply');
  await appears('#api-port-error');
  const field = () =>
    page.run(() => {
      const { value, ariaInvalid } = document.querySelector<HTMLInputElement>('[data-focus="api-port"]') ?? {};
      const isOpen = document.querySelector<HTMLDetailsElement>('.connection-details')?.open;
      return [value, ariaInvalid, isOpen, document.querySelector<HTMLInputElement>('.copy-value')?.value];
    });
  assert.deepEqual(await field(), ['', 'true', true, 'http://127.0.0.1:41337']);

  const taken = pairingView({ apiPort: 5000, apiAddress: 'http://127.0.0.1:5001' });
  answers['tracker:api-set'] = { ok: true, value: taken };
  await type('api-port', '5 000');
  await press(page, 'api-port-apply');
  await disappears('#api-port-error');
  assert.deepEqual(await field(), ['5000', null, true, 'http://127.0.0.1:5001']);
  assert.match((await textOf(page, '.connection-details .hint')) ?? '', /^Port 5000 war belegt, Novlet nimmt 5001/);
  assert.deepEqual([payloads[1], await focusedKey(page)], [{ port: 5000 }, 'api-port']);
});

test('an address is added, gets a token that is seen for ten minutes, and is forgotten with its last calendar', async () => {
  const withOwn = (...tokens: ReturnType<typeof pairedToken>[]) =>
    pairingView({ origins: [...pairingView().origins, pairingOrigin(OWN, tokens)] });
  await press(page, 'manual-pairing');
  await page.run(() => {
    const list = document.querySelector<HTMLSelectElement>('#pair-origin');
    if (list) list.value = '__new';
    list?.dispatchEvent(new Event('change'));
  });
  assert.equal(await focusedKey(page), 'new-origin');
  view = withOwn();
  answers['tracker:origin-add'] = { ok: true, value: view };
  await type('new-origin', 'zeit.example:8443/app');
  await press(page, 'add-origin');
  await appears('.banner.is-ok');
  assert.equal(await banner(), `${OWN} ist jetzt erlaubt. Erstelle dafür ein Token.`);
  assert.equal(await focusedKey(page), 'token-label');

  const record = pairedToken('new', 'Laptop', null);
  view = withOwn(record);
  answers['tracker:token-create'] = { ok: true, value: { origin: OWN, token: 'plain', record, apiAddress: null } };
  await type('token-label', 'Laptop');
  await press(page, 'create-token');
  await appears('.is-fresh');
  assert.deepEqual(payloads.at(-1), { origin: OWN, label: 'Laptop' });
  assert.deepEqual(await page.run(() => getSelection()?.toString()), 'plain');
  await page.run(() => {
    document.getElementById('tabbutton-daten')?.click();
    for (const run of (globalThis as unknown as { later: (() => void)[] }).later) run();
  });
  assert.equal(await page.run(() => document.querySelector('[data-focus="value:token"]')), null);

  await openPairing(page);
  assert.equal(await banner(), undefined);
  view = withOwn();
  answers['tracker:token-revoke'] = { ok: true, value: view };
  await press(page, 'revoke:new');
  await page.run(() => document.querySelector<HTMLElement>('dialog .btn-primary')?.click());
  await appears('.forget-offer');
  assert.equal(await focusedKey(page), 'forget-origin');
  assert.deepEqual(page.problems, []);
});

test('an area that could not be read offers to try again', async () => {
  let failure: Error | null = new Error('database is locked');
  const read = () => {
    if (failure) throw failure;
    return view;
  };
  page = await stage.open({ answers: trackerAnswers({ 'tracker:pairing': read }) });
  await page.until(() => document.querySelector('.tab.is-active'));
  await page.run(() => document.getElementById('tabbutton-koppeln')?.click());
  await appears('#panel-koppeln > .banner');
  assert.match((await textOf(page, '#panel-koppeln')) ?? '', /^database is locked/);
  failure = null;
  await press(page, 'retry');
  await appears('#panel-koppeln .calendars');
});
