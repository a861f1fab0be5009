import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import dbus, { type InterfaceDescriptor, type MessageBus } from 'dbus-native';
import type { SystemDesktop } from '../../../src/shell/contract.js';
import { createLinuxDesktop } from '../../../src/shell/linux/linuxDesktop.js';
import { tempFolder } from '../../support/tempFolder.js';

/** A bus that starts no service of the machine it runs on, only those of the folder. */
const CONFIG = (folder: string): string => `<busconfig>
  <type>session</type>
  <listen>unix:path=${folder}/bus</listen>
  <servicedir>${folder}</servicedir>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>`;

/** Starts a message bus for one test; answers its address. `startable` names commands by the service they start. */
export async function privateBus(t: TestContext, startable: Readonly<Record<string, string>> = {}): Promise<string> {
  const folder = tempFolder(t);
  for (const [name, command] of Object.entries(startable)) {
    writeFileSync(path.join(folder, `${name}.service`), `[D-BUS Service]\nName=${name}\nExec=${command}\n`);
  }
  const config = path.join(folder, 'bus.conf');
  writeFileSync(config, CONFIG(folder));
  const daemon = spawn('dbus-daemon', [`--config-file=${config}`, '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  t.after(() => daemon.kill());
  const [address] = await once(daemon.stdout, 'data');
  return String(address).trim();
}

export interface StandIn {
  readonly bus: MessageBus;
  /** Takes the service away, as its end would. */
  end(): Promise<void>;
}

/** Puts an object onto the bus under a service's name. */
export async function standIn(
  t: TestContext,
  address: string,
  name: string,
  objects: readonly (readonly [path: string, descriptor: InterfaceDescriptor, implementation: object])[],
): Promise<StandIn> {
  const bus = dbus.createClient({ busAddress: address, plainValues: true });
  bus.connection.on('error', () => {});
  for (const [objectPath, descriptor, implementation] of objects) {
    bus.exportInterface(implementation, objectPath, descriptor);
  }
  await bus.requestName(name, 0);
  t.after(() => bus.close());
  return { bus, end: () => bus.close() };
}

/** Arguments and answer of a method, first by type, then by name. */
export type Method = [string, string, string[], string[]];

/** Sets variables of the environment for one test. */
export function setEnvironment(t: TestContext, values: Readonly<Record<string, string | undefined>>): void {
  for (const [name, value] of Object.entries(values)) {
    const before = process.env[name];
    const set = (to: string | undefined): void => {
      if (to === undefined) delete process.env[name];
      else process.env[name] = to;
    };
    set(value);
    t.after(() => set(before));
  }
}

/** A desktop, without a display unless the environment names one, whose session bus and system bus are the same private one. */
export async function desktopOn(
  t: TestContext,
  address: string,
  environment: Readonly<Record<string, string>> = {},
): Promise<{ desktop: SystemDesktop; log: string[] }> {
  setEnvironment(t, {
    DBUS_SESSION_BUS_ADDRESS: address,
    DBUS_SYSTEM_BUS_ADDRESS: address,
    DISPLAY: undefined,
    WAYLAND_DISPLAY: undefined,
    XDG_SESSION_ID: '7',
    ...environment,
  });
  const log: string[] = [];
  const desktop = createLinuxDesktop((message) => log.push(message));
  desktop.paths.setIdentity('orvane-novlet');
  await desktop.start();
  t.after(() => desktop.close());
  return { desktop, log };
}
