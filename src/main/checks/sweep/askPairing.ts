import { TEST_ENVIRONMENT_ORIGIN } from '../../../shared/config/origins.js';
import { send } from '../loopback.js';
import type { Sweep } from './sweep.js';

export interface PairingReply {
  readonly status: number;
  readonly body: { readonly state?: string; readonly token?: string; readonly expiresInMs?: number };
}

/** Asks to be paired, as the calendar does from a browser. Null when the API gave no readable answer. */
export async function askPairing(
  { stage }: Sweep,
  request: string,
  origin = TEST_ENVIRONMENT_ORIGIN,
): Promise<PairingReply | null> {
  try {
    // A changed list of addresses starts a new server.
    await stage.host.use((runtime) => runtime.whenServing());
    const port = stage.host.status().apiPort;
    if (port === null) return null;
    const query = new URLSearchParams({ request, client: 'Chrome' });
    const { status, body } = await send(port, `/api/v1/pairing?${query}`, origin);
    return { status, body: JSON.parse(body) };
  } catch {
    return null;
  }
}
