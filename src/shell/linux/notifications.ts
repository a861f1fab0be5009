import dbus from 'dbus-native';
import type { Notice } from '../contract.js';
import type { Bus, BusObject } from './bus.js';

const SERVER: BusObject = {
  service: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
const NORMAL = 1;
const CRITICAL = 2;
const AS_LONG_AS_THE_SERVER_LIKES = -1;

export async function showNotification(sessionBus: Bus, programName: string, notice: Notice): Promise<void> {
  const capabilities = await sessionBus.call<string[]>(SERVER, 'GetCapabilities');
  const body = capabilities.includes('body-markup') ? escapeMarkup(notice.body) : notice.body;
  const hints = {
    urgency: new dbus.Variant('y', notice.critical ? CRITICAL : NORMAL),
    'suppress-sound': notice.silent ?? false,
  };
  const replaces = 0;
  const icon = '';
  const message = [programName, replaces, icon, notice.title, body, [], hints, AS_LONG_AS_THE_SERVER_LIKES];
  await sessionBus.call(SERVER, 'Notify', 'susssasa{sv}i', message);
}

function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
