// The thread of the hidden window. It never returns to its event loop: it waits for the system's messages, and hands
// what they mean to the main thread.
import { type MessagePort, parentPort, receiveMessageOnPort, workerData } from 'node:worker_threads';
import koffi from 'koffi';
import { GetLastError, type Handle, kernel32, lastError, library, user32 } from '../../win32/library.js';
import { GATE, type SystemEvents, type TrayCommand, WINDOW_CLASS, WM } from './messages.js';
import { NotifyIcon } from './notifyIcon.js';
import { closeMenu } from './popupMenu.js';

const WindowProc = koffi.proto('intptr_t WindowProc(void *window, uint32 message, uintptr_t first, intptr_t second)');
const EventProc = koffi.proto(
  'void EventProc(void *hook, uint32 event, void *window, int object, int child, uint32 thread, uint32 time)',
);
koffi.struct('WNDCLASSW', {
  style: 'uint32',
  lpfnWndProc: 'void *',
  cbClsExtra: 'int',
  cbWndExtra: 'int',
  hInstance: 'void *',
  hIcon: 'void *',
  hCursor: 'void *',
  hbrBackground: 'void *',
  lpszMenuName: 'str16',
  lpszClassName: 'str16',
});

const GetModuleHandleW = kernel32<Handle>('void *GetModuleHandleW(str16 name)');
const RegisterClassW = user32('uint16 RegisterClassW(WNDCLASSW *windowClass)');
const UnregisterClassW = user32('int UnregisterClassW(str16 className, void *module)');
const CreateWindowExW = user32<Handle>(
  'void *CreateWindowExW(uint32 extraStyle, str16 className, str16 title, uint32 style, int x, int y, int width, int height, void *parent, void *menu, void *module, void *data)',
);
const DestroyWindow = user32('int DestroyWindow(void *window)');
const DefWindowProcW = user32(
  'intptr_t DefWindowProcW(void *window, uint32 message, uintptr_t first, intptr_t second)',
);
const GetMessageW = user32('int GetMessageW(_Out_ void *message, void *window, uint32 lowest, uint32 highest)');
const DispatchMessageW = user32('intptr_t DispatchMessageW(void *message)');
const PostMessageW = user32('int PostMessageW(void *window, uint32 message, uintptr_t first, intptr_t second)');
const RegisterWindowMessageW = user32('uint32 RegisterWindowMessageW(str16 name)');
const ChangeWindowMessageFilterEx = user32(
  'int ChangeWindowMessageFilterEx(void *window, uint32 message, uint32 action, void *status)',
);
const RegisterHotKey = user32('int RegisterHotKey(void *window, int id, uint32 modifiers, uint32 key)');
const UnregisterHotKey = user32('int UnregisterHotKey(void *window, int id)');
const RegisterSuspendResumeNotification = user32<Handle>(
  'void *RegisterSuspendResumeNotification(void *window, uint32 kind)',
);
const SetWinEventHook = user32<Handle>(
  'void *SetWinEventHook(uint32 lowest, uint32 highest, void *module, void *hear, uint32 processId, uint32 thread, uint32 flags)',
);
const WTSRegisterSessionNotification = library('wtsapi32.dll')(
  'int WTSRegisterSessionNotification(void *window, uint32 sessions)',
);

const MESSAGE_BYTES = 48;
const WS_EX_TOOLWINDOW = 0x80;
const MSGFLT_ALLOW = 1;
const EVENT_SYSTEM_MOVESIZEEND = 0xb;
const PBT_APMSUSPEND = 0x4;
/** Comes at every wake; the other message of a resume only follows when a user is there. */
const PBT_APMRESUMEAUTOMATIC = 0x12;
const WTS_SESSION_LOCK = 7;
const WTS_SESSION_UNLOCK = 8;
const END_REASONS = [
  [0x1, 'close-app'],
  [0x4000_0000, 'critical'],
  [0x8000_0000, 'logoff'],
] as const;

/** The system grants a program two seconds before a sleep, and five at the end of the session. */
const SUSPEND_HOLD_MS = 1_500;
const SESSION_END_HOLD_MS = 5_000;

const port = parentPort as MessagePort;
const gates = workerData as Int32Array;
/** Sent to all windows whenever the task bar has started, anew after a crash or late at the logon. */
const TASKBAR_CREATED = RegisterWindowMessageW('TaskbarCreated');
const module = GetModuleHandleW(null);
let isFinished = false;

const window = createWindow();
const icon = new NotifyIcon(window, tell);
subscribe();
tell('ready', window);
const next = Buffer.alloc(MESSAGE_BYTES);
while (!isFinished && GetMessageW(next, null, 0, 0) > 0) DispatchMessageW(next);
DestroyWindow(window);
UnregisterClassW(WINDOW_CLASS, module);

/** An ordinary window that is never shown: one for messages only would miss what is sent to all. */
function createWindow(): bigint {
  const lpfnWndProc = koffi.register(hear, koffi.pointer(WindowProc));
  if (!RegisterClassW({ lpfnWndProc, hInstance: module, lpszClassName: WINDOW_CLASS }))
    throw lastError('RegisterClass');
  // Its title is the program's: it is in front while the menu is open, and the recording leaves it out by that.
  const made = CreateWindowExW(
    WS_EX_TOOLWINDOW,
    WINDOW_CLASS,
    'Orvane Novlet',
    0,
    0,
    0,
    0,
    0,
    null,
    null,
    module,
    null,
  );
  if (made === null) throw lastError('CreateWindow');
  return made;
}

function subscribe(): void {
  // A machine with modern standby tells of its sleep only those who ask.
  RegisterSuspendResumeNotification(window, 0);
  // May fail early in the logon; the lock is also asked for at every poll.
  WTSRegisterSessionNotification(window, 0);
  // Or a program that runs as administrator would not hear the task bar.
  ChangeWindowMessageFilterEx(window, TASKBAR_CREATED, MSGFLT_ALLOW, null);
  const moved = (_hook: Handle, _event: number, target: Handle) => target !== null && tell('windowMoved', target);
  const callback = koffi.register(moved, koffi.pointer(EventProc));
  SetWinEventHook(EVENT_SYSTEM_MOVESIZEEND, EVENT_SYSTEM_MOVESIZEEND, null, callback, 0, 0, 0);
}

function hear(target: Handle, message: number, first: number | bigint, second: number | bigint): number {
  return answer(message, Number(first), Number(second)) ?? DefWindowProcW(target, message, first, second);
}

/** Null leaves the message to the system. */
function answer(message: number, first: number, second: number): number | null {
  switch (message) {
    case WM.COMMANDS:
      for (let got = receiveMessageOnPort(port); got; got = receiveMessageOnPort(port)) {
        icon.obey(got.message as TrayCommand);
      }
      return 0;
    case WM.TRAY:
      icon.touched(second & 0xffff, { x: (first << 16) >> 16, y: first >> 16 });
      return 0;
    case TASKBAR_CREATED:
      icon.putBack();
      return 0;
    case WM.TAKE_KEYS:
      return RegisterHotKey(window, first, second & 0xffff, second >> 16) ? 0 : GetLastError();
    case WM.RELEASE_KEYS:
      return UnregisterHotKey(window, first);
    case WM.HOTKEY:
      tell('shortcut', first);
      return 0;
    case WM.POWERBROADCAST:
      if (first === PBT_APMSUSPEND) holdSuspend();
      if (first === PBT_APMRESUMEAUTOMATIC) tell('resume');
      return 1;
    case WM.WTSSESSION_CHANGE:
      if (first === WTS_SESSION_LOCK) tell('lock');
      if (first === WTS_SESSION_UNLOCK) tell('unlock');
      return 0;
    case WM.QUERYENDSESSION:
      tell('sessionEnd', 'query', endReasons(second));
      return 1;
    case WM.ENDSESSION:
      if (first !== 0) holdSessionEnd(second);
      return 0;
    case WM.SETTINGCHANGE:
      tell('settingsChanged');
      return 0;
    case WM.CLOSE:
      tell('quitRequest');
      return 0;
    case WM.FINISH:
      finish();
      return 0;
    default:
      return null;
  }
}

function holdSuspend(): void {
  Atomics.store(gates, GATE.suspendHeard, 0);
  tell('suspend');
  Atomics.wait(gates, GATE.suspendHeard, 0, SUSPEND_HOLD_MS);
}

/** The process may be ended as soon as this returns. */
function holdSessionEnd(flags: number): void {
  tell('sessionEnd', 'end', endReasons(flags));
  Atomics.wait(gates, GATE.closed, 0, SESSION_END_HOLD_MS);
}

function endReasons(flags: number): string[] {
  return END_REASONS.filter(([flag]) => (flags & flag) !== 0).map(([, reason]) => reason);
}

function finish(): void {
  isFinished = true;
  closeMenu();
  icon.obey({ kind: 'icon', icon: null });
  // The loop wakes for what is posted, not for what is sent.
  PostMessageW(window, WM.NULL, 0, 0);
}

function tell<K extends keyof SystemEvents>(event: K, ...details: SystemEvents[K]): void {
  port.postMessage([event, ...details]);
}
