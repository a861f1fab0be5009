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
