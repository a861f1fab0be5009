import { type Handle, user32 } from '../../win32/library.js';
import { SetForegroundWindow } from '../../win32/windowList.js';
import type { MenuEntry } from '../common/menuEntries.js';
import type { Point } from '../contract.js';

const CreatePopupMenu = user32<Handle>('void *CreatePopupMenu()');
const AppendMenuW = user32('int AppendMenuW(void *menu, uint32 flags, uintptr_t idOrMenu, str16 text)');
const TrackPopupMenuEx = user32(
  'int TrackPopupMenuEx(void *menu, uint32 flags, int x, int y, void *window, void *options)',
);
const DestroyMenu = user32('int DestroyMenu(void *menu)');
const EndMenu = user32('int EndMenu()');

const MF = { GRAYED: 0x1, CHECKED: 0x8, POPUP: 0x10, SEPARATOR: 0x800 };
const TPM = { RIGHTBUTTON: 0x2, BOTTOMALIGN: 0x20, NONOTIFY: 0x80, RETURNCMD: 0x100 };

/** Shows a menu and waits for the user; the thread's other messages go on. Null when nothing was chosen. */
export function chooseFromMenu(window: bigint, entries: readonly MenuEntry[], { x, y }: Point): number | null {
  const menu = buildMenu(entries);
  // The menu of a window that is not in front stays open after a click elsewhere.
  SetForegroundWindow(window);
  const id = TrackPopupMenuEx(
    menu,
    TPM.RIGHTBUTTON | TPM.BOTTOMALIGN | TPM.NONOTIFY | TPM.RETURNCMD,
    x,
    y,
    window,
    null,
  );
  DestroyMenu(menu);
  return id === 0 ? null : id;
}

/** Ends the wait of `chooseFromMenu`. */
export function closeMenu(): void {
  EndMenu();
}

function buildMenu(entries: readonly MenuEntry[]): Handle {
  const menu = CreatePopupMenu();
  for (const entry of entries) {
    if (entry === null) {
      AppendMenuW(menu, MF.SEPARATOR, 0, null);
    } else if (entry.entries) {
      AppendMenuW(menu, MF.POPUP, buildMenu(entry.entries), textOf(entry));
    } else {
      AppendMenuW(menu, (entry.enabled ? 0 : MF.GRAYED) | (entry.checked ? MF.CHECKED : 0), entry.id, textOf(entry));
    }
  }
  return menu;
}

/** An ampersand would underline the next letter, and what follows a tab stands at the right edge. */
function textOf({ label, accelerator }: NonNullable<MenuEntry>): string {
  return label.replaceAll('&', '&&').replaceAll('\t', ' ') + (accelerator && `\t${accelerator}`);
}
