import { audioCaptureId, trackerErrorId } from '../../../../core/model/signalIds.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import type { AudioCaptureData, StoredSignal, WifiNetwork } from '../../../../shared/model/signals.js';
import { type At, intervalRow } from './dayGrid.js';
import {
  BRIEF_CAPTURE_MINUTES,
  CALL_FROM_MINUTES,
  CALL_TO_MINUTES,
  TITLED_CALL_FROM_MINUTES,
  TITLED_CALL_TO_MINUTES,
} from './facts.js';

/** What the machine itself went through: presence, calls, networks, and the gaps of the recording. */
export function machineRows(at: At): StoredSignal[] {
  return [...presenceRows(at), ...microphoneRows(at), ...gapRows(at), ...wifiRows(at)];
}

const AT_THE_KEYBOARD = [
  ['07:12', '07:48'],
  ['07:55', '08:40'],
  ['08:44', '09:35'],
  ['09:40', '10:12'],
  ['10:18', '10:55'],
  ['11:02', '11:48'],
  ['11:52', '12:00'],
  ['13:08', '13:18'],
  ['13:22', '14:05'],
  ['14:10', '14:58'],
  ['15:25', '16:04'],
  ['16:14', '17:02'],
  ['17:08', '17:50'],
  ['17:55', '18:32'],
] as const;

function presenceRows(at: At): StoredSignal[] {
  return [
    intervalRow('computer.active', at('07:10'), at('12:35'), { endReason: 'suspend', beginSource: 'boot' }),
    intervalRow('computer.active', at('13:05'), at('18:40'), { endReason: 'quit', beginSource: 'resume' }),
    ...AT_THE_KEYBOARD.map(([from, to]) =>
      intervalRow('user.active', at(from), at(to), { idleThresholdSec: 300, endReason: 'idle' }),
    ),
    intervalRow('session.locked', at('12:00'), at('12:35'), {}),
    intervalRow('session.locked', at('15:05'), at('15:25'), {}),
  ];
}

type Capturer = Omit<AudioCaptureData, 'source'>;

// Packaged applications: no path, and another name than their windows report.
const SLACK: Capturer = { ProcessName: '91750D7E.Slack', FileName: '', packageId: '91750D7E.Slack_8she8kybcnzg4' };
const TEAMS: Capturer = { ProcessName: 'MSTeams', FileName: '', packageId: 'MSTeams_8wekyb3d8bbwe' };
const DICTATION: Capturer = { ProcessName: 'Diktat', FileName: 'C:\\Program Files\\Diktat\\diktat.exe' };

function microphoneRows(at: At): StoredSignal[] {
  const minute = (minutes: number) => at('00:00') + minutes * MINUTE_MS;
  const row = (key: string, capturer: Capturer, beginMs: number, endMs: number): StoredSignal => ({
    id: audioCaptureId(key, beginMs),
    type: 'audio.capture',
    beginMs,
    endMs,
    data: { ...capturer, source: 'microphone' },
  });
  return [
    row('slack', SLACK, minute(CALL_FROM_MINUTES), minute(CALL_TO_MINUTES)),
    row('msteams', TEAMS, minute(TITLED_CALL_FROM_MINUTES), minute(TITLED_CALL_TO_MINUTES)),
    row('diktat', DICTATION, at('10:20'), at('10:24')),
    row('msteams', TEAMS, minute(BRIEF_CAPTURE_MINUTES) + 6000, minute(BRIEF_CAPTURE_MINUTES) + 11_000),
  ];
}

function gapRows(at: At): StoredSignal[] {
  const failure = { collector: 'files', code: 'watch_failed' };
  return [
    intervalRow('tracker.paused', at('14:58'), at('15:18'), { reason: 'manual 20 min' }),
    {
      id: trackerErrorId(failure.collector, failure.code, at('16:05')),
      type: 'tracker.error',
      beginMs: at('16:05'),
      endMs: at('16:12'),
      data: failure,
    },
  ];
}

const OFFICE = { SSID: 'Buero-Gast', auth: 'WPA2-Enterprise' };
const CAFE = { SSID: 'Cafe-Eck', auth: 'Open' };
const HOME = { SSID: 'Heimnetz-5G', auth: 'WPA3-Personal' };

function wifiRows(at: At): StoredSignal[] {
  const scanTimes: number[] = [];
  for (let atMs = at('07:20'); atMs <= at('18:20'); atMs += 20 * MINUTE_MS) {
    const isSuspended = atMs >= at('12:35') && atMs < at('13:05');
    if (!isSuspended) scanTimes.push(atMs);
  }
  return [
    intervalRow('wifi.connected', at('07:12'), at('12:34'), OFFICE),
    intervalRow('wifi.connected', at('13:06'), at('13:48'), CAFE),
    intervalRow('wifi.connected', at('13:55'), at('16:30'), OFFICE),
    intervalRow('wifi.connected', at('17:10'), at('18:39'), HOME),
    ...scanTimes.map((atMs, scan) => intervalRow('wifi.scan', atMs, null, { networks: inReach(at, atMs, scan) })),
  ];
}

/** Strongest first. */
function inReach(at: At, atMs: number, scan: number): WifiNetwork[] {
  const wobble = 3 * (scan % 3);
  const open = (SSID: string, signal: number) => ({ SSID, signal, auth: 'Open' });
  const locked = (SSID: string, signal: number) => ({ SSID, signal, auth: 'WPA2-Personal' });
  if (atMs >= at('17:10')) return [{ ...HOME, signal: 72 + wobble }, locked('Nachbar-WLAN', 33)];
  if (atMs >= at('16:30')) {
    return [
      open('Bahn-WLAN', 55 + wobble),
      open('Bahnhof-Free', 31),
      locked('Kiosk-Gast', 24),
      open('Linie-12-WLAN', 19),
      open('Haltestelle-Info', 14),
    ];
  }
  if (atMs >= at('12:35') && atMs < at('13:50')) return [{ ...CAFE, signal: 86 - wobble }, open('Stadtwerke-Free', 38)];
  return [
    { ...OFFICE, signal: 76 + wobble },
    locked('Drucker-Direct', 41 - wobble),
    locked('', 23),
    ...(scan % 2 === 0 ? [locked('Nachbar-WLAN', 12)] : []),
  ];
}
