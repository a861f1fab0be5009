import koffi from 'koffi';
import { type Handle, kernel32, lastError, library, user32 } from '../../win32/library.js';
import { PowerListeners } from '../common/powerListeners.js';
import type { Off, PowerEvent, ShellPower } from '../contract.js';
import type { MessageThread } from './messageThread.js';

const LASTINPUTINFO = koffi.struct('LASTINPUTINFO', { cbSize: 'uint32', dwTime: 'uint32' });
/** The beginning of `WTSINFOEXW`. */
const SESSION_INFO = koffi.struct({ level: 'uint32', id: [8, 'uint32'], state: 'int', flags: 'int' });

const GetLastInputInfo = user32('int GetLastInputInfo(_Inout_ LASTINPUTINFO *input)');
const GetTickCount = kernel32('uint32 GetTickCount()');
const wtsapi32 = library('wtsapi32.dll');
const WTSQuerySessionInformationW = wtsapi32(
  'int WTSQuerySessionInformationW(void *server, uint32 session, int what, _Out_ void **info, _Out_ uint32 *size)',
);
const WTSFreeMemory = wtsapi32<void>('void WTSFreeMemory(void *memory)');

const WTS_CURRENT_SESSION = 0xffff_ffff;
const WTS_SESSION_INFO_EX = 25;
const WTS_SESSIONSTATE_LOCK = 0;
const WTS_SESSIONSTATE_UNLOCK = 1;

/** A program that makes input may stamp it a little ahead of the clock. */
const AHEAD_MS = 60_000;

export class WindowsPower implements ShellPower {
  readonly #listeners: PowerListeners;
  #isLocked = false;
  #lastOfSleep: PowerEvent | null = null;

  constructor(
    private readonly thread: MessageThread,
    log: (message: string) => void,
  ) {
    this.#listeners = new PowerListeners(log);
    for (const event of ['suspend', 'resume'] as const) {
      thread.on(event, () => {
        // Once for all windows and once for those who asked.
        if (event !== this.#lastOfSleep) this.#listeners.tell(event);
        this.#lastOfSleep = event;
      });
    }
    for (const event of ['lock', 'unlock'] as const) {
      thread.on(event, () => {
        this.#isLocked = event === 'lock';
        this.#listeners.tell(event);
      });
    }
  }

  idleSeconds(): number {
    const input = { cbSize: koffi.sizeof(LASTINPUTINFO), dwTime: 0 };
    if (!GetLastInputInfo(input)) throw lastError('GetLastInputInfo');
    return secondsBetween(input.dwTime, GetTickCount());
  }

  idleState(thresholdSec: number): 'active' | 'idle' | 'locked' {
    if (askForLock() ?? this.#isLocked) return 'locked';
    return this.idleSeconds() >= thresholdSec ? 'idle' : 'active';
  }

  on(event: PowerEvent, run: () => void): Off {
    return this.#listeners.on(event, run);
  }

  onSessionEnd(run: (phase: string, reasons: readonly string[]) => void): Off {
    this.thread.on('sessionEnd', run);
    return () => this.thread.off('sessionEnd', run);
  }
}

/** The system's ticks are milliseconds in 32 bits, which start anew after 49 days. */
export function secondsBetween(thenTicks: number, nowTicks: number): number {
  const passedMs = (nowTicks - thenTicks) >>> 0;
  return passedMs > 2 ** 32 - AHEAD_MS ? 0 : Math.floor(passedMs / 1000);
}

/** Also knows of a lock whose message never came. Null when the system does not tell. */
function askForLock(): boolean | null {
  const memory: Handle[] = [null];
  if (!WTSQuerySessionInformationW(null, WTS_CURRENT_SESSION, WTS_SESSION_INFO_EX, memory, [0])) return null;
  const { level, flags } = koffi.decode(memory[0], SESSION_INFO) as { level: number; flags: number };
  WTSFreeMemory(memory[0]);
  const isKnown = level === 1 && (flags === WTS_SESSIONSTATE_LOCK || flags === WTS_SESSIONSTATE_UNLOCK);
  return isKnown ? flags === WTS_SESSIONSTATE_LOCK : null;
}
