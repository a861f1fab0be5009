import { type BilingualText, t } from '../i18n/texts.js';

/** The shortcut that opens the note window in a fresh installation. */
export const DEFAULT_NOTE_SHORTCUT = 'CommandOrControl+Alt+N';

/** The longest accelerator text that is accepted. */
export const MAX_ACCELERATOR_LENGTH = 80;

const MODIFIERS = ['CommandOrControl', 'Control', 'Command', 'Alt', 'Super', 'Shift'] as const;

type Modifier = (typeof MODIFIERS)[number];

const MODIFIER_SPELLINGS: ReadonlyMap<string, Modifier> = new Map([
  ['commandorcontrol', 'CommandOrControl'],
  ['cmdorctrl', 'CommandOrControl'],
  ['control', 'Control'],
  ['ctrl', 'Control'],
  ['command', 'Command'],
  ['cmd', 'Command'],
  ['alt', 'Alt'],
  ['option', 'Alt'],
  ['super', 'Super'],
  ['meta', 'Super'],
  ['shift', 'Shift'],
]);

const NAMED_KEYS: ReadonlyMap<string, string> = new Map([
  ...['Space', 'Tab', 'Backspace', 'Delete', 'Insert', 'Return', 'Up', 'Down', 'Left', 'Right', 'Home', 'End'].map(
    (name): [string, string] => [name.toLowerCase(), name],
  ),
  ['pageup', 'PageUp'],
  ['pagedown', 'PageDown'],
  ['plus', 'Plus'],
  ['enter', 'Return'],
]);

/**
 * The canonical spelling of a key combination, the empty text for "off", or null for one that no global shortcut may
 * use: it would take a plain key away from every other application.
 */
export function normalizeAccelerator(raw: string): string | null {
  const text = raw.trim();
  if (text === '') {
    return '';
  }
  if (text.length > MAX_ACCELERATOR_LENGTH) {
    return null;
  }
  const modifiers = new Set<Modifier>();
  let key: string | null = null;
  for (const part of text.split('+').map((piece) => piece.trim())) {
    const modifier = MODIFIER_SPELLINGS.get(part.toLowerCase());
    if (modifier !== undefined) {
      if (modifiers.has(modifier)) {
        return null;
      }
      modifiers.add(modifier);
      continue;
    }
    if (key !== null) {
      return null;
    }
    key = canonicalKey(part);
    if (key === null) {
      return null;
    }
  }
  const namesOneKeyTwice = modifiers.has('CommandOrControl') && (modifiers.has('Control') || modifiers.has('Command'));
  const onlyShift = modifiers.size === (modifiers.has('Shift') ? 1 : 0);
  if (key === null || namesOneKeyTwice || onlyShift) {
    return null;
  }
  return [...MODIFIERS.filter((modifier) => modifiers.has(modifier)), key].join('+');
}

function canonicalKey(part: string): string | null {
  if (/^[a-z0-9]$/i.test(part) || /^f([1-9]|1[0-9]|2[0-4])$/i.test(part)) {
    return part.toUpperCase();
  }
  if (/^[,.\-=;'/\\[\]`]$/.test(part)) {
    return part;
  }
  return NAMED_KEYS.get(part.toLowerCase()) ?? null;
}

/** A key press as a page hears it. */
export interface KeyPress {
  /** Names the physical key: with Alt held, the character is whatever the keyboard layout puts there. */
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

/** Keys whose physical name differs from ours. */
const KEY_BY_CODE: ReadonlyMap<string, string> = new Map([
  ['Enter', 'Return'],
  ['NumpadEnter', 'Return'],
  ['ArrowUp', 'Up'],
  ['ArrowDown', 'Down'],
  ['ArrowLeft', 'Left'],
  ['ArrowRight', 'Right'],
  ['Comma', ','],
  ['Period', '.'],
  ['Minus', '-'],
  ['Equal', '='],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Slash', '/'],
  ['Backslash', '\\'],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backquote', '`'],
]);

/** The combination that is held down, or null while it is none that a shortcut may use. */
export function acceleratorFromKey(press: KeyPress, platform: string): string | null {
  const key = keyOfCode(press.code);
  if (key === null) {
    return null;
  }
  const isMac = platform === 'darwin';
  const parts = [
    press.metaKey && (isMac ? 'CommandOrControl' : 'Super'),
    press.ctrlKey && (isMac ? 'Control' : 'CommandOrControl'),
    press.altKey && 'Alt',
    press.shiftKey && 'Shift',
    key,
  ];
  return normalizeAccelerator(parts.filter((part) => part !== false).join('+'));
}

function keyOfCode(code: string): string | null {
  const character = /^(?:Key(?=[A-Z])|(?:Digit|Numpad)(?=\d))(.)$/.exec(code)?.[1];
  if (character !== undefined) {
    return character;
  }
  const isNamedAlike = /^(F([1-9]|1[0-9]|2[0-4])|Space|Tab|Backspace|Delete|Insert|Home|End|PageUp|PageDown)$/;
  return isNamedAlike.test(code) ? code : (KEY_BY_CODE.get(code) ?? null);
}

const CONTROL_KEY: BilingualText = { de: 'Strg', en: 'Ctrl' };

const MODIFIER_LABELS: Readonly<Record<Modifier, { readonly mac: string; readonly other: BilingualText }>> = {
  CommandOrControl: { mac: '⌘', other: CONTROL_KEY },
  Control: { mac: '⌃', other: CONTROL_KEY },
  Command: { mac: '⌘', other: CONTROL_KEY },
  Alt: { mac: '⌥', other: { de: 'Alt', en: 'Alt' } },
  Super: { mac: '⌘', other: { de: 'Win', en: 'Win' } },
  Shift: { mac: '⇧', other: { de: 'Umschalt', en: 'Shift' } },
};

/** A combination as the platform writes it. A text that is none comes back unchanged. */
export function formatAccelerator(accelerator: string, platform: string): string {
  const canonical = normalizeAccelerator(accelerator);
  if (canonical === null) {
    return accelerator;
  }
  const labels = canonical.split('+').map((part) => {
    const modifier = MODIFIERS.find((each) => each === part);
    if (modifier === undefined) {
      return part === 'Plus' ? '+' : part;
    }
    const { mac, other } = MODIFIER_LABELS[modifier];
    return platform === 'darwin' ? mac : t(other);
  });
  return labels.join(platform === 'darwin' ? '' : '+');
}
