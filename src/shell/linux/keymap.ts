const SHIFT = 1;
const LOCK = 2;
const CONTROL = 4;

/** Symbols of the keys that no character names. */
const KEY_SYMBOLS: ReadonlyMap<string, number> = new Map([
  ['Space', 0x20],
  ['Plus', 0x2b],
  ['Backspace', 0xff08],
  ['Tab', 0xff09],
  ['Return', 0xff0d],
  ['Home', 0xff50],
  ['Left', 0xff51],
  ['Up', 0xff52],
  ['Right', 0xff53],
  ['Down', 0xff54],
  ['PageUp', 0xff55],
  ['PageDown', 0xff56],
  ['End', 0xff57],
  ['Insert', 0xff63],
  ['Delete', 0xffff],
]);
const F1 = 0xffbe;
const NUM_LOCK = 0xff7f;
const ALT = 0xffe9;
const SUPER = 0xffeb;

/** How the display's keyboard is laid out now. */
export interface Keymap {
  readonly firstKeycode: number;
  /** For each key the symbols it gives, the plain one first. */
  readonly symbols: readonly (readonly number[])[];
  /** For each of the eight modifiers, Shift first, the keys that set it. */
  readonly modifiers: readonly (readonly number[])[];
}

export interface KeyCombination {
  readonly keycode: number;
  readonly modifiers: number;
}

/** The key presses that an accelerator stands for; throws when this keyboard cannot give them. */
export function combinationOf(accelerator: string, keymap: Keymap): KeyCombination {
  const names = accelerator.split('+');
  const key = names.pop() ?? '';
  const masks = names.map((name) => {
    switch (name) {
      case 'Shift':
        return SHIFT;
      case 'Alt':
        return modifierWith(ALT, keymap);
      case 'Super':
        return modifierWith(SUPER, keymap);
      default:
        return CONTROL;
    }
  });
  const keycode = keycodeOf(symbolOf(key), keymap);
  if (keycode === null || masks.includes(0)) throw new Error(`this keyboard has no ${accelerator}`);
  return { keycode, modifiers: masks.reduce((all, mask) => all | mask, 0) };
}

/** Locks that may be on while the keys are pressed, in every combination. The display takes them for other keys. */
export function lockStates(keymap: Keymap): number[] {
  const numLock = modifierWith(NUM_LOCK, keymap);
  return [...new Set([0, LOCK, numLock, LOCK | numLock])];
}

function symbolOf(key: string): number {
  const functionKey = /^F(\d+)$/.exec(key)?.[1];
  if (functionKey) return F1 + Number(functionKey) - 1;
  return KEY_SYMBOLS.get(key) ?? key.toLowerCase().charCodeAt(0);
}

/** A key that gives the symbol plainly goes before one that needs Shift or another layout for it. */
function keycodeOf(symbol: number, { firstKeycode, symbols }: Keymap): number | null {
  const levels = Math.max(0, ...symbols.map((row) => row.length));
  for (let level = 0; level < levels; level += 1) {
    const index = symbols.findIndex((row) => row[level] === symbol);
    if (index >= 0) return firstKeycode + index;
  }
  return null;
}

function modifierWith(symbol: number, { firstKeycode, symbols, modifiers }: Keymap): number {
  const index = modifiers.findIndex((keycodes) =>
    keycodes.some((keycode) => symbols[keycode - firstKeycode]?.includes(symbol)),
  );
  return index < 0 ? 0 : 1 << index;
}
