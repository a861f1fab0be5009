import os from 'node:os';
import path from 'node:path';
import { errorText } from '../../shared/base/text.js';
import { type Handle, kernel32, user32 } from '../../win32/library.js';
import type { WindowSystem } from '../browser/nativeWindows.js';
import { SingleInstance } from '../common/singleInstance.js';
import type { Notice, SystemDesktop } from '../contract.js';
import { BrowserFrames } from './browserFrames.js';
import { errorBox, openPath, openUrl, pickFolders } from './errands.js';
import { WindowsIdentity } from './identity.js';
import { WindowsLoginItem } from './loginItem.js';
import { WindowsLook } from './look.js';
import { MessageThread } from './messageThread.js';
import { WindowsPower } from './power.js';
import { followDisplayScales, windowsScreen } from './screen.js';
import { windowsSecrets } from './secrets.js';
import { WindowsShortcuts } from './shortcuts.js';
import { WindowsTray } from './tray.js';

const TerminateProcess = kernel32('int TerminateProcess(intptr_t process, uint32 exitCode)');
const GetConsoleProcessList = kernel32('uint32 GetConsoleProcessList(_Out_ uint32 *processIds, uint32 count)');
const GetConsoleWindow = kernel32<Handle>('void *GetConsoleWindow()');
const ShowWindowAsync = user32('int ShowWindowAsync(void *window, int how)');
const AllowSetForegroundWindow = user32('int AllowSetForegroundWindow(int processId)');

const THIS_PROCESS = -1;
const ANY_PROCESS = -1;
const SW_HIDE = 0;

/** What Windows offers beside the browser's windows. `log` hears of each thing that fails; the rest works without. */
export function createWindowsDesktop(log: (message: string) => void): SystemDesktop & WindowSystem {
  followDisplayScales();
  hideOwnConsole();
  const paths = new WindowsIdentity(() => process.env['APPDATA'] ?? path.join(os.homedir(), 'AppData', 'Roaming'));
  const instance = new SingleInstance(() => paths.path('userData'), log);
  const thread = new MessageThread(log);
  const frames = new BrowserFrames(thread, paths, log);
  const look = new WindowsLook();
  look.refresh();
  thread.on('settingsChanged', () => look.refresh());
  thread.on('noticeFailed', () => process.stderr.write('could not show a notification: the task bar refused it\n'));
  // Windows has no such signal of its own.
  thread.on('quitRequest', () => process.emit('SIGTERM', 'SIGTERM'));

  const notify = (notice: Notice) => {
    try {
      paths.nameNotices();
    } catch (error) {
      log(`notifications go without the program's name: ${errorText(error)}`);
    }
    thread.tell({ kind: 'notice', notice });
  };

  return {
    paths,
    look,
    instance: {
      tryLock(data, reachMs) {
        // The user has just started this process; the running one could not bring its window to the front otherwise.
        AllowSetForegroundWindow(ANY_PROCESS);
        return instance.tryLock(data, reachMs);
      },
      onSecondStart: (run) => instance.onSecondStart(run),
    },
    screen: windowsScreen,
    tray: new WindowsTray(thread),
    shortcuts: new WindowsShortcuts(thread),
    dialogs: { errorBox, pickFolders: (title, parent) => pickFolders(title, parent && frames.inFront) },
    desktop: {
      notify,
      openUrl,
      openPath,
      trash: () => Promise.reject(new Error('nothing is moved to the trash on this system')),
    },
    power: new WindowsPower(thread, log),
    loginItem: new WindowsLoginItem(() => paths.name),
    secrets: windowsSecrets,
    hiddenWindows: 'hidden',
    connectWindows: async () => frames,
    start: () => thread.start(),
    close() {
      instance.close();
      thread.close();
    },
    endProcess: (code) => TerminateProcess(THIS_PROCESS, code),
  };
}

/** Started at the logon or from the task bar, Node.js gets a console of its own, and closing that would end it. */
function hideOwnConsole(): void {
  const window = GetConsoleWindow();
  if (window !== null && GetConsoleProcessList([0], 1) === 1) ShowWindowAsync(window, SW_HIDE);
}
