import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  isPairingRequestId,
  parsePairingQuery,
  validatePairingAnswer,
} from '../../../src/core/pairing/pairingInput.js';
import { PairingRequests } from '../../../src/core/pairing/pairingRequests.js';
import { FakeClock } from '../../../src/shared/model/clock.js';

const CALENDAR = 'https://calendar.example';
const OTHER = 'https://other.example';
const SECOND = 1_000;
const MINUTE = 60 * SECOND;

/** A store whose tokens are in `valid` while they are. */
function pairing() {
  const clock = new FakeClock(10 * 60 * MINUTE);
  const valid = new Set<string>();
  let changes = 0;
  let issued = 0;
  const requests = new PairingRequests({
    clock,
    createToken: (origin, label) => {
      issued += 1;
      const token = `${label} of ${origin} ${issued}`;
      valid.add(token);
      return { id: token, token };
    },
    revokeToken: (id) => valid.delete(id),
  });
  requests.subscribe(() => {
    changes += 1;
  });
  const changesOf = (call: () => unknown) => {
    const before = changes;
    call();
    return changes - before;
  };
  return { clock, requests, valid, changesOf };
}

test('an allowed calendar can collect its token for a minute, and keeps it', () => {
  const { clock, requests, valid, changesOf } = pairing();
  const ask = (client = 'Firefox') => requests.ask(CALENDAR, 'q', client);
  assert.deepEqual(ask(), { kind: 'pending', expiresInMs: 2 * MINUTE, created: true, client: 'Firefox' });
  clock.advance(MINUTE);
  assert.deepEqual(ask('Edge'), { kind: 'pending', expiresInMs: MINUTE, created: false, client: 'Firefox' });
  assert.equal(requests.answer('q', true), 'granted');
  assert.equal(requests.answer('q', false), 'gone');
  assert.equal(requests.nextDeadlineMs(), clock.now() + MINUTE);

  const [token = ''] = valid;
  const granted = { kind: 'granted', token, client: 'Firefox' };
  assert.equal(
    changesOf(() => assert.deepEqual(ask(), granted)),
    1,
  );
  assert.equal(
    changesOf(() => assert.deepEqual(ask(), granted)),
    0,
  );
  assert.equal(requests.withdraw(CALENDAR, 'q'), 'gone');
  clock.advance(MINUTE);
  assert.deepEqual(ask(), { kind: 'expired', client: 'Firefox' });
  assert.deepEqual([...valid], [token]);
  assert.equal(requests.nextDeadlineMs(), null);
});

test('a token that nobody collects is revoked', () => {
  const { clock, requests, valid } = pairing();
  for (const giveUp of [() => requests.withdraw(CALENDAR, 'b'), () => clock.advance(MINUTE)]) {
    requests.ask(CALENDAR, 'b', 'Safari');
    requests.answer('b', true);
    assert.equal(valid.size, 1);
    giveUp();
    requests.sweep();
    assert.equal(valid.size, 0);
    clock.advance(10 * MINUTE);
  }
});

test('a question waits two minutes, and its id answers for it ten more', () => {
  const { clock, requests, changesOf } = pairing();
  requests.ask(CALENDAR, 'late', 'Opera');
  requests.ask(CALENDAR, 'denied', 'Opera');
  requests.answer('denied', false);
  clock.advance(2 * MINUTE - 1);
  assert.equal(requests.pending()[0]?.expiresInMs, 1);
  clock.advance(1);
  assert.equal(
    changesOf(() => assert.equal(requests.answer('late', true), 'gone')),
    1,
  );
  assert.equal(requests.ask(CALENDAR, 'late', '').kind, 'expired');
  assert.equal(requests.ask(CALENDAR, 'denied', '').kind, 'denied');
  clock.advance(10 * MINUTE);
  assert.equal(requests.ask(CALENDAR, 'late', '').kind, 'pending');
});

test('nobody sees or ends the question of another origin', () => {
  const { requests } = pairing();
  requests.ask(CALENDAR, 'q', 'Edge');
  assert.deepEqual(requests.ask(OTHER, 'q', 'Edge'), { kind: 'forbidden' });
  assert.equal(requests.withdraw(OTHER, 'q'), 'forbidden');
  assert.equal(requests.pending().length, 1);
});

test('an origin can neither fill the screen nor keep asking', () => {
  const { clock, requests } = pairing();
  for (const id of ['1', '2', '3']) requests.ask(CALENDAR, id, '');
  clock.advance(30_500);
  assert.deepEqual(requests.ask(CALENDAR, '4', ''), { kind: 'limited', retryAfterSec: 90 });
  assert.equal(requests.ask(OTHER, '4', '').kind, 'pending');
  for (const id of ['1', '2', '3']) requests.withdraw(CALENDAR, id);
  for (const id of ['5', '6', '7', '8', '9', '10', '11']) {
    assert.equal(requests.ask(CALENDAR, id, '').kind, 'pending');
    requests.answer(id, false);
  }
  assert.deepEqual(requests.ask(CALENDAR, '12', ''), { kind: 'limited', retryAfterSec: 30 });
  clock.advance(29_500);
  assert.equal(requests.ask(CALENDAR, '12', '').kind, 'pending');
});

test('a clock that is set back ends what would last too long', () => {
  const { clock, requests, valid } = pairing();
  for (let i = 0; i < 10; i += 1) {
    requests.ask(CALENDAR, `${i}`, '');
    requests.answer(`${i}`, i === 0);
  }
  clock.set(clock.now() - 60 * MINUTE);
  assert.equal(requests.ask(CALENDAR, 'new', '').kind, 'pending');
  assert.equal(valid.size, 0);
});

test('a question waits on when its token cannot be made', () => {
  const clock = new FakeClock();
  const createToken = () => {
    throw new Error('disk full');
  };
  const requests = new PairingRequests({ clock, createToken, revokeToken: () => {} });
  requests.ask(CALENDAR, 'q', '');
  assert.throws(() => requests.answer('q', true), /disk full/);
  assert.equal(requests.pending().length, 1);
});

test('a question names its id and its browser once, and only known browsers are shown', () => {
  const id = 'a-Z_0'.repeat(5);
  const cases: [query: string, client: string | null][] = [
    [`request=${id}&client=+Firefox+`, 'Firefox'],
    [`request=${id}&client=firefox`, 'Browser'],
    [`request=${id}&client=`, 'Browser'],
    [`request=${id}`, null],
    [`request=${id}&client=Edge&client=Edge`, null],
    [`request=${id}&request=${id}&client=Edge`, null],
    [`request=${id}&client=Edge&cancel=0`, null],
    [`request=${id}&client=Edge&cancel=1&cancel=1`, null],
    ['client=Edge', null],
  ];
  for (const [query, client] of cases) {
    assert.equal(parsePairingQuery(new URLSearchParams(query))?.client ?? null, client, query);
  }
  assert.equal(parsePairingQuery(new URLSearchParams(`request=${id}&client=Edge&cancel=1`))?.cancel, true);
  const ids = ['a'.repeat(21), 'a'.repeat(22), 'a'.repeat(64), 'a'.repeat(65), `${id}+`, `${id}\n`, null];
  assert.deepEqual(ids.map(isPairingRequestId), [false, true, true, false, false, false, false]);
  assert.deepEqual(validatePairingAnswer({ request: id, allow: true, more: 1 }), {
    ok: true,
    request: id,
    allow: true,
  });
  for (const payload of [null, [], { request: 'a', allow: true }, { request: id, allow: 'yes' }]) {
    assert.equal(validatePairingAnswer(payload).ok, false);
  }
});
