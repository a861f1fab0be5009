import type { ShellShortcuts } from '../contract.js';
import type { DesktopHelper } from './desktopHelper.js';

const COMMAND = 0x100;
/** All other modifiers are Command here. */
const MODIFIERS: ReadonlyMap<string, number> = new Map([
  ['Shift', 0x200],
  ['Alt', 0x800],
  ['Control', 0x1000],
]);

/** The keys in the order of their codes, with blanks for gaps. Like the settings, a code means a place on the keyboard. */
const FIRST_KEYS = "ASDFHGZXCV BQWERYT123465=97-80]OU[IP LJ'K;\\,/NM.  `";
const FUNCTION_KEYS = [122, 120, 99, 118, 96, 97, 98, 100, 101, 109, 103, 111, 105, 107, 113, 106, 64, 79, 80, 90];
const KEY_CODES: ReadonlyMap<string, number> = new Map([
  ...[...FIRST_KEYS].map((key, code) => [key, code] as const),
  ...FUNCTION_KEYS.map((code, index) => [`F${index + 1}`, code] as const),
  ...Object.entries({ Return: 36, Tab: 48, Space: 49, Backspace: 51, Plus: 69, Insert: 114, Delete: 117 }),
  ...Object.entries({ Home: 115, PageUp: 116, End: 119, PageDown: 121, Left: 123, Right: 124, Down: 125, Up: 126 }),
]);

interface Shortcut {
  readonly id: number;
  readonly keyCode: number;
  readonly modifiers: number;
  readonly run: () => void;
}

/** The system lets several programs have the same keys, so none count as taken. A rare refusal only reaches the log. */
export class MacShortcuts implements ShellShortcuts {
  readonly #wanted = new Map<string, Shortcut>();
  #lastId = 0;

  constructor(
    private readonly helper: DesktopHelper,
    log: (message: string) => void,
  ) {
    const find = (id: number) => [...this.#wanted].find(([, shortcut]) => shortcut.id === id) ?? [];
    helper.on('shortcut', ({ id }) => find(id)[1]?.run());
    helper.on('refused', ({ id, status }) => log(`${find(id)[0] ?? 'a shortcut'} is not to be had (${status})`));
  }

  register(accelerator: string, run: () => void): boolean {
    if (!this.helper.isInstalled) throw new Error('shortcuts need the helper, which was not built');
    const names = accelerator.split('+');
    const key = names.pop() ?? '';
    const keyCode = KEY_CODES.get(key);
    if (keyCode === undefined) throw new Error(`this keyboard has no ${key}`);
    const modifiers = names.reduce((all, name) => all | (MODIFIERS.get(name) ?? COMMAND), 0);
    this.#wanted.set(accelerator, { id: ++this.#lastId, keyCode, modifiers, run });
    this.#tell();
    return true;
  }

  unregister(accelerator: string): void {
    this.#wanted.delete(accelerator);
    this.#tell();
  }

  #tell(): void {
    const shortcuts = [...this.#wanted.values()].map(({ id, keyCode, modifiers }) => ({ id, keyCode, modifiers }));
    this.helper.command({ command: 'shortcuts', shortcuts });
  }
}
