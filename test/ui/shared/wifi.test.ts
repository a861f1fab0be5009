import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SignalData, StoredSignal } from '../../../src/shared/model/signals.js';
import { buildWifiBlocks, buildWifiLegend } from '../../../src/ui/shared/wifi.js';
import { buildWifiPanel } from '../../../src/ui/shared/wifiPanel.js';
import { at, span } from '../../support/at.js';
import { signal } from '../../support/signals.js';

const DAY_END = at('24:00');

function connected(times: string, SSID: string, data: SignalData = {}): StoredSignal {
  const [begin = '', end] = times.split('-');
  return signal({
    type: 'wifi.connected',
    beginMs: at(begin),
    endMs: end ? at(end) : null,
    data: { SSID, ...data },
  });
}

function scan(time: string, ...networks: readonly SignalData[]): StoredSignal {
  return signal({ type: 'wifi.scan', beginMs: at(time), data: { networks } });
}

const near = (SSID: string, strength: number, auth?: string) => ({ SSID, signal: strength, ...(auth && { auth }) });

test('a connection is cut to the day and runs until now while it is open', () => {
  const sinceYesterday = signal({ type: 'wifi.connected', beginMs: -1, endMs: at('08:00'), data: { SSID: '' } });
  const rows = [connected('09:00', 'Office'), connected('25:00-26:00', 'Tomorrow'), sinceYesterday];
  const blocks = buildWifiBlocks(rows, 0, DAY_END, at('10:30'));
  assert.deepEqual(
    blocks.map(({ key, label, beginMs, endMs }) => [key, label, beginMs, endMs]),
    [
      ['wifi:', 'verborgenes Netz', 0, at('08:00')],
      ['wifi:Office', 'Office', at('09:00'), at('10:30')],
    ],
  );
});

test('the networks of a day come longest connected first', () => {
  const rows = [connected('08:00-09:00', 'Home'), connected('08:30-11:00', 'Office'), connected('08:10-08:40', 'Home')];
  assert.deepEqual(
    buildWifiLegend(buildWifiBlocks(rows, 0, DAY_END)).map(({ label, durationMs }) => [label, durationMs]),
    [
      ['Office', at('02:30')],
      ['Home', at('01:00')],
    ],
  );
});

test('a gap between connections is time offline only where a scan looked, and only from a minute on', () => {
  const cases: [string, string[], string][] = [
    ['no scan looked', [], ''],
    ['the scan speaks for a quarter of an hour', ['09:00'], '09:00-09:15'],
    ['scans speak until the next one', ['09:00', '09:10', '09:50'], '09:00-09:25 09:50-10:00'],
    ['a reconnect is none', ['10:59'], ''],
  ];
  const rows = [connected('08:00-09:00', 'A'), connected('10:00-10:59:30', 'A'), connected('11:00-12:00', 'A')];
  for (const [name, scans, expected] of cases) {
    const { offlineSpans } = buildWifiPanel([...rows, ...scans.map((time) => scan(time))], [], 0, DAY_END);
    const wanted = expected.split(' ').filter(Boolean).map(span);
    assert.deepEqual(offlineSpans, wanted, name);
  }
});

test('a selection lists the networks that were connected or seen in it', () => {
  const rows = [
    connected('09:00-10:00', 'Office', { auth: 'WPA2' }),
    scan('09:00', near('Office', 80, 'WPA3'), near('Guests', 40), near('Guests', 90)),
    scan('09:30', near('Guests', 51, 'open'), near('Cafe', 51)),
    scan('10:00', near('Street', 99)),
  ];
  const { rows: listed, scans, connectedMs } = buildWifiPanel(rows, [span('09:00-10:00')], 0, DAY_END);
  assert.equal(scans, 2);
  assert.equal(connectedMs, at('01:00'));
  assert.deepEqual(
    listed.map(({ label, connected: isOn, seenScans, avgSignal, auth }) => [label, isOn, seenScans, avgSignal, auth]),
    [
      ['Office', true, 1, 80, 'WPA2'],
      ['Guests', false, 2, 46, 'open'],
      ['Cafe', false, 1, 51, ''],
    ],
  );
});

test('a network whose connection has no length yet is the one the machine is on', () => {
  const { rows, hasData } = buildWifiPanel([connected('09:00-09:00', 'Office')], [span('08:00-10:00')], 0, DAY_END);
  assert.deepEqual([rows[0]?.connected, rows[0]?.connectedMs, hasData], [true, 0, true]);
});
