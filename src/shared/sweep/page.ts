import { scriptGroup } from './scriptGroup.js';

/** What can be asked of any page. */
export const PAGE_SCRIPTS = scriptGroup<{
  /** Settles when what the page was last told has been drawn, and its transitions are over. */
  painted(): Promise<void>;
  /** Whether the page came to have these colours. */
  takesTheme(isDark: boolean): Promise<boolean>;
  takesSize(width: number, height: number): Promise<boolean>;
  /** Whether such an element is there, or comes in time. */
  appears(selector: string, limitMs: number): Promise<boolean>;
  /** Clicks the first such element; false without one. */
  click(selector: string): boolean;
  /** Takes the focus from whatever has it. */
  blur(): void;
  escape(): void;
  /** Does nothing. What the page has sent before arrives before this answer. */
  ping(): void;
}>('page');
