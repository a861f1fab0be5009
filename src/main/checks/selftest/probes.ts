import { audioCaptureId } from '../../../core/model/signalIds.js';
import type { TrackerRuntime } from '../../../core/runtime/trackerRuntime.js';
import { MINUTE_MS } from '../../../shared/base/time.js';
import { newNoteId } from '../../../shared/model/notes.js';
import { failureText } from '../checkMode.js';

// Invented rows, written straight into the store: the API must have something to serve on a machine without a call, a
// WLAN or a user. A probe that fails adds a line to `errors`.

export const SELFTEST_WIFI_SSID = 'Selftest-WLAN';
export const SELFTEST_WIFI_ID_PREFIX = 'wifi.connected:selftest:';
export const SELFTEST_NOTE_TEXT = 'Selftest-Notiz';

type Store = TrackerRuntime['store'];

interface AudioCaptureProbe {
  readonly written: boolean;
  readonly readBack: boolean;
  readonly detail?: string;
}

export function writeAudioCaptureProbe(store: Store, errors: string[]): AudioCaptureProbe {
  const beginMs = Date.now() - 4 * MINUTE_MS;
  const endMs = beginMs + 3 * MINUTE_MS;
  const data = {
    ProcessName: 'selftest-meeting',
    FileName: 'C:\\selftest\\selftest-meeting.exe',
    source: 'microphone',
  };
  let written = false;
  try {
    store.upsert({ id: audioCaptureId('selftest-meeting-app', beginMs), type: 'audio.capture', beginMs, endMs, data });
    written = true;
    const rows = store.queryRange({ fromMs: beginMs - 1, toMs: endMs + 1, types: ['audio.capture'] });
    return { written, readBack: rows.some((row) => row.data['source'] === 'microphone' && row.endMs === endMs) };
  } catch (error) {
    errors.push(`audio.capture probe: ${failureText(error)}`);
    return { written, readBack: false, detail: failureText(error) };
  }
}

/** Whether the store has the row afterwards. */
export function writeWifiProbe(store: Store, errors: string[]): boolean {
  const beginMs = Date.now() - 5 * MINUTE_MS;
  const id = `${SELFTEST_WIFI_ID_PREFIX}${beginMs}`;
  const data = { SSID: SELFTEST_WIFI_SSID, auth: 'WPA2-Personal' };
  try {
    store.upsert({ id, type: 'wifi.connected', beginMs, endMs: beginMs + 2 * MINUTE_MS, data });
    return store.get(id) !== null;
  } catch (error) {
    errors.push(`wifi probe: ${failureText(error)}`);
    return false;
  }
}

interface NoteProbe {
  /** Null unless the store has the note. */
  readonly id: string | null;
  readonly detail?: string;
}

export function writeNoteProbe(store: Store, errors: string[]): NoteProbe {
  const id = newNoteId();
  const time = Date.now() - 5 * MINUTE_MS;
  const endMs = time + 3 * MINUTE_MS;
  try {
    const { ok } = store.saveNote({
      id,
      time,
      endMs,
      noEnd: false,
      text: SELFTEST_NOTE_TEXT,
      workspace: null,
      createdMs: endMs,
      updatedMs: endMs,
    });
    return { id: ok && store.getNote(id) !== null ? id : null };
  } catch (error) {
    errors.push(`note probe: ${failureText(error)}`);
    return { id: null, detail: failureText(error) };
  }
}
