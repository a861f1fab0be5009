import { randomBytes } from 'node:crypto';
import { LINUX_APPLICATION_ID } from '../../shared/config/distribution.js';
import type { Off } from '../contract.js';
import type { Bus, BusObject } from './bus.js';

/** At a logout the portal ends before us. Whoever wakes it then keeps it from the next login. */
const LONGEST_ABSENCE_MS = 30_000;

/** The first call may have to start the portal and its desktop's half. */
export const PORTAL_TIMEOUT_MS = 25_000;

export function portalObject(name: string): BusObject {
  return {
    service: 'org.freedesktop.portal.Desktop',
    path: '/org/freedesktop/portal/desktop',
    interface: `org.freedesktop.portal.${name}`,
  };
}

/**
 * Tells the portal which desktop file is ours, without which some desktops grant nothing. That has to come before any
 * other call to the portal; those may follow when this has settled.
 */
export async function introduceProgram(bus: Bus): Promise<void> {
  const registry = { ...portalObject(''), interface: 'org.freedesktop.host.portal.Registry' };
  try {
    await bus.call(registry, 'Register', 'sa{sv}', [LINUX_APPLICATION_ID, {}], PORTAL_TIMEOUT_MS);
  } catch {
    // An older portal has no such call, and takes everybody for a program without a file.
  }
}

/** Settles when a portal that has ended is back and knows our desktop file. Others wake it, unless it has crashed. */
export async function portalReturned(bus: Bus): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  const off = bus.onOwner(portalObject('').service, (owner) => owner !== null && resolve());
  const waking = setTimeout(() => void introduceProgram(bus), LONGEST_ABSENCE_MS).unref();
  await promise;
  clearTimeout(waking);
  off();
  await introduceProgram(bus);
}

/**
 * Asks a portal for something that the user may have to agree to, however long that takes. The method's last argument
 * is `options`. Answers the results, which lack what the user refused; rejects where there is no such portal.
 */
export async function askPortal(
  bus: Bus,
  portal: BusObject,
  member: string,
  signature: string,
  values: readonly unknown[],
  options: Readonly<Record<string, unknown>>,
): Promise<Readonly<Record<string, unknown>>> {
  const token = `novlet_${randomBytes(8).toString('hex')}`;
  const sender = bus.uniqueName.slice(1).replaceAll('.', '_');
  const request: BusObject = {
    ...portal,
    path: `/org/freedesktop/portal/desktop/request/${sender}/${token}`,
    interface: 'org.freedesktop.portal.Request',
  };
  const offs: Off[] = [];
  try {
    return await new Promise((resolve, reject) => {
      // The code beside the results says little: some desktops grant with a failure and refuse with a success.
      const hear = (_code: unknown, results: unknown): void => resolve(results as Record<string, unknown>);
      // Listening first: the answer may overtake the reply to the call.
      offs.push(bus.onSignal(request, 'Response', hear));
      const body = [...values, { ...options, handle_token: token }];
      let asked = false;
      const watch = (owner: string | null): void => {
        if (owner === null && asked) reject(new Error('the portal has ended'));
      };
      offs.push(bus.onOwner(portal.service, watch));
      bus.call(portal, member, `${signature}a{sv}`, body, PORTAL_TIMEOUT_MS).then(() => {
        asked = true;
      }, reject);
    });
  } finally {
    for (const off of offs) off();
  }
}
