import { randomBytes } from 'node:crypto';
import dbus from 'dbus-native';
import type { Bus, BusObject } from './bus.js';

const KEY_BYTES = 32;
const NOTHING = '/';

type Secret = readonly [session: string, parameters: Buffer, value: Buffer, contentType: string];

const vault = (path: string, name: string): BusObject => ({
  service: 'org.freedesktop.secrets',
  path,
  interface: `org.freedesktop.Secret.${name}`,
});
const SERVICE = vault('/org/freedesktop/secrets', 'Service');

/** The program's own key in the user's vault, made at the first call. Rejects while the vault is missing or locked. */
export async function fetchMasterKey(bus: Bus, programName: string): Promise<Buffer> {
  // What passes between two programs of one user needs no cipher on a bus that only this user can join.
  const [, session] = await bus.call<[unknown, string]>(SERVICE, 'OpenSession', 'sv', [
    'plain',
    new dbus.Variant('s', ''),
  ]);
  const attributes = { application: programName, purpose: 'master-key' };
  const stored = await findKey(bus, session, attributes);
  if (stored) return stored;
  await createKey(bus, session, programName, attributes);
  // Read back, because another copy of the program may have been first.
  const created = await findKey(bus, session, attributes);
  if (!created) throw new Error('the vault did not keep the key');
  return created;
}

async function findKey(
  bus: Bus,
  session: string,
  attributes: Readonly<Record<string, string>>,
): Promise<Buffer | null> {
  const [open, locked] = await bus.call<[string[], string[]]>(SERVICE, 'SearchItems', 'a{ss}', [attributes]);
  // A new key beside a locked one would leave everything unreadable that the old one protects.
  if (locked.length > 0) throw new Error('the vault is locked');
  const [item] = open.sort();
  if (item === undefined) return null;
  const [, , value] = await bus.call<Secret>(vault(item, 'Item'), 'GetSecret', 'o', [session]);
  const key = Buffer.from(value.toString('latin1'), 'base64');
  if (key.length !== KEY_BYTES) throw new Error('the key in the vault is damaged');
  return key;
}

async function createKey(
  bus: Bus,
  session: string,
  programName: string,
  attributes: Readonly<Record<string, string>>,
): Promise<void> {
  const collection = await bus.call<string>(SERVICE, 'ReadAlias', 's', ['default']);
  if (collection === NOTHING) throw new Error('there is no vault');
  const properties = {
    'org.freedesktop.Secret.Item.Label': programName,
    'org.freedesktop.Secret.Item.Attributes': new dbus.Variant('a{ss}', attributes),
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
  if (item === NOTHING) throw new Error('the vault is locked');
}
