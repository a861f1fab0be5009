import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseNetshInterfaces, parseNetshNetworks } from '../../../src/platform/wlan/netshOutput.js';
import { WindowsWifiProvider } from '../../../src/platform/wlan/windowsWifiProvider.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { toolFolder } from '../../support/standIn.js';

const INTERFACES = `
There are 2 interfaces on the system:

    Name                   : Wi-Fi 2
    State                  : disconnected
    Radio status           : Hardware On

    Name                   : Wi-Fi
    Physical address       : 00:11:22:33:44:55
    State                  : connected
    SSID                   : Cafe:Eck
    AP BSSID               : 66:77:88:99:aa:bb
    Band                   : 5 GHz
    Authentication         : WPA2-Personal
    Cipher                 : CCMP
    Signal                 : 76%
`;

const NETWORKS = `
Schnittstellenname : WLAN
Momentan sind 3 Netzwerke sichtbar.

SSID 1 : Home
    Netzwerktyp             : Infrastruktur
    Authentifizierung       : WPA2-Personal
    Verschlüsselung         : CCMP
    BSSID 1                 : 66:77:88:99:aa:bb
         Signal             : 76%
         Kanalauslastung    : 10 (3 %)
         Auslastung         : 12%
    BSSID 2                 : 66:77:88:99:aa:bc
         Funktyp            : 802.11ac
         Signal             : 40 %

SSID 2 :${' '}
    Netzwerktyp             : Infrastruktur
    Authentifizierung       : Offen
    BSSID 1                 : 66:77:88:99:aa:bd
         Signal             : 100%

SSID 3 : Stumm
    Netzwerktyp             : Infrastruktur
    BSSID 1                 : 66:77:88:99:aa:be
`;

test('the connected network is read in every language, its authentication in five', () => {
  const home = { ssid: 'Cafe:Eck', auth: 'WPA2-Personal' };
  const cases = [
    [INTERFACES, home],
    [INTERFACES.replace('Authentication ', 'Authentifizierung '), home],
    [INTERFACES.replace('Authentication ', 'Autenticaci¢n '), home],
    [INTERFACES.replace('Authentication ', 'Verificatie '), { ssid: 'Cafe:Eck' }],
    [INTERFACES.replace('    Authentication ', '\n    Name : Wi-Fi 3\n    Authentication '), { ssid: 'Cafe:Eck' }],
    [INTERFACES.replace('Cafe:Eck', ''), { ssid: '', auth: 'WPA2-Personal' }],
    [INTERFACES.replace(/^ +SSID.*$/m, ''), null],
  ] as const;
  for (const [text, expected] of cases) {
    assert.deepEqual(parseNetshInterfaces(text), expected);
    assert.deepEqual(parseNetshInterfaces(text.replaceAll('\n', '\r\n')), expected);
  }
});

test('every access point gives its signal and never its address', () => {
  const expected = [
    { ssid: 'Home', signal: 76, auth: 'WPA2-Personal' },
    { ssid: 'Home', signal: 40, auth: 'WPA2-Personal' },
    { ssid: '', signal: 100, auth: 'Offen' },
  ];
  assert.deepEqual(parseNetshNetworks(NETWORKS), expected);
  assert.deepEqual(parseNetshNetworks(NETWORKS.replaceAll('\n', '\r\n')), expected);
});

test('the provider follows what the tool can and cannot read', async (t) => {
  setLanguage('en');
  const tools = toolFolder(t);
  const provider = new WindowsWifiProvider();
  assert.deepEqual(provider.status(), { status: 'untested', detail: 'no sample taken yet' });

  tools.answer('netsh', 'The Wireless AutoConfig Service (wlansvc) is not running.', 1);
  await assert.rejects(provider.current(), { code: 'wifi_unsupported' });
  assert.equal(await provider.current(), null);
  assert.deepEqual(await provider.scan(), []);
  assert.equal(provider.status().status, 'unsupported');

  tools.answer('netsh', Buffer.from(INTERFACES.replace('Cafe:Eck', 'Caf\xe9'), 'latin1'));
  assert.deepEqual(await provider.current(), { ssid: 'Café', auth: 'WPA2-Personal' });
  assert.deepEqual(provider.status(), { status: 'ok', detail: 'connected' });

  tools.answer('netsh', 'Zum Anzeigen der WLAN-Namen wird die STANDORTBERECHTIGUNG benötigt.', 5);
  for (const read of [() => provider.current(), () => provider.scan()]) {
    await assert.rejects(read(), { code: 'wifi_location_denied', message: /^Windows only hands out Wi-Fi names/ });
  }
  setLanguage('de');
  assert.match(provider.status().detail ?? '', /^Windows gibt WLAN-Namen nur/);

  tools.answer('netsh', '\nThe parameter is incorrect.\nmore', 1);
  await assert.rejects(provider.scan(), { message: 'netsh: The parameter is incorrect.' });
  assert.deepEqual(tools.calls('netsh').slice(-1), ['wlan show networks mode=bssid']);
});
