import type { TestContext } from 'node:test';
import { privateBus, setEnvironment } from '../shell/linux/privateBus.js';
import { virtualDisplay } from '../shell/linux/virtualDisplay.js';

/** Gives a test a desktop that nobody else sees: a display and a message bus, both gone afterwards. */
export async function privateDesktop(t: TestContext): Promise<{ busAddress: string }> {
  // Puts back what the display sets as well.
  setEnvironment(t, { DISPLAY: undefined, WAYLAND_DISPLAY: undefined });
  const [busAddress] = await Promise.all([privateBus(t), virtualDisplay(t)]);
  setEnvironment(t, { DBUS_SESSION_BUS_ADDRESS: busAddress, DBUS_SYSTEM_BUS_ADDRESS: busAddress });
  return { busAddress };
}
