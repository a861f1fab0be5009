import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RemoteShellStatus } from '../../../../src/core/remote/connection.js';
import { type DescribeHostOptions, describeRemoteHost } from '../../../../src/core/remote/host/hostStatus.js';

test('the first thing that is true of a host is its line', () => {
  const cases: [RemoteShellStatus, Partial<DescribeHostOptions>, string][] = [
    [{ state: 'error' }, { enabled: false, paused: true }, 'disabled: aus'],
    [{ state: 'connected' }, { paused: true }, 'disabled: pausiert'],
    [{ state: 'connected', clockSkewMs: 4999 }, {}, 'connected: verbunden'],
    [{ state: 'connected', clockSkewMs: -5000 }, {}, 'connected: verbunden, die Uhr des Rechners geht 5 s nach'],
    [{ state: 'connected', clockSkewMs: 7600 }, {}, 'connected: verbunden, die Uhr des Rechners geht 8 s vor'],
    [{ state: 'error' }, { downSinceMs: 2 }, 'error: Fehler: Keine Verbindung.'],
    [{ state: 'error', message: 'Weg.', lastOkMs: 1 }, { downSinceMs: 2 }, 'error: getrennt seit 2 – Weg.'],
    [{ state: 'idle', lastOkMs: 1 }, {}, 'disconnected: getrennt seit 1'],
    [{ state: 'idle' }, {}, 'disconnected: noch nicht verbunden'],
  ];
  for (const [connection, options, expected] of cases) {
    const { state, text } = describeRemoteHost(connection, {
      enabled: true,
      paused: false,
      formatTime: String,
      ...options,
    });
    assert.equal(`${state}: ${text}`, expected);
  }
});
