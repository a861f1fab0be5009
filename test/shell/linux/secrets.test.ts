import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import dbus from 'dbus-native';
import { desktopOn, type Method, privateBus, standIn } from './privateBus.js';

const ROOT = '/org/freedesktop/secrets';

/** The user's vault with one collection; items stay for the life of the object. */
function vault() {
  const items: unknown[][] = [];
  const state = { locked: false, items };
  const service = {
    name: 'org.freedesktop.Secret.Service',
    methods: {
      OpenSession: ['sv', 'vo', [], []] as Method,
      SearchItems: ['a{ss}', 'aoao', [], []] as Method,
      ReadAlias: ['s', 'o', [], []] as Method,
    },
  };
  const collection = {
    name: 'org.freedesktop.Secret.Collection',
    methods: { CreateItem: ['a{sv}(oayays)b', 'oo', [], []] as Method },
  };
  const item = { name: 'org.freedesktop.Secret.Item', methods: { GetSecret: ['o', '(oayays)', [], []] as Method } };
  const objects = [
    [
      ROOT,
      service,
      {
        OpenSession: () => [new dbus.Variant('s', ''), `${ROOT}/session/1`],
        SearchItems: () => {
          const found = items.map((_, index) => `${ROOT}/item/${index}`);
          return state.locked ? [[], found] : [found, []];
        },
        ReadAlias: () => `${ROOT}/login`,
      },
    ],
    [
      `${ROOT}/login`,
      collection,
      {
        CreateItem: (_properties: unknown, secret: unknown[]) => {
          items.push(secret);
          return [`${ROOT}/item/0`, '/'];
        },
      },
    ],
    [`${ROOT}/item/0`, item, { GetSecret: () => items[0] }],
  ] as const;
  return { state, objects };
}

test('a secret outlives the program and opens again with the key of the vault', async (t) => {
  const address = await privateBus(t);
  const { state, objects } = vault();
  await standIn(t, address, 'org.freedesktop.secrets', objects);
  const first = (await desktopOn(t, address)).desktop;
  while (!first.secrets.available()) await turn();
  const secret = first.secrets.encrypt('sk-ü');
  first.close();
  assert.equal(Buffer.from(secret).includes('sk-'), false);
  assert.equal(state.items.length, 1);

  state.locked = true;
  const second = (await desktopOn(t, address)).desktop;
  assert.equal(second.secrets.available(), false);
  state.locked = false;
  while (!second.secrets.available()) await turn();
  assert.equal(second.secrets.decrypt(secret), 'sk-ü');
  assert.equal(state.items.length, 1);
  const damaged = Buffer.from(secret);
  damaged[damaged.length - 1] = ~(damaged.at(-1) ?? 0) & 0xff;
  assert.throws(() => second.secrets.decrypt(damaged));
});
