import { existsSync } from 'node:fs';
import type { Socket } from 'node:net';
import path from 'node:path';
import dbus, { type InterfaceDescriptor, type Message, type MessageBus } from 'dbus-native';
import type { Off } from '../contract.js';

const CONNECT_TIMEOUT_MS = 1_000;
const CALL_TIMEOUT_MS = 5_000;
const NO_AUTO_START = 2;

/** The bus itself. */
export const DAEMON: BusObject = {
  service: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

/** One interface of one object of a service. */
export interface BusObject {
  readonly service: string;
  readonly path: string;
  readonly interface: string;
  /** False: calls only reach a service that runs, while others have the bus start it. */
  readonly wakes?: false;
}

interface Owner {
  /** Undefined until the bus has told. */
  owner: string | null | undefined;
  readonly listeners: Set<(owner: string | null) => void>;
}

/** Address of the user's session bus; undefined where there is none. */
export function sessionBusAddress(): string | undefined {
  const { DBUS_SESSION_BUS_ADDRESS: address, XDG_RUNTIME_DIR: runtimeFolder } = process.env;
  if (address) return address;
  const socket = runtimeFolder ? path.join(runtimeFolder, 'bus') : '';
  return socket !== '' && existsSync(socket) ? `unix:path=${socket}` : undefined;
}

export function systemBusAddress(): string {
  return process.env['DBUS_SYSTEM_BUS_ADDRESS'] || 'unix:path=/run/dbus/system_bus_socket';
}

/** A connection to one message bus. After it has gone, calls reject and everything else does nothing. */
export class Bus {
  readonly #owners = new Map<string, Owner>();
  readonly #signals = new Set<{ readonly from: BusObject; readonly member: string; run(...values: unknown[]): void }>();
  #open = true;

  private constructor(private readonly client: MessageBus) {
    client.connection.on('message', (message) => this.#hear(message));
    client.connection.on('close', () => {
      this.#open = false;
    });
  }

  /** Connects to the bus at this address; null when nobody answers there. */
  static async connect(address: string | undefined): Promise<Bus | null> {
    if (address === undefined) return null;
    let client: MessageBus;
    try {
      client = dbus.createClient({ busAddress: address, plainValues: true });
    } catch {
      return null;
    }
    // The failure of a connection shows in the calls it takes along.
    const ignore = () => {};
    client.connection.on('error', ignore);
    // A refused greeting is thrown here; later on only a fault of our own listeners would be, and must be seen.
    client.connection.on('handlerError', ignore);
    const bus = new Bus(client);
    try {
      await client.invokeDbus({ member: 'GetId' }, { timeout: CONNECT_TIMEOUT_MS });
    } catch {
      client.connection.stream.destroy();
      return null;
    }
    client.connection.off('handlerError', ignore);
    (client.connection.stream as Socket).unref();
    return bus;
  }

  /** Answers the one value of the reply, a list of several, or undefined. */
  async call<T = void>(
    object: BusObject,
    member: string,
    signature = '',
    body: readonly unknown[] = [],
    timeoutMs = CALL_TIMEOUT_MS,
  ): Promise<T> {
    const { service: destination, wakes, ...target } = object;
    const message: Message = { destination, ...target, member, flags: wakes === false ? NO_AUTO_START : 0 };
    if (signature !== '') Object.assign(message, { signature, body });
    return await this.client.invoke<T>(message, { timeout: timeoutMs });
  }

  property<T>(object: BusObject, name: string): Promise<T> {
    return this.call<T>({ ...object, interface: 'org.freedesktop.DBus.Properties' }, 'Get', 'ss', [
      object.interface,
      name,
    ]);
  }

  /** Hears a signal of this object, sent by nobody but the owner of the service's name. */
  onSignal(from: BusObject, member: string, run: (...values: unknown[]) => void): Off {
    const subscription = { from, member, run };
    this.#signals.add(subscription);
    const off = this.onOwner(from.service, () => {});
    const rule = `type='signal',sender='${from.service}',path='${from.path}',interface='${from.interface}',member='${member}'`;
    this.#match('AddMatch', rule);
    return () => {
      if (!this.#signals.delete(subscription)) return;
      off();
      this.#match('RemoveMatch', rule);
    };
  }

  /** Hears who answers to a name (null: nobody), as soon as that is known and at every change. */
  onOwner(name: string, run: (owner: string | null) => void): Off {
    const known = this.#owners.get(name);
    if (known) {
      known.listeners.add(run);
      if (known.owner !== undefined) run(known.owner);
    } else {
      this.#owners.set(name, { owner: undefined, listeners: new Set([run]) });
      this.#match('AddMatch', ownerRule(name));
      // With a promise, a signal right behind the answer would be heard before the owner is known, and not be believed.
      const question = { member: 'GetNameOwner', signature: 's', body: [name] };
      this.client.invokeDbus(question, { timeout: CALL_TIMEOUT_MS }, (_error: unknown, owner?: string) => {
        if (this.#owners.get(name)?.owner === undefined) this.#setOwner(name, owner ?? null);
      });
    }
    return () => {
      const entry = this.#owners.get(name);
      if (!entry?.listeners.delete(run) || entry.listeners.size > 0) return;
      this.#owners.delete(name);
      this.#match('RemoveMatch', ownerRule(name));
    };
  }

  /** Offers an object to the bus: its methods and properties are those of `implementation`. */
  serve(objectPath: string, descriptor: InterfaceDescriptor, implementation: object): Off {
    this.client.exportInterface(implementation, objectPath, descriptor);
    return () => this.client.unexportInterface(objectPath, descriptor.name);
  }

  emit(
    objectPath: string,
    interfaceName: string,
    member: string,
    signature = '',
    values: readonly unknown[] = [],
  ): void {
    if (this.#open) this.client.sendSignal(objectPath, interfaceName, member, signature, [...values]);
  }

  /** The name the bus gave this connection. */
  get uniqueName(): string {
    return this.client.name ?? '';
  }

  close(): void {
    if (!this.#open) return;
    this.#open = false;
    this.client.connection.end();
  }

  #match(member: 'AddMatch' | 'RemoveMatch', rule: string): void {
    if (this.#open) this.call(DAEMON, member, 's', [rule]).catch(() => {});
  }

  #hear(message: Message): void {
    if (message.type !== dbus.messageType.signal) return;
    const values = message.body ?? [];
    if (message.sender === DAEMON.service && message.member === 'NameOwnerChanged') {
      const [name, , owner] = values as [string, string, string];
      this.#setOwner(name, owner || null);
      return;
    }
    for (const { from, member, run } of [...this.#signals]) {
      if (message.member !== member || message.interface !== from.interface || message.path !== from.path) continue;
      // Anyone on the bus may send a signal to this very connection; only the service itself is believed.
      if (message.sender === this.#owners.get(from.service)?.owner) run(...values);
    }
  }

  #setOwner(name: string, owner: string | null): void {
    const entry = this.#owners.get(name);
    if (!entry) return;
    entry.owner = owner;
    for (const run of [...entry.listeners]) run(owner);
  }
}

function ownerRule(name: string): string {
  return `type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${name}'`;
}
