import type { Icon, MenuItem, Off, ShellTray, TrayIcon } from '../contract.js';
import type { Bus, BusObject } from './bus.js';
import { iconPixmaps, type Pixmap } from './iconPixmap.js';
import { MENU_PATH, TrayMenu } from './trayMenu.js';

const WATCHER: BusObject = {
  service: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};
const ITEM_PATH = '/StatusNotifierItem';

const read = (type: string) => ({ type, access: 'read' as const });

const DESCRIPTOR = {
  name: 'org.kde.StatusNotifierItem',
  methods: {
    Activate: ['ii', '', ['x', 'y'], []],
    SecondaryActivate: ['ii', '', ['x', 'y'], []],
    ContextMenu: ['ii', '', ['x', 'y'], []],
    Scroll: ['is', '', ['delta', 'orientation'], []],
  } satisfies Record<string, [string, string, string[], string[]]>,
  signals: { NewToolTip: [] },
  properties: {
    Category: read('s'),
    Id: read('s'),
    Title: read('s'),
    Status: read('s'),
    WindowId: read('i'),
    IconName: read('s'),
    IconPixmap: read('a(iiay)'),
    ToolTip: read('(sa(iiay)ss)'),
    ItemIsMenu: read('b'),
    Menu: read('o'),
  },
};

/** Shows icons wherever a desktop has a host for status notifier items. `onTouch` hears the menu open. */
export class LinuxTray implements ShellTray {
  #bus: Bus | null = null;

  constructor(
    private readonly programName: () => string,
    private readonly onTouch: () => void,
    private readonly log: (message: string) => void,
  ) {}

  follow(sessionBus: Bus): void {
    this.#bus = sessionBus;
  }

  async isMissing(): Promise<boolean | null> {
    if (!process.env['DISPLAY'] && !process.env['WAYLAND_DISPLAY']) return null;
    const bus = this.#bus;
    if (!bus) return true;
    const { promise, resolve } = Promise.withResolvers<string | null>();
    const off = bus.onOwner(WATCHER.service, resolve);
    return (await promise.finally(off)) === null;
  }

  create(icon: Icon, onOpen: () => void): TrayIcon {
    if (!this.#bus) return { setTooltip() {}, setMenu() {}, destroy() {} };
    return new BusTrayIcon(this.#bus, this.programName(), iconPixmaps(icon), onOpen, this.onTouch, this.log);
  }
}

class BusTrayIcon implements TrayIcon {
  readonly #menu: TrayMenu;
  readonly #offs: Off[];
  #tooltip = '';

  constructor(
    private readonly bus: Bus,
    id: string,
    pixmaps: readonly Pixmap[],
    onOpen: () => void,
    onTouch: () => void,
    private readonly log: (message: string) => void,
  ) {
    this.#menu = new TrayMenu(bus, onTouch);
    const tooltip = () => this.#tooltip;
    const item = {
      Category: 'ApplicationStatus',
      Id: id,
      get Title() {
        return tooltip();
      },
      Status: 'Active',
      WindowId: 0,
      IconName: '',
      IconPixmap: pixmaps,
      get ToolTip() {
        return ['', [], tooltip(), ''];
      },
      ItemIsMenu: false,
      Menu: MENU_PATH,
      Activate: () => {
        setImmediate(onOpen);
      },
      SecondaryActivate() {},
      ContextMenu() {},
      Scroll() {},
    };
    this.#offs = [this.#menu.serve(), bus.serve(ITEM_PATH, DESCRIPTOR, item), this.#register()];
  }

  setTooltip(text: string): void {
    if (text === this.#tooltip) return;
    this.#tooltip = text;
    this.bus.emit(ITEM_PATH, DESCRIPTOR.name, 'NewToolTip');
  }

  setMenu(items: readonly MenuItem[]): void {
    this.#menu.set(items);
  }

  destroy(): void {
    for (const off of this.#offs.splice(0)) off();
  }

  /** Announces the icon to every host that comes: the first may start after us, and each may be restarted. */
  #register(): Off {
    let missed = false;
    return this.bus.onOwner(WATCHER.service, (owner) => {
      if (owner) {
        // By the connection's own name: GNOME now and then shows no menu for an icon that has a name of its own.
        this.bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', [this.bus.uniqueName]).catch((error: Error) => {
          this.log(`the desktop refused the tray icon: ${error.message}`);
        });
      } else if (!missed) {
        missed = true;
        this.log('nothing shows tray icons here at the moment');
      }
    });
  }
}
