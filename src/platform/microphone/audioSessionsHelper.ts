// Lists the capture sessions of Windows that are active now, one line of JSON for each line "query". It reads their
// state only: no stream is opened and nothing is recorded. A process of its own, because the calls reach into the
// drivers of the sound devices, which may hang or crash.
import { createInterface } from 'node:readline';
import { errorText } from '../../shared/base/text.js';
import { ANYWHERE, ComError, ComObject, guid, joinCom, method } from '../../win32/com.js';
import { describeProcess } from '../../win32/processes.js';
import type { AudioSession } from './audioSessions.js';

const CLSID_MMDeviceEnumerator = 'bcde0395-e52f-467c-8e3d-c4579291692e';
const IID_IMMDeviceEnumerator = 'a95664d2-9614-4f35-a746-de8db63617e6';
const IID_IAudioSessionManager2 = '77aa99a0-1bd6-484f-8bc7-2c654c9a9b6f';
const IID_IAudioSessionControl2 = 'bfb7ff88-7239-4fc9-8fa2-07c950be9c6d';

const LIST_DEVICES = method('IMMDeviceEnumerator.EnumAudioEndpoints', 3, 'int flow, uint32 states, _Out_ void **list');
const COUNT_DEVICES = method('IMMDeviceCollection.GetCount', 3, '_Out_ uint32 *count');
const DEVICE = method('IMMDeviceCollection.Item', 4, 'uint32 index, _Out_ void **device');
const ACTIVATE = method('IMMDevice.Activate', 3, 'void *id, uint32 context, void *options, _Out_ void **object');
const LIST_SESSIONS = method('IAudioSessionManager2.GetSessionEnumerator', 5, '_Out_ void **list');
const COUNT_SESSIONS = method('IAudioSessionEnumerator.GetCount', 3, '_Out_ int *count');
const SESSION = method('IAudioSessionEnumerator.GetSession', 4, 'int index, _Out_ void **session');
const STATE = method('IAudioSessionControl.GetState', 3, '_Out_ int *state');
const PROCESS_ID = method('IAudioSessionControl2.GetProcessId', 14, '_Out_ uint32 *processId');

const CAPTURE = 1;
/** Of a device that is plugged in and switched on, and of a session with a running stream. */
const ACTIVE = 1;

joinCom('free');
// Ctrl+C reaches every process of a console. This one ends with its standard input.
process.on('SIGINT', () => {});
for await (const line of createInterface({ input: process.stdin })) {
  if (line === 'query') process.stdout.write(`${JSON.stringify(answer())}\n`);
}

function answer(): object {
  try {
    return { ok: true, sessions: activeSessions() };
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}

function activeSessions(): AudioSession[] {
  using enumerator = ComObject.create(CLSID_MMDeviceEnumerator, IID_IMMDeviceEnumerator);
  using devices = enumerator.object(LIST_DEVICES, CAPTURE, ACTIVE);
  return collect(devices.number(COUNT_DEVICES), (index) => {
    using device = devices.object(DEVICE, index);
    return sessionsOf(device);
  });
}

function sessionsOf(device: ComObject): AudioSession[] {
  using manager = device.object(ACTIVATE, guid(IID_IAudioSessionManager2), ANYWHERE, null);
  using sessions = manager.object(LIST_SESSIONS);
  return collect(sessions.number(COUNT_SESSIONS), (index) => {
    using session = sessions.object(SESSION, index);
    if (session.number(STATE) !== ACTIVE) return [];
    using details = session.as(IID_IAudioSessionControl2);
    const pid = details.number(PROCESS_ID);
    return pid === 0 ? [] : [{ pid, ...describeProcess(pid) }];
  });
}

/** A device may be unplugged and a session may end between two calls; the others still count. */
function collect(count: number, read: (index: number) => AudioSession[]): AudioSession[] {
  return Array.from({ length: count }, (_, index) => {
    try {
      return read(index);
    } catch (error) {
      if (error instanceof ComError) return [];
      throw error;
    }
  }).flat();
}
