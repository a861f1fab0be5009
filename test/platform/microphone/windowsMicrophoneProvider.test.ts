import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseAudioSessionsAnswer, sessionsToApps } from '../../../src/platform/microphone/audioSessions.js';
import { parseRegQword } from '../../../src/platform/microphone/consentStore.js';
import { ProcessList, parseTasklistCsv } from '../../../src/platform/microphone/processList.js';
import { WindowsMicrophoneProvider } from '../../../src/platform/microphone/windowsMicrophoneProvider.js';
import { HelperMissingError } from '../../../src/platform/residentHelper.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { toolFolder } from '../../support/standIn.js';

const NOW_MS = Date.UTC(2026, 2, 4, 9);
const HOUR_MS = 3_600_000;
const STORE =
  'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone';

/** What the registry tool prints of one application; times in hours before now, null for a time of 0. */
function consent(name: string, startHours: number | null, stopHours: number | null): string {
  const time = (hours: number | null) =>
    hours === null ? '0x0' : `0x${((BigInt(NOW_MS - hours * HOUR_MS) + 11_644_473_600_000n) * 10_000n).toString(16)}`;
  return [
    `${STORE}\\${name}`,
    '    Value    REG_SZ    Allow',
    `    LastUsedTimeStart    REG_QWORD    ${time(startHours)}`,
    `    LastUsedTimeStop    REG_QWORD    ${time(stopHours)}`,
    '',
    '',
  ].join('\r\n');
}

function session(fields: object): string {
  return JSON.stringify({ ok: true, sessions: [{ pid: 7, ...fields }] });
}

const NO_SESSIONS = '{"ok":true,"sessions":[]}';

test('both sources name an application alike, and only what can still record counts', async (t) => {
  const tools = toolFolder(t);
  const desktop = (path: string) => `NonPackaged\\${path.replaceAll('\\', '#')}`;
  const diktat = { processName: 'diktat', path: 'C:\\a\\diktat.exe' };
  const teams = 'MSTeams_8wekyb3d8bbwe';
  const cases = [
    ['one that runs', consent(desktop('C:\\a\\diktat.exe'), 0.1, null), NO_SESSIONS, [diktat]],
    ['one that crashed', consent(desktop('C:\\a\\gone.exe'), 0.1, null), NO_SESSIONS, []],
    ['one that stopped', consent(desktop('C:\\a\\diktat.exe'), 2, 1), NO_SESSIONS, []],
    ['one that was only allowed', consent(desktop('C:\\a\\diktat.exe'), null, null), NO_SESSIONS, []],
    ['an entry that never got its end', consent(desktop('C:\\a\\diktat.exe'), 13, null), NO_SESSIONS, []],
    ['a clock that was set back a little', consent(desktop('C:\\a\\diktat.exe'), -1, null), NO_SESSIONS, [diktat]],
    ['a packaged one', consent(teams, 1, null), NO_SESSIONS, [{ processName: 'MSTeams', packageId: teams }]],
    [
      'a packaged one in both sources',
      consent(teams, 1, null),
      session({ packageFamilyName: teams, path: 'C:\\WindowsApps\\ms-teams.exe' }),
      [{ processName: 'MSTeams', pid: 7, packageId: teams, path: 'C:\\WindowsApps\\ms-teams.exe' }],
    ],
    [
      'two copies of one program',
      consent(desktop('C:\\a\\diktat.exe'), 1, null) + consent(desktop('C:\\b\\diktat.exe'), 1, null),
      session({ name: 'Chrome.EXE' }),
      [{ processName: 'chrome', pid: 7 }, diktat],
    ],
  ] as const;
  tools.answer('tasklist', '"System","4","Services","0","1.234 K"\r\n"Diktat.exe","8","Console","1","12,345 K"\r\n');
  for (const [name, registry, answer, expected] of cases) {
    tools.answer('reg.exe', `${STORE}\r\n    Value    REG_SZ    Allow\r\n\r\n${STORE}\\NonPackaged\r\n\r\n${registry}`);
    const provider = new WindowsMicrophoneProvider({ queryAudioSessions: async () => answer, now: () => NOW_MS });
    assert.deepEqual(await provider.listCapturing(), expected, name);
  }
});

test('one source is enough, and the status says what each contributed', async (t) => {
  setLanguage('en');
  const tools = toolFolder(t);
  let answer: string | Error = new HelperMissingError('audio-sessions');
  const provider = new WindowsMicrophoneProvider({
    queryAudioSessions: async () => {
      if (answer instanceof Error) throw answer;
      return answer;
    },
    now: () => NOW_MS,
  });
  tools.answer('reg.exe', consent('MSTeams_8wekyb3d8bbwe', 1, null));
  await provider.listCapturing();
  const detail = '1 application using the microphone (audio sessions: helper missing; registry: 1)';
  assert.deepEqual(provider.status(), { status: 'ok', detail });
  setLanguage('de');
  assert.match(provider.status().detail ?? '', /^1 Anwendung nutzt das Mikrofon \(Audiositzungen: Helfer fehlt; /);

  tools.write('reg.exe', 'echo "FEHLER: Der Schlüssel wurde nicht gefunden." >&2; exit 1');
  assert.deepEqual(await provider.listCapturing(), []);
  assert.equal(provider.status().status, 'unsupported');

  answer = '{"ok":false}';
  await assert.rejects(provider.listCapturing(), { message: 'audio-sessions: failed' });
  answer = NO_SESSIONS;
  tools.write('reg.exe', 'echo "ERROR: Access is denied." >&2; exit 1');
  assert.deepEqual(await provider.listCapturing(), []);
  assert.match(provider.status().detail ?? '', /Registry: reg\.exe: ERROR: Access is denied\.\)$/);
});

test('nobody waits for the process list while there is a usable one', async () => {
  const clock = { nowMs: 0 };
  let reads = 0;
  let fails = false;
  const list = new ProcessList(
    async () => {
      reads += 1;
      if (fails) throw new Error('tasklist: no answer within 20000 ms');
      return '"a.exe","1"';
    },
    () => clock.nowMs,
  );
  await list.imageNames();
  clock.nowMs = 29_999;
  await list.imageNames();
  assert.equal(reads, 1);
  fails = true;
  clock.nowMs = 120_000;
  assert.deepEqual([...(await list.imageNames())], ['a.exe']);
  await new Promise(setImmediate);
  assert.deepEqual([reads, list.staleForMs], [2, 120_000]);
  clock.nowMs = 600_000;
  await assert.rejects(list.imageNames(), /^Error: tasklist/);
});

test('odd output is read or left out', () => {
  assert.deepEqual(
    [...parseTasklistCsv('"Abbildname","PID"\r\n"a ""b"", c.exe","5","1,2 K"\r\n\r\n')],
    ['a "b", c.exe'],
  );
  assert.deepEqual(['0X10', '16', '', '0x', 'x'].map(parseRegQword), [16n, 16n, 0n, 0n, 0n]);
  assert.throws(() => parseAudioSessionsAnswer('{"ok":true}'), { message: 'audio-sessions: unreadable answer' });
  const pids = JSON.stringify({
    ok: true,
    sessions: [{ pid: 0 }, { pid: 1.5 }, null, {}, { pid: 3 }, { pid: 4, name: 'x' }],
  });
  assert.deepEqual(sessionsToApps(parseAudioSessionsAnswer(pids)), [{ processName: 'x', pid: 4 }]);
});
