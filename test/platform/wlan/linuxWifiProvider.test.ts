import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LinuxWifiProvider, parseNmcliWifi, splitTerseLine } from '../../../src/platform/wlan/linuxWifiProvider.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { toolFolder } from '../../support/standIn.js';

test('a network name keeps its colons and backslashes', () => {
  assert.deepEqual(splitTerseLine('yes:Cafe\\:Eck\\\\:76:WPA2\\'), ['yes', 'Cafe:Eck\\', '76', 'WPA2\\']);
});

test('lines of another shape are skipped', () => {
  const text = 'no:Home:76:WPA1 WPA2\r\n\nyes:a:b\nyes:a:b:c:d\nyes:Home::WPA2\nyes:Home:strong:WPA2\n';
  const entries = [{ ssid: 'Home', signal: 76, auth: 'WPA1 WPA2' }];
  assert.deepEqual(parseNmcliWifi(text), { connection: null, entries });
  for (const active of ['yes', 'Ja', 'oui', 'sí']) {
    assert.deepEqual(parseNmcliWifi(`${active}::5:--\nyes:later:9:`).connection, { ssid: '' });
  }
});

test('a poll never scans the air, and a machine without the tool is asked once', async (t) => {
  setLanguage('en');
  const tools = toolFolder(t);
  tools.answer('nmcli', 'no:Next door:30:\nyes:Home:76:WPA2\n');
  const provider = new LinuxWifiProvider();
  assert.deepEqual(await provider.current(), { ssid: 'Home', auth: 'WPA2' });
  assert.deepEqual(await provider.scan(), [
    { ssid: 'Next door', signal: 30 },
    { ssid: 'Home', signal: 76, auth: 'WPA2' },
  ]);
  const list = '-t -f ACTIVE,SSID,SIGNAL,SECURITY dev wifi list --rescan';
  assert.deepEqual(tools.calls('nmcli'), [`${list} no`, `${list} auto`]);

  tools.write('nmcli', 'echo "Error: NetworkManager is not running." >&2; exit 8');
  await assert.rejects(provider.current(), { message: 'nmcli: Error: NetworkManager is not running.' });
  assert.equal(provider.status().status, 'error');

  process.env['PATH'] = '/nonexistent';
  await assert.rejects(provider.current(), { code: 'wifi_unsupported', message: /^nmcli is not installed/ });
  assert.equal(await provider.current(), null);
  assert.deepEqual(await provider.scan(), []);
  assert.equal(provider.status().status, 'unsupported');
});
