import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { checkbox, field, linesInput, numberInput, readLines, readNumber, select } from '../../shared/elements.js';
import { keyed, keyedButton } from '../../shared/focusKeys.js';
import { failureMessage } from '../../shared/message.js';
import type { SettingsFrame } from './frame.js';

// Fields that write into the working copy. None of them checks or clamps: the save decides, by the rules that also read
// `config.json`, and bounds only guide the arrow keys and word a refusal.

/** One value of the configuration as a field shows it. */
export interface Setting<Value> {
  /** In the configuration; it finds the field's refusal, and gives it back its focus. */
  readonly path: string;
  readonly label: BilingualText;
  readonly hint?: BilingualText | string;
  readonly value: Value;
  write(value: Value): void;
}

export interface Bounds {
  readonly min: number;
  readonly max: number;
  /** Only where the number need not be whole. */
  readonly step?: number;
}

export interface Choice<Value extends string> {
  readonly value: Value;
  readonly label: string;
}

/** The choices of a table of labels, in its order. */
export function choicesOf<Value extends string>(labels: Readonly<Record<Value, BilingualText>>): Choice<Value>[] {
  return (Object.keys(labels) as Value[]).map((value) => ({ value, label: t(labels[value]) }));
}

/** Path, value and way back of one key of a section, to be spread into a `Setting`. */
export function bound<Owner, Key extends keyof Owner & string>(
  ownerPath: string,
  owner: Owner,
  key: Key,
): Pick<Setting<Owner[Key]>, 'path' | 'value' | 'write'> {
  return {
    path: ownerPath === '' ? key : `${ownerPath}.${key}`,
    value: owner[key],
    write: (value) => {
      owner[key] = value;
    },
  };
}

/** The labelled row around a control, with the refusal of its value. */
export function settingField(
  frame: SettingsFrame,
  { path, label, hint }: Pick<Setting<unknown>, 'path' | 'label' | 'hint'>,
  control: HTMLElement,
): HTMLElement {
  return frame.withIssue(path, field(t(label), control, hintText(hint)));
}

export function switchField(setting: Setting<boolean> & { changed?(on: boolean): void }): ReturnType<typeof checkbox> {
  const box = checkbox(t(setting.label), setting.value, hintText(setting.hint));
  keyed(box.input, setting.path).addEventListener('change', () => {
    setting.write(box.input.checked);
    setting.changed?.(box.input.checked);
  });
  return box;
}

/** An emptied field writes 0. */
export function wholeField(
  frame: SettingsFrame,
  setting: Setting<number> & Bounds & { readonly widthPx?: number },
): HTMLElement {
  const input = settingNumberInput(setting.path, setting.value, setting, setting.widthPx);
  input.addEventListener('change', () => setting.write(input.value.trim() === '' ? 0 : readNumber(input)));
  return settingField(frame, setting, input);
}

/** Shows the value divided by `factor`. One that does not divide evenly survives as long as nobody edits it. */
export function scaledField(
  frame: SettingsFrame,
  setting: Setting<number> & Bounds & { readonly factor: number },
): HTMLElement {
  const { factor } = setting;
  const input = settingNumberInput(setting.path, setting.value / factor, setting);
  input.addEventListener('change', () => setting.write(Math.round(readNumber(input) * factor)));
  return settingField(frame, setting, input);
}

export function choiceField<Value extends string>(
  frame: SettingsFrame,
  setting: Setting<Value> & { readonly choices: readonly Choice<Value>[] },
): HTMLElement {
  return settingField(frame, setting, keyed(choiceSelect(setting.choices, setting.value, setting.write), setting.path));
}

export function choiceSelect<Value extends string>(
  choices: readonly Choice<Value>[],
  value: Value,
  write: (value: Value) => void,
): HTMLSelectElement {
  const element = select(choices, value);
  element.addEventListener('change', () => {
    const choice = choices[element.selectedIndex] ?? choices[0];
    if (choice) write(choice.value);
  });
  return element;
}

export function linesField(frame: SettingsFrame, setting: Setting<string[]> & { readonly rows: number }): HTMLElement {
  const area = keyed(linesInput(setting.value, setting.rows), setting.path);
  area.spellcheck = false;
  area.addEventListener('change', () => setting.write(readLines(area)));
  return settingField(frame, setting, area);
}

/** Takes the thing of that name out of its list. */
export function removeButton(name: string, focusKey: string, remove: () => void): HTMLButtonElement {
  const button = keyedButton('btn btn-quiet', t({ de: 'Entfernen', en: 'Remove' }), focusKey, remove);
  button.ariaLabel = t({ de: `${name} entfernen`, en: `Remove ${name}` });
  return button;
}

/** The folders that the user chose in the system's dialog. Null when it did not open: the save bar then says why. */
export async function pickFolders(frame: SettingsFrame): Promise<readonly string[] | null> {
  try {
    return await tracker.pickFolder();
  } catch (error) {
    frame.message(failureMessage(error));
    return null;
  }
}

/** The working copy cannot hold a text that is no number, and the user has to see what was refused. */
const lastUnreadable = new Map<string, string>();

/** The number field of a setting, empty for null. */
export function settingNumberInput(
  key: string,
  value: number | null,
  { min, max, step }: Bounds,
  widthPx?: number,
): HTMLInputElement {
  const input = keyed(numberInput(value ?? Number.NaN, min, max, widthPx, step), key);
  if (Number.isNaN(value)) input.value = lastUnreadable.get(key) ?? '';
  input.addEventListener('change', () => {
    if (Number.isNaN(readNumber(input))) lastUnreadable.set(key, input.value);
  });
  return input;
}

function hintText(hint: BilingualText | string | undefined): string | undefined {
  return typeof hint === 'object' ? t(hint) : hint;
}
