import { formatAccelerator } from '../../shared/notes/accelerator.js';
import { MenuEntries } from '../common/menuEntries.js';
import type { Icon, ShellTray, TrayIcon } from '../contract.js';
import type { MessageThread } from './messageThread.js';

export class WindowsTray implements ShellTray {
  constructor(private readonly thread: MessageThread) {}

  create(icon: Icon, onOpen: () => void): TrayIcon {
    const { thread } = this;
    const menu = new MenuEntries((accelerator) => formatAccelerator(accelerator, 'win32'));
    const choose = (id: number) => menu.choose(id);
    thread.on('trayOpen', onOpen).on('menuChoice', choose);
    thread.tell({ kind: 'icon', icon });
    return {
      setTooltip: (text) => thread.tell({ kind: 'tooltip', text }),
      setMenu: (items) => thread.tell({ kind: 'menu', entries: menu.number(items) }),
      destroy: () => {
        thread.off('trayOpen', onOpen).off('menuChoice', choose);
        thread.tell({ kind: 'icon', icon: null });
      },
    };
  }

  /** A task bar that is not there yet gets the icon when it comes. */
  async isMissing(): Promise<boolean> {
    return !this.thread.isRunning;
  }
}
