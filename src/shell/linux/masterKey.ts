import { randomBytes } from 'node:crypto';
import dbus from 'dbus-native';
import { withDeadline } from '../../shared/base/deadline.js';
import { t } from '../../shared/i18n/texts.js';
import { VaultLockedError } from '../common/keySecrets.js';
import type { Off } from '../contract.js';
import { type Bus, type BusObject, DAEMON } from './bus.js';

const KEY_BYTES = 32;
const NOTHING = '/';
/** The name of a first vault, in which other programs will keep their things as well. */
const NEW_VAULT = { de: 'Standard', en: 'Default' };

type Secret = readonly [session: string, parameters: Buffer, value: Buffer, contentType: string];

const vault = (path: string, name: string): BusObject => ({
  service: 'org.freedesktop.secrets',
  path,
  interface: `org.freedesktop.Secret.${name}`,
});
const SERVICE = vault('/org/freedesktop/secrets', 'Service');

/**
 * The vault of Plasma 6. The bus starts it by this name alone, and a login without a password does not start it at all.
 */
const PLASMA_VAULT = 'org.kde.kwalletd6';
const START_TIMEOUT_MS = 10_000;
/** Where we have started it. If it is gone again its user has switched it off, and no password would open it. */
const started = new WeakSet<Bus>();

/** The program's own key in the user's vault, made at the first call. Asks the user nothing: rejects for a locked vault. */
export async function fetchMasterKey(bus: Bus, programName: string): Promise<Buffer> {
  if (!started.has(bus) && (await isAsleep(bus))) throw new VaultLockedError();
  const collection = await defaultCollection(bus);
  const isOpen = collection !== NOTHING && !(await bus.property<boolean>(vault(collection, 'Collection'), 'Locked'));
  // What passes between two programs of one user needs no cipher on a bus that only this user can join.
  const [, session] = await bus.call<[unknown, string]>(SERVICE, 'OpenSession', 'sv', [
    'plain',
    new dbus.Variant('s', ''),
  ]);
  const stored = await findKey(bus, session, programName);
  if (stored) return stored;
  // Some vaults show nothing while they are locked. One that was opened only since may hold the key all the same.
  if (!isOpen) throw new VaultLockedError();
  await createKey(bus, session, collection, programName);
  // Read back, because another copy of the program may have been first.
  const created = await findKey(bus, session, programName);
  if (!created) throw new Error('the vault did not keep the key');
  return created;
}

/**
 * Has the desktop ask the user for the password of a locked vault, or for that of a first one. Settles when that is
 * over, whatever the answer was.
 */
export async function unlockVault(bus: Bus, programName: string): Promise<void> {
  if (await isAsleep(bus)) await wake(bus);
  const [collection, [, locked]] = await Promise.all([defaultCollection(bus), searchKey(bus, programName)]);
  // The key may lie in another vault than the one in which it would be made today.
  const paths = locked.length > 0 ? locked : [collection];
  const label = { 'org.freedesktop.Secret.Collection.Label': t(NEW_VAULT) };
  const [, prompt] = paths.includes(NOTHING)
    ? await bus.call<[string, string]>(SERVICE, 'CreateCollection', 'a{sv}s', [label, 'default'])
    : await bus.call<[string[], string]>(SERVICE, 'Unlock', 'ao', [paths]);
  if (prompt !== NOTHING) await answerTo(bus, vault(prompt, 'Prompt'));
}

async function answerTo(bus: Bus, prompt: BusObject): Promise<void> {
  const offs: Off[] = [];
  try {
    await new Promise<void>((resolve, reject) => {
      offs.push(bus.onSignal(prompt, 'Completed', () => resolve()));
      offs.push(bus.onOwner(prompt.service, (owner) => owner === null && reject(new Error('the vault has ended'))));
      bus.call(prompt, 'Prompt', 's', ['']).catch(reject);
    });
  } finally {
    for (const off of offs) off();
  }
}

/** Whether nothing but the vault of Plasma is there, and that has yet to be started. */
async function isAsleep(bus: Bus): Promise<boolean> {
  if (await bus.call<boolean>(DAEMON, 'NameHasOwner', 's', [SERVICE.service])) return false;
  const startable = await bus.call<string[]>(DAEMON, 'ListActivatableNames');
  return startable.includes(PLASMA_VAULT) && !startable.includes(SERVICE.service);
}

async function wake(bus: Bus): Promise<void> {
  started.add(bus);
  const { promise: isThere, resolve } = Promise.withResolvers<void>();
  const off = bus.onOwner(SERVICE.service, (owner) => owner !== null && resolve());
  try {
    await bus.call(DAEMON, 'StartServiceByName', 'su', [PLASMA_VAULT, 0], START_TIMEOUT_MS);
    // It takes the name that everybody calls a moment later.
    await withDeadline(isThere, START_TIMEOUT_MS);
  } finally {
    off();
  }
}

/** The vault for whatever names no other. */
function defaultCollection(bus: Bus): Promise<string> {
  return bus.call<string>(SERVICE, 'ReadAlias', 's', ['default']);
}

function attributesOf(programName: string): Readonly<Record<string, string>> {
  return { application: programName, purpose: 'master-key' };
}

function searchKey(bus: Bus, programName: string): Promise<[open: string[], locked: string[]]> {
  return bus.call(SERVICE, 'SearchItems', 'a{ss}', [attributesOf(programName)]);
}

async function findKey(bus: Bus, session: string, programName: string): Promise<Buffer | null> {
  const [open, locked] = await searchKey(bus, programName);
  // A new key beside a locked one would leave everything unreadable that the old one protects.
  if (locked.length > 0) throw new VaultLockedError();
  const [item] = open.sort();
  if (item === undefined) return null;
  const [, , value] = await bus.call<Secret>(vault(item, 'Item'), 'GetSecret', 'o', [session]);
  const key = Buffer.from(value.toString('latin1'), 'base64');
  if (key.length !== KEY_BYTES) throw new Error('the key in the vault is damaged');
  return key;
}

async function createKey(bus: Bus, session: string, collection: string, programName: string): Promise<void> {
  const properties = {
    'org.freedesktop.Secret.Item.Label': programName,
    'org.freedesktop.Secret.Item.Attributes': new dbus.Variant('a{ss}', attributesOf(programName)),
  };
  const key = Buffer.from(randomBytes(KEY_BYTES).toString('base64'));
  const secret: Secret = [session, Buffer.alloc(0), key, 'text/plain'];
  const values = [properties, secret, false];
  const [item] = await bus.call<[string, string]>(
    vault(collection, 'Collection'),
    'CreateItem',
    'a{sv}(oayays)b',
    values,
  );
  if (item === NOTHING) throw new VaultLockedError();
}
