import assert from 'node:assert/strict';
import { mkdirSync, renameSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { DarwinWifiProvider, parseWifiHelperOutput } from '../../../src/platform/wlan/darwinWifiProvider.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { toolFolder } from '../../support/standIn.js';

test('an answer that does not fit is a failure and never a missing connection', () => {
  const unusable = [
    ['no json', /^wifi-helper: unreadable answer "no json"$/],
    ['[]', /unexpected answer/],
    ['{"location":"maybe","wifi":"off"}', /unexpected answer/],
    ['{"location":"authorized","wifi":"connected"}', /unexpected answer/],
  ] as const;
  for (const [text, message] of unusable) assert.throws(() => parseWifiHelperOutput(text), { message });
  const hidden = parseWifiHelperOutput('{"location":"authorized","wifi":"connected","ssid":"","security":""}\n');
  assert.deepEqual(hidden.connection, { ssid: '' });
});

test('the helper asks the user until there is a decision', async (t) => {
  setLanguage('en');
  const tools = toolFolder(t);
  const helper = path.join(tools.path, 'Orvane Novlet Wi-Fi.app', 'Contents', 'MacOS', 'wifi-helper');
  mkdirSync(path.dirname(helper), { recursive: true });
  const answer = (location: string, wifi: string, more = '') =>
    renameSync(tools.answer('wifi-helper', `{"location":"${location}","wifi":"${wifi}"${more}}`), helper);
  const provider = new DarwinWifiProvider({ resourcesPath: tools.path });

  answer('notDetermined', 'connected', ',"ssid":"Home"');
  await assert.rejects(provider.current(), { code: 'wifi_location_denied', message: /“Orvane Novlet Wi-Fi.app”/ });
  answer('authorized', 'connected', ',"ssid":"Home","security":"WPA3"');
  assert.deepEqual(await provider.current(), { ssid: 'Home', auth: 'WPA3' });
  answer('authorized', 'off');
  assert.equal(await provider.current(), null);
  assert.deepEqual(tools.calls('wifi-helper'), ['--request-permission', '--request-permission', '']);

  answer('authorized', 'connected', ',"name":"Home"');
  await assert.rejects(provider.current(), { message: /"name":"Home"/ });
  assert.deepEqual(provider.status(), { status: 'error', detail: 'wifi-helper: unexpected answer' });

  answer('denied', 'none');
  await assert.rejects(provider.current(), { code: 'wifi_unsupported', message: 'no Wi-Fi on this Mac' });
  assert.equal(await provider.current(), null);
});

test('a missing helper is reported once', async () => {
  setLanguage('de');
  const provider = new DarwinWifiProvider({ resourcesPath: '/nonexistent' });
  await assert.rejects(provider.current(), {
    message: 'Orvane Novlet Wi-Fi.app ist in dieser Anwendung nicht enthalten',
  });
  assert.equal(await provider.current(), null);
});
