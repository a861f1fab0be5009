import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import dbus from 'dbus-native';
import { tempFolder } from '../../support/tempFolder.js';
import { until } from '../../support/until.js';
import { desktopOn, type Method, privateBus, standIn } from './privateBus.js';

const ROOT = '/org/freedesktop/secrets';

/** The user's vault with one collection; items stay for the life of the object, and a locked one shows none. */
async function vault(t: TestContext, address: string) {
  const items: unknown[][] = [];
  const state = { exists: true, locked: false, knowsPassword: true, prompts: 0, items };
  const service = {
    name: 'org.freedesktop.Secret.Service',
    methods: {
      OpenSession: ['sv', 'vo', [], []] as Method,
      SearchItems: ['a{ss}', 'aoao', [], []] as Method,
      ReadAlias: ['s', 'o', [], []] as Method,
      CreateCollection: ['a{sv}s', 'oo', [], []] as Method,
      Unlock: ['ao', 'aoo', [], []] as Method,
    },
  };
  const prompt = { name: 'org.freedesktop.Secret.Prompt', methods: { Prompt: ['s', '', [], []] as Method } };
  const collection = {
    name: 'org.freedesktop.Secret.Collection',
    properties: { Locked: 'b' },
    methods: { CreateItem: ['a{sv}(oayays)b', 'oo', [], []] as Method },
  };
  const item = { name: 'org.freedesktop.Secret.Item', methods: { GetSecret: ['o', '(oayays)', [], []] as Method } };
  const objects = [
    [
      ROOT,
      service,
      {
        OpenSession: () => [new dbus.Variant('s', ''), `${ROOT}/session/1`],
        SearchItems: () => [state.locked ? [] : items.map((_, index) => `${ROOT}/item/${index}`), []],
        ReadAlias: () => (state.exists ? `${ROOT}/login` : '/'),
        CreateCollection: () => ['/', `${ROOT}/prompt/1`],
        Unlock: (paths: string[]) => (state.locked ? [[], `${ROOT}/prompt/1`] : [paths, '/']),
      },
    ],
    [
      `${ROOT}/prompt/1`,
      prompt,
      {
        Prompt: () => {
          state.prompts += 1;
          state.locked = !state.knowsPassword;
          state.exists ||= state.knowsPassword;
          const result = [state.locked, new dbus.Variant('ao', [])];
          bus.sendSignal(`${ROOT}/prompt/1`, prompt.name, 'Completed', 'bv', result);
        },
      },
    ],
    [
      `${ROOT}/login`,
      collection,
      {
        get Locked() {
          return state.locked;
        },
        CreateItem: (_properties: unknown, secret: unknown[]) => {
          items.push(secret);
          return [`${ROOT}/item/0`, '/'];
        },
      },
    ],
    [`${ROOT}/item/0`, item, { GetSecret: () => items[0] }],
  ] as const;
  const { bus } = await standIn(t, address, 'org.freedesktop.secrets', objects);
  return state;
}

test('a secret outlives the program and opens again with the key of the vault', async (t) => {
  const address = await privateBus(t);
  const state = await vault(t, address);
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

test('only who saves a key or asks is asked for the password, and the key stays the one of the vault', async (t) => {
  const address = await privateBus(t);
  const state = await vault(t, address);
  state.exists = false;
  const first = (await desktopOn(t, address)).desktop;
  await first.secrets.askVault?.();
  assert.deepEqual([first.secrets.locked?.(), state.prompts], [true, 0]);
  await first.secrets.openVault?.();
  const secret = first.secrets.encrypt('sk');

  Object.assign(state, { locked: true, knowsPassword: false });
  const { secrets } = (await desktopOn(t, address)).desktop;
  await secrets.askVault?.();
  assert.deepEqual([secrets.available(), secrets.locked?.(), state.prompts], [false, true, 1]);
  await secrets.openVault?.();
  assert.deepEqual([secrets.available(), secrets.locked?.(), state.prompts], [false, true, 2]);
  state.knowsPassword = true;
  await secrets.openVault?.();
  assert.deepEqual([secrets.locked?.(), secrets.decrypt(secret), state.items.length], [false, 'sk', 1]);
});

test('the vault of Plasma, which a login without a password leaves out, is started for who saves a key or asks', async (t) => {
  const name = 'org.kde.kwalletd6';
  const sign = path.join(tempFolder(t), 'started');
  const address = await privateBus(t, { [name]: `/usr/bin/touch ${sign}` });
  const { secrets } = (await desktopOn(t, address)).desktop;
  await secrets.askVault?.();
  assert.deepEqual([secrets.available(), secrets.locked?.(), existsSync(sign)], [false, true, false]);
  const opened = secrets.openVault?.();
  await until(() => existsSync(sign));
  await standIn(t, address, name, []);
  await vault(t, address);
  await opened;
  assert.equal(secrets.available(), true);

  const switchedOff = (await desktopOn(t, await privateBus(t, { [name]: '/bin/false' }))).desktop.secrets;
  await switchedOff.openVault?.();
  assert.deepEqual([switchedOff.available(), switchedOff.locked?.()], [false, false]);
});
