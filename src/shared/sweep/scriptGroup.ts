/**
 * Functions that run in a page and are called from the main process by name. This folder says what they take and
 * answer, `src/ui/sweep` has them, and `src/main/checks/sweep` calls them. Arguments and answers travel as JSON.
 */
export interface ScriptGroup<Scripts> {
  readonly name: string;
  /** Never there: it only carries the type from the page to its caller. */
  readonly scripts?: Scripts;
}

export function scriptGroup<Scripts>(name: string): ScriptGroup<Scripts> {
  return { name };
}

/** The page's global that holds the groups by name. */
export const SCRIPTS_GLOBAL = 'sweepScripts';

/** What a script measured, or one sentence on what it did not find. */
export type PageAnswer<Measured> = ({ readonly ok: true } & Measured) | Missing;

export interface Missing {
  readonly ok: false;
  readonly reason: string;
}
