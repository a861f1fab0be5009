import { randomBytes } from 'node:crypto';
import type { Off } from '../contract.js';
import type { Bus, BusObject } from './bus.js';

/** The first call may have to start the portal and its desktop's half. */
const START_TIMEOUT_MS = 25_000;

const GRANTED = 0;

export function portalObject(name: string): BusObject {
  return {
    service: 'org.freedesktop.portal.Desktop',
    path: '/org/freedesktop/portal/desktop',
    interface: `org.freedesktop.portal.${name}`,
  };
}

export function portalToken(): string {
  return `novlet_${randomBytes(8).toString('hex')}`;
}

/**
 * Asks a portal for something that the user may have to agree to, however long that takes. The method's last argument
 * is `options`. Answers the results, or null when the user said no; rejects where there is no such portal.
 */
export async function askPortal(
  bus: Bus,
  portal: BusObject,
  member: string,
  signature: string,
  values: readonly unknown[],
  options: Readonly<Record<string, unknown>>,
): Promise<Record<string, unknown> | null> {
  const token = portalToken();
  const sender = bus.uniqueName.slice(1).replaceAll('.', '_');
  const request: BusObject = {
    ...portal,
    path: `/org/freedesktop/portal/desktop/request/${sender}/${token}`,
    interface: 'org.freedesktop.portal.Request',
  };
  const offs: Off[] = [];
  try {
    return await new Promise((resolve, reject) => {
      // Listening first: the answer may overtake the reply to the call.
      const hear = (code: unknown, results: unknown): void => {
        resolve(code === GRANTED ? (results as Record<string, unknown>) : null);
      };
      offs.push(bus.onSignal(request, 'Response', hear));
      const body = [...values, { ...options, handle_token: token }];
      let asked = false;
      const watch = (owner: string | null): void => {
        if (owner === null && asked) reject(new Error('the portal has ended'));
      };
      offs.push(bus.onOwner(portal.service, watch));
      bus.call(portal, member, `${signature}a{sv}`, body, START_TIMEOUT_MS).then(() => {
        asked = true;
      }, reject);
    });
  } finally {
    for (const off of offs) off();
  }
}
