import { user32 } from '../../win32/library.js';
import type { ShellShortcuts } from '../contract.js';
import { WM } from './messages.js';
import type { MessageThread } from './messageThread.js';

const VkKeyScanW = user32('int16 VkKeyScanW(uint16 character)');

const MOD_CONTROL = 0x2;
/** Keys that are held down count once. */
const MOD_NOREPEAT = 0x4000;
/** All other modifiers are Ctrl here. */
const MODIFIERS: ReadonlyMap<string, number> = new Map([
  ['Alt', 0x1],
  ['Shift', 0x4],
  ['Super', 0x8],
]);
const NAMED_KEYS: ReadonlyMap<string, number> = new Map([
  ['Backspace', 0x08],
  ['Tab', 0x09],
  ['Return', 0x0d],
  ['Space', 0x20],
  ['PageUp', 0x21],
  ['PageDown', 0x22],
  ['End', 0x23],
  ['Home', 0x24],
  ['Left', 0x25],
  ['Up', 0x26],
  ['Right', 0x27],
  ['Down', 0x28],
  ['Insert', 0x2d],
  ['Delete', 0x2e],
  ['Plus', 0xbb],
]);
const VK_F1 = 0x70;
const ERROR_HOTKEY_ALREADY_REGISTERED = 1409;

export class WindowsShortcuts implements ShellShortcuts {
  readonly #taken = new Map<string, { readonly id: number; readonly run: () => void }>();
  #lastId = 0;

  constructor(private readonly thread: MessageThread) {
    thread.on('shortcut', (id) => [...this.#taken.values()].find((each) => each.id === id)?.run());
  }

  register(accelerator: string, run: () => void): boolean {
    this.unregister(accelerator);
    const names = accelerator.split('+');
    const key = virtualKeyOf(names.pop() ?? '');
    const modifiers = names.reduce((all, name) => all | (MODIFIERS.get(name) ?? MOD_CONTROL), MOD_NOREPEAT);
    const id = ++this.#lastId;
    const error = this.thread.ask(WM.TAKE_KEYS, id, modifiers | (key << 16));
    if (error === ERROR_HOTKEY_ALREADY_REGISTERED) return false;
    if (error !== 0) throw new Error(`Windows does not grant ${accelerator} (${error ?? 'no answer'})`);
    this.#taken.set(accelerator, { id, run });
    return true;
  }

  unregister(accelerator: string): void {
    const taken = this.#taken.get(accelerator);
    if (taken) this.thread.ask(WM.RELEASE_KEYS, taken.id);
    this.#taken.delete(accelerator);
  }
}

function virtualKeyOf(key: string): number {
  const functionKey = /^F(\d+)$/.exec(key)?.[1];
  if (functionKey) return VK_F1 + Number(functionKey) - 1;
  if (/^[A-Z0-9]$/.test(key)) return key.charCodeAt(0);
  // Punctuation lies elsewhere on every keyboard.
  const found = NAMED_KEYS.get(key) ?? VkKeyScanW(key.charCodeAt(0));
  if (found === -1) throw new Error(`this keyboard has no ${key}`);
  return found & 0xff;
}
