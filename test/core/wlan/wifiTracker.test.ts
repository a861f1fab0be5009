import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ErrorIntervalTracker } from '../../../src/core/errors/errorIntervals.js';
import type { WifiConnection, WifiScanEntry } from '../../../src/core/providers/ports.js';
import { WIFI_LOCATION_DENIED, wifiError } from '../../../src/core/wlan/wifiError.js';
import { normalizeScan, WifiTracker } from '../../../src/core/wlan/wifiTracker.js';
import { recorded, recorder } from '../../support/recorded.js';

function setUp({ recordNearby = true } = {}) {
  const { store, clock, setClock } = recorder();
  const errors = new ErrorIntervalTracker({ store, clock, gapMs: () => Number.POSITIVE_INFINITY });
  const machine = {
    current: (): WifiConnection | null | Promise<WifiConnection | null> => null,
    scan: (): readonly WifiScanEntry[] => [],
  };
  const provider = {
    current: async () => machine.current(),
    scan: async () => machine.scan(),
    status: () => ({ status: 'ok' }) as const,
  };
  const tracker = new WifiTracker({ store, clock, provider, recordNearby, errors });
  return {
    store,
    errors,
    machine,
    tracker,
    setClock,
    rows: () => recorded(store, 'wifi.connected', (data) => [data['SSID'], data['auth']].filter(Boolean).join(' ')),
    async pollAt(time: string, answer: WifiConnection | null | Error) {
      setClock(time);
      machine.current = () => {
        if (answer instanceof Error) throw answer;
        return answer;
      };
      await tracker.poll();
    },
  };
}

test('a network lasts from the first to the last poll that saw it', async () => {
  const day = setUp();
  const home = { ssid: 'Home', auth: 'WPA2' };
  await day.pollAt('09:00', home);
  await day.pollAt('09:01', new Error('nmcli: no answer within 8000 ms'));
  assert.ok(day.tracker.isConnected && day.tracker.isFailing);
  await day.pollAt('09:02', { ...home, auth: ' WPA3 ' });
  await day.pollAt('09:03', { ssid: 'Home' });
  await day.pollAt('09:04', { ssid: 'home' });
  await day.pollAt('09:05', null);
  await day.pollAt('09:06', { ssid: '' });
  await day.pollAt('09:07', { ssid: '' });
  day.setClock('12:00');
  day.tracker.stop();
  await day.tracker.poll();
  assert.deepEqual(day.rows(), ['09:00:00-09:03:00 Home WPA3', '09:04:00-09:04:00 home', '09:06:00-09:07:00']);
  assert.equal(day.errors.hasErrors, false);
});

test('one error interval covers the poll and the scan, and names the reason the provider knows', async () => {
  const day = setUp();
  const detail = 'x'.repeat(299);
  await day.pollAt('09:00', new Error(`${detail}😀\nsecond line`));
  assert.equal(day.errors.openFor('wifi')?.code, 'wifi_poll_failed');
  assert.equal(day.errors.openFor('wifi')?.detail, detail, 'never half a character');
  day.machine.scan = () => {
    throw wifiError(WIFI_LOCATION_DENIED, 'turn it on');
  };
  await day.tracker.scan();
  assert.equal(day.errors.openFor('wifi')?.code, 'wifi_location_denied');
  await day.pollAt('09:01', null);
  assert.deepEqual([day.errors.hasErrors, day.tracker.lastError], [true, 'turn it on']);
  day.machine.scan = () => [];
  await day.tracker.scan();
  assert.deepEqual([day.errors.hasErrors, day.tracker.lastError], [false, null]);
  assert.deepEqual([day.store.latestOfType('wifi.scan')?.data, day.tracker.lastScanCount], [{ networks: [] }, 0]);
});

test('an answer to a question from before a suspend is dropped', async () => {
  const day = setUp();
  let answer = (_network: WifiConnection) => {};
  day.machine.current = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  const polled = day.tracker.poll();
  await Promise.resolve();
  day.tracker.stop();
  day.tracker.start();
  answer({ ssid: 'Home' });
  await polled;
  assert.deepEqual(day.rows(), []);
});

test('a scan keeps the strongest signal of each name', () => {
  const entry = (ssid: string, signal: number, auth?: string) => ({ ssid, signal, ...(auth && { auth }) });
  const lines = (entries: readonly WifiScanEntry[]) =>
    normalizeScan(entries).map(({ SSID, signal, auth }) => `${SSID} ${signal} ${auth ?? ''}`.trimEnd());
  const seen = [entry('A', 40, 'WPA2'), entry('A', 70), entry('A', 70, 'WPA3'), entry('B', 70.4), entry('', 23)];
  assert.deepEqual(lines(seen), ['A 70 WPA2', 'B 70', ' 23']);
  const odd = [entry('a', 104), entry('C', -3), entry('d', 49.5), entry('e', Number.NaN), entry('B', 104)];
  assert.deepEqual(lines(odd), ['B 100', 'a 100', 'd 50', 'C 0']);
  assert.equal(normalizeScan(Array.from({ length: 120 }, (_, index) => entry(`${index}`, index % 100))).length, 50);
});

test('a failure that comes after the pause began opens no error', async () => {
  const { errors, pollAt, tracker } = setUp();
  const asked = pollAt('09:00', new Error('nmcli: no answer'));
  tracker.stop();
  await asked;
  assert.deepEqual([tracker.isFailing, errors.openFor('wifi')?.code], [false, undefined]);
});
