import { scriptGroup } from '../scriptGroup.js';

export interface WifiCard {
  readonly title: string;
  readonly boxes: readonly { readonly label: string; readonly checked: boolean; readonly disabled: boolean }[];
}

export interface RemoteAddForm {
  readonly title: string;
  /** How many the picker lists. */
  readonly machines: number;
  /** The form offers the hosts of the SSH configuration. */
  readonly picker: boolean;
  readonly historyChecked: boolean;
  readonly addButton: boolean;
}

export interface AddedHost {
  readonly machines: number;
  readonly picked: string;
  /** Without those for all machines. */
  readonly sections: readonly string[];
  readonly bar: string;
}

export interface EditedField {
  readonly value: string;
  /** The button of the settings in the rail says that something is not saved. */
  readonly marked: boolean;
}

export interface FocusedField {
  readonly focusedLabel: string;
  readonly focusedInvalid: boolean;
  /** It is one of the fine settings, and those are in no fold. */
  readonly fineVisible: boolean;
}

/** A gesture answers whether it found its control. A field is named by the beginning of its label. */
export const SETTINGS_SCRIPTS = scriptGroup<{
  /** The card is there when this returns. */
  showSection(id: string): boolean;
  sections(): string[];
  navigationFits(): boolean;
  wifiCard(): WifiCard | null;

  /** Null when the form did not open. */
  openRemoteAdd(): Promise<RemoteAddForm | null>;
  /** Waits until the test of the connection has failed. */
  addHost(destination: string): Promise<AddedHost | null>;
  pickLocal(): void;
  countMachines(): number;

  /** Whether the select holds the value afterwards. */
  pickAppearance(what: 'language' | 'theme', value: string): boolean;
  typeNumber(label: string, value: number): boolean;
  field(label: string): EditedField | null;
  isMarkedUnsaved(): boolean;
  focusedField(): FocusedField;

  clickSave(): boolean;
  /** Answers what the bar says when the save is over. */
  save(): Promise<string | null>;
  /** Whether the bar says something else afterwards. */
  discard(): Promise<boolean>;
}>('settings');
