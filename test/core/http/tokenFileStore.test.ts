import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { hashToken } from '../../../src/core/http/bearerTokens.js';
import { TokenFileStore } from '../../../src/core/http/tokenFileStore.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { tempFolder } from '../../support/tempFolder.js';

const CALENDAR = 'https://calendar.example';

function tokenFile(t: TestContext) {
  const file = path.join(tempFolder(t), 'tokens.json');
  const clock = new FakeClock(1_000_000);
  const open = () => new TokenFileStore(file, clock);
  const aside = `${file}.aside`;
  return {
    clock,
    file,
    open,
    /** A folder in the file's place can be neither read nor replaced. */
    block() {
      renameSync(file, aside);
      mkdirSync(file);
    },
    unblock() {
      rmSync(file, { recursive: true });
      renameSync(aside, file);
    },
  };
}

test('a token is known after a restart, and its text is nowhere in the file', (t) => {
  const { clock, file, open } = tokenFile(t);
  assert.deepEqual(open().list(), []);
  const { record, token } = open().create(CALENDAR);
  assert.match(token, /^[\w-]{43}$/);
  assert.deepEqual(open().list(), [record]);
  assert.deepEqual(record, {
    id: record.id,
    tokenHash: hashToken(token),
    origin: CALENDAR,
    label: CALENDAR,
    createdAtMs: clock.now(),
    lastUsedMs: null,
  });
  assert.equal(readFileSync(file, 'utf8'), `${JSON.stringify({ version: 1, tokens: [record] }, null, 2)}\n`);
});

test('a used token costs at most one write a minute', (t) => {
  const { clock, open } = tokenFile(t);
  const tokens = open();
  const { id } = tokens.create(CALENDAR).record;
  const usedInFile = () => open().list()[0]?.lastUsedMs;
  const createdMs = clock.now();
  tokens.touch(id, clock.advance(59_999));
  assert.equal(usedInFile(), null);
  tokens.touch(id, clock.advance(1));
  assert.equal(usedInFile(), createdMs + 60_000);
  tokens.touch(id, clock.advance(5));
  tokens.flush();
  assert.equal(usedInFile(), createdMs + 60_005);
});

test('a revoked token stays revoked, also when the file takes the news later', (t) => {
  const { block, open, unblock } = tokenFile(t);
  const tokens = open();
  const { id } = tokens.create(CALENDAR, 'Firefox').record;
  tokens.create('https://other.example');
  block();
  assert.throws(() => tokens.revoke(id));
  assert.equal(tokens.list().length, 1);
  unblock();
  assert.equal(open().list().length, 2);
  tokens.flush();
  assert.deepEqual(
    open()
      .list()
      .map(({ origin }) => origin),
    ['https://other.example'],
  );
  assert.equal(tokens.revoke(id), false);
  assert.equal(tokens.revokeForOrigin('https://other.example'), 1);
  assert.deepEqual(open().list(), []);
});

test('a token that could not be stored was never made', (t) => {
  const { block, open, unblock } = tokenFile(t);
  const tokens = open();
  tokens.create(CALENDAR);
  block();
  assert.throws(() => tokens.create(CALENDAR));
  assert.equal(tokens.list().length, 1);
  unblock();
  tokens.flush();
  assert.equal(open().list().length, 1);
});

test('a file that cannot be read for a moment loses no pairing', (t) => {
  const { block, open, unblock } = tokenFile(t);
  const { id } = open().create(CALENDAR).record;
  const tokens = open();
  block();
  assert.deepEqual(tokens.list(), []);
  assert.throws(() => tokens.create(CALENDAR));
  assert.throws(() => tokens.revoke(id));
  unblock();
  assert.equal(tokens.list()[0]?.id, id);
});

test('what could never authenticate anything is not read from the file', (t) => {
  const { file, open } = tokenFile(t);
  const tokenHash = 'AB'.repeat(32);
  const good = { id: 'a', tokenHash, origin: CALENDAR, createdAtMs: '7', lastUsedMs: 1.5 };
  const unusable = [null, { ...good, id: '' }, { ...good, id: 'b', tokenHash: 'ab' }, { ...good, origin: 'twice' }];
  writeFileSync(file, JSON.stringify({ version: 9, tokens: [good, ...unusable] }));
  const read = { ...good, tokenHash: tokenHash.toLowerCase(), label: CALENDAR, createdAtMs: 0, lastUsedMs: 2 };
  assert.deepEqual(open().list(), [read]);
  writeFileSync(file, '{"tokens": [');
  assert.deepEqual(open().list(), []);
});
