import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { UiPairingRequest } from '../../../src/shared/bridge/pairing.js';
import { PRODUCTION_ORIGINS } from '../../../src/shared/config/origins.js';
import { formatDateDigits } from '../../../src/shared/i18n/formatters.js';
import { openWindow, savedConfig } from './testWindow.js';

const ORIGIN = 'https://calendar.test';
const [RELEASE = ''] = PRODUCTION_ORIGINS;

function question(origin: string): UiPairingRequest {
  const request = 'a'.repeat(22);
  return {
    request,
    origin,
    client: 'Chrome',
    createdAtMs: 0,
    expiresInMs: 1,
    environment: null,
    testEnvironment: false,
  };
}

test('a token is told once, and named after the day when nobody named it', async (t) => {
  const { ask, host } = await openWindow(t);
  const labels: string[] = [];
  for (const label of ['', '\u0007 ', 'Laptop']) {
    const created = await ask('tracker:token-create', { origin: RELEASE, label });
    assert.ok(created.ok);
    assert.equal(host.tokens.list().length, labels.length + 1);
    labels.push(created.value.record.label);
  }
  const date = formatDateDigits(Date.now());
  assert.deepEqual(labels, [`Kalender (${date})`, `Kalender (${date}, 2)`, 'Laptop']);

  const view = await ask('tracker:pairing');
  const [first] = view.origins;
  assert.deepEqual([first?.origin, first?.removable, first?.tokens.length], [RELEASE, false, 3]);
  assert.ok(!JSON.stringify(view).includes('tokenHash'));
  const id = first?.tokens[0]?.id;
  const revoked = await ask('tracker:token-revoke', { id });
  assert.ok(revoked.ok && revoked.value.origins[0]?.tokens.length === 2);
  assert.equal((await ask('tracker:token-revoke', { id })).ok, false);
});

test('an address that goes takes its tokens and questions along', async (t) => {
  const answered: unknown[] = [];
  const window = await openWindow(t, {
    pairing: {
      list: () => [question(ORIGIN), question(RELEASE)],
      answer: (request, allow) => {
        answered.push([request, allow]);
        return { ok: true, granted: allow };
      },
    },
  });
  const { ask, host } = window;
  // What an interrupted removal left behind must not become valid again.
  host.tokens.create(ORIGIN);
  const added = await ask('tracker:origin-add', { origin: 'calendar.test/day' });
  assert.deepEqual(added.ok && added.value.origins.at(-1), {
    origin: ORIGIN,
    removable: true,
    environment: null,
    testEnvironment: false,
    tokens: [],
  });
  await ask('tracker:token-create', { origin: ORIGIN });

  const removed = await ask('tracker:origin-remove', { origin: ORIGIN });
  assert.ok(removed.ok);
  assert.deepEqual([removed.value.revokedTokens, removed.value.warning], [1, undefined]);
  assert.deepEqual(answered, [[question(ORIGIN).request, false]]);
  assert.ok(!savedConfig(window).api.allowedOrigins.includes(ORIGIN));
  assert.deepEqual(await ask('tracker:origin-remove', { origin: RELEASE }), {
    ok: false,
    message: 'This address of Orvane stays allowed.',
  });
});

test('the switch and the port of the API are changed one at a time', async (t) => {
  const { ask } = await openWindow(t);
  const answer = await ask('tracker:api-set', { port: 50_000 });
  assert.deepEqual(answer.ok && [answer.value.apiEnabled, answer.value.apiPort], [false, 50_000]);
  assert.equal((await ask('tracker:api-set', {})).ok, false);
});

test('the browser is sent to the calendar that was there last, and nowhere else', async (t) => {
  const { ask, host, machine, shell } = await openWindow(t);
  const open = () => ask('tracker:calendar-open', { dayKey: '2026-07-06' });
  assert.match(await open(), /^No calendar is paired\./);
  const { tokens } = host;
  tokens.create(RELEASE);
  const { record } = tokens.create(PRODUCTION_ORIGINS[1] ?? '');
  tokens.create('https://no-longer-allowed.test');
  tokens.touch(record.id, machine.clock.now() + 1);
  assert.equal(await open(), '');
  assert.equal(await ask('tracker:pairing-open-calendar'), '');
  assert.deepEqual(shell.desktop.opened, [
    `${PRODUCTION_ORIGINS[1]}/app/timesheetcalendar?date=2026-07-06`,
    `${RELEASE}/app/timesheetcalendar?novlet=pair`,
  ]);
  shell.desktop.problem = 'no browser';
  assert.equal(await open(), 'The browser could not be opened: no browser');
  assert.equal(await ask('tracker:calendar-open', { dayKey: '2026-02-30' }), 'This date does not exist.');
});
