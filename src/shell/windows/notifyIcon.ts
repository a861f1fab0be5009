import koffi from 'koffi';
import { shorten } from '../../shared/base/text.js';
import { type Handle, shell32, user32 } from '../../win32/library.js';
import type { MenuEntry } from '../common/menuEntries.js';
import type { Icon, Notice, Point } from '../contract.js';
import { type SystemEvents, type TrayCommand, WM } from './messages.js';
import { chooseFromMenu } from './popupMenu.js';

const LONGEST = { tooltip: 127, body: 255, title: 63 };

const NOTIFYICONDATAW = koffi.struct('NOTIFYICONDATAW', {
  cbSize: 'uint32',
  hWnd: 'void *',
  uID: 'uint32',
  uFlags: 'uint32',
  uCallbackMessage: 'uint32',
  hIcon: 'void *',
  szTip: koffi.array('char16_t', LONGEST.tooltip + 1, 'String'),
  dwState: 'uint32',
  dwStateMask: 'uint32',
  szInfo: koffi.array('char16_t', LONGEST.body + 1, 'String'),
  uVersion: 'uint32',
  szInfoTitle: koffi.array('char16_t', LONGEST.title + 1, 'String'),
  dwInfoFlags: 'uint32',
  guidItem: koffi.array('uint32', 4),
  hBalloonIcon: 'void *',
});

const Shell_NotifyIconW = shell32('int Shell_NotifyIconW(uint32 action, NOTIFYICONDATAW *data)');
const LoadImageW = user32<Handle>(
  'void *LoadImageW(void *module, str16 file, uint32 kind, int width, int height, uint32 flags)',
);
const CreateIconFromResourceEx = user32<Handle>(
  'void *CreateIconFromResourceEx(void *bytes, uint32 size, int isIcon, uint32 version, int width, int height, uint32 flags)',
);
const DestroyIcon = user32('int DestroyIcon(void *icon)');
const GetSystemMetrics = user32('int GetSystemMetrics(int which)');

const NIM = { ADD: 0, MODIFY: 1, DELETE: 2, SETVERSION: 4 };
const NIF = { MESSAGE: 0x1, ICON: 0x2, TIP: 0x4, INFO: 0x10, SHOWTIP: 0x80 };
const NIIF = { WARNING: 0x2, NOSOUND: 0x10 };
/** From this version on the icon also hears the keyboard, and is told where its menu belongs. */
const NOTIFYICON_VERSION_4 = 4;
const NIN_KEYSELECT = 0x401;
const SM_CXSMICON = 49;
const IMAGE_ICON = 1;
const LR_LOADFROMFILE = 0x10;
const ICON_FORMAT = 0x3_0000;

/** How many notices wait for an icon to show them; older ones are out of date by then. */
const WAITING_NOTICES = 3;

type Tell = <K extends keyof SystemEvents>(event: K, ...details: SystemEvents[K]) => void;

/** The icon in the notification area, with its menu and its notices. Lives on the thread of its window. */
export class NotifyIcon {
  #icon: Icon | null = null;
  #picture: Handle = null;
  #tooltip = '';
  #menu: readonly MenuEntry[] = [];
  #notices: readonly Notice[] = [];

  constructor(
    private readonly window: bigint,
    private readonly tell: Tell,
  ) {}

  obey(command: TrayCommand): void {
    switch (command.kind) {
      case 'icon':
        this.#icon = command.icon;
        this.putBack();
        break;
      case 'tooltip':
        if (command.text === this.#tooltip) break;
        this.#tooltip = command.text;
        this.#show();
        break;
      case 'menu':
        this.#menu = command.entries;
        break;
      case 'notice':
        this.#notices = [...this.#notices, command.notice].slice(-WAITING_NOTICES);
        this.#show();
    }
  }

  /** Also after a change of the display's scale, which the task bar announces like its own start. */
  putBack(): void {
    const former = this.#picture;
    this.#picture = this.#icon && loadPicture(this.#icon);
    if (this.#icon) this.#show();
    else this.#send(NIM.DELETE, {});
    if (former !== null) DestroyIcon(former);
  }

  touched(how: number, anchor: Point): void {
    if (how === WM.LBUTTONDBLCLK || how === NIN_KEYSELECT) this.tell('trayOpen');
    if (how !== WM.CONTEXTMENU) return;
    const id = chooseFromMenu(this.window, this.#menu, anchor);
    if (id !== null) this.tell('menuChoice', id);
  }

  /** Without a task bar this fails; it is done again when one announces itself. */
  #show(): void {
    if (this.#icon === null) return;
    const look = {
      uFlags: NIF.MESSAGE | NIF.ICON | NIF.TIP | NIF.SHOWTIP,
      uCallbackMessage: WM.TRAY,
      hIcon: this.#picture,
      szTip: shorten(this.#tooltip, LONGEST.tooltip),
    };
    if (!this.#send(NIM.MODIFY, look) && !this.#send(NIM.ADD, look)) return;
    this.#send(NIM.SETVERSION, { uVersion: NOTIFYICON_VERSION_4 });
    const notices = this.#notices;
    this.#notices = [];
    for (const { title, body, critical, silent } of notices) {
      const isShown = this.#send(NIM.MODIFY, {
        uFlags: NIF.INFO | NIF.SHOWTIP,
        szInfoTitle: shorten(title, LONGEST.title),
        // An empty text would take the notice away.
        szInfo: shorten(body, LONGEST.body) || ' ',
        dwInfoFlags: (critical ? NIIF.WARNING : 0) | (silent ? NIIF.NOSOUND : 0),
      });
      if (!isShown) this.tell('noticeFailed');
    }
  }

  #send(action: number, data: object): boolean {
    return (
      Shell_NotifyIconW(action, { cbSize: koffi.sizeof(NOTIFYICONDATAW), hWnd: this.window, uID: 1, ...data }) !== 0
    );
  }
}

/** From the icon file Windows takes the entry that was drawn at the size it needs; a bitmap it has to scale. */
function loadPicture({ icoPath, png }: Icon): Handle {
  const size = GetSystemMetrics(SM_CXSMICON);
  const fromFile = icoPath === undefined ? null : LoadImageW(null, icoPath, IMAGE_ICON, size, size, LR_LOADFROMFILE);
  const bytes = (size > 16 ? png.at(-1) : png[0])?.bytes;
  if (fromFile !== null || bytes === undefined) return fromFile;
  return CreateIconFromResourceEx(bytes, bytes.length, 1, ICON_FORMAT, size, size, 0);
}
