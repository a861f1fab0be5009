import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface ColourPopover {
  readonly label: string;
  readonly choices: number;
  /** Every choice and both fields have a name. */
  readonly labelled: boolean;
  /** The name of the button that opened it. */
  readonly buttonLabel: string;
}

/** The tokens that the day is drawn in, such as `var(--w3)`. */
export interface ColourSnapshot {
  /** By the key of the context, as its first Git mark has it. */
  readonly contexts: Readonly<Record<string, string>>;
  /** By work tree. */
  readonly claude: Readonly<Record<string, string>>;
  readonly git: readonly { readonly key: string; readonly colour: string }[];
  /** By name. */
  readonly folders: Readonly<Record<string, string>>;
  /** What the first free colour stands for; empty while none is pinned. */
  readonly rootK0: string;
}

export const PINNED_COLOUR_SCRIPTS = scriptGroup<{
  openPopover(contextKey: string): PageAnswer<ColourPopover>;
  /** Answers what the popover says about that colour. */
  typeFreeColour(hex: string): string;
  snapshot(): ColourSnapshot | null;

  /** Of each pin in the settings its key, label, value and hint, joined by ` | `. */
  settingsRows(): string[];
  settingsKeys(): string[];
  /** Presses "Zurücksetzen" in its row. */
  resetInSettings(contextKey: string): boolean;
  settingsSayNoPins(): boolean;
}>('pinnedColours');
