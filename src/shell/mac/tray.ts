import { formatAccelerator } from '../../shared/notes/accelerator.js';
import { MenuEntries, type MenuEntry } from '../common/menuEntries.js';
import type { Icon, ShellTray, TrayIcon } from '../contract.js';
import type { DesktopHelper } from './desktopHelper.js';

/** The item in the menu bar. Every click on it opens its menu, so none stands for a double click. */
export class MacTray implements ShellTray {
  constructor(private readonly helper: DesktopHelper) {}

  create({ png, template = false }: Icon): TrayIcon {
    const { helper } = this;
    const entries = new MenuEntries((accelerator) => formatAccelerator(accelerator, 'darwin'));
    const choose = ({ id }: { id: number }) => entries.choose(id);
    const sharpest = png.find(({ scale }) => scale === 2) ?? png[0];
    const icon = Buffer.from(sharpest?.bytes ?? []).toString('base64');
    let shown = { tooltip: '', menu: [] as readonly MenuEntry[] };
    const show = (change: Partial<typeof shown>) => {
      shown = { ...shown, ...change };
      helper.command({ command: 'tray', icon, template, ...shown });
    };
    helper.on('menu', choose);
    show({});
    return {
      setTooltip: (tooltip) => show({ tooltip }),
      setMenu: (items) => show({ menu: entries.number(items) }),
      destroy: () => {
        helper.off('menu', choose);
        helper.command({ command: 'tray', icon: null });
      },
    };
  }

  async isMissing(): Promise<boolean> {
    return !this.helper.isRunning;
  }
}
