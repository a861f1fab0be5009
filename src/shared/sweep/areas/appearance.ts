import { scriptGroup } from '../scriptGroup.js';

/** Its kind is `text`, `tooltip`, `document.title` or the name of an attribute. */
export type PageText = readonly [kind: string, text: string];

export interface AfterReload {
  readonly lang: string;
  readonly tabLabels: readonly string[];
  readonly card: string;
  readonly navCurrent: string;
  readonly saveButton: string;
}

export interface ThemeReading {
  readonly dark: boolean;
  readonly bgToken: string;
  readonly mainBackground: string;
}

/** Which language the page speaks, and which colours it has. */
export const APPEARANCE_SCRIPTS = scriptGroup<{
  /** All that can be seen or heard right now. Opens every fold first, and leaves it open. */
  shownTexts(): Promise<PageText[]>;
  /** The distinct lines of all tooltips and hints of an area; null without the area or the tooltip's box. */
  tooltipLines(tab: string): PageText[] | null;
  afterReload(): Promise<AfterReload>;
  theme(): ThemeReading;
}>('appearance');
