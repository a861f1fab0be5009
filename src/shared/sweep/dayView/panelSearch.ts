import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** The title of the last row of the Fenstertitel box, typed without Enter. */
export interface TypedTitle {
  readonly title: string;
  readonly hiddenBefore: boolean;
  readonly appliedAtOnce: boolean;
  readonly isShown: boolean;
  /** Rows are hidden, or the line of the row limit is still there. */
  readonly isLimited: boolean;
  readonly isMarked: boolean;
  readonly boxIsOpen: boolean;
  readonly keptFocus: boolean;
}

/** Where the caret is put before a drawing. */
export const CARET_POSITION = 2;

/** What is left after the whole view was drawn again. */
export interface SearchRedraws {
  readonly isSameField: boolean;
  readonly field: { readonly value: string; readonly focused: boolean; readonly caret: number | null };
  /** The Fenstertitel box, after a first and a second click on its band. */
  readonly staysFolded: boolean;
  readonly staysOpen: boolean;
}

export interface FoundSessions {
  readonly tooltips: readonly string[];
  /** After a click on the first of them. */
  readonly band: string | null;
}

export interface NoMatch {
  /** The sections that are not folded as empty. */
  readonly open: readonly string[];
  readonly figures: readonly string[];
  readonly band: string | null;
}

/** Whether each section is folded, by its name. */
export type SectionFolds = Readonly<Record<string, boolean>>;

/** After Escape in the field. */
export interface EndedSearch {
  readonly isEmptyAndFocused: boolean;
  readonly folds: Readonly<Record<'before' | 'after', SectionFolds>>;
  readonly leftovers: number;
  readonly band: string | null;
}

export interface SearchTrip {
  /** The buttons beside the field. */
  readonly steps: number;
  readonly typed: TypedTitle;
  readonly redrawn: SearchRedraws;
  readonly sessions: FoundSessions;
  readonly noMatch: NoMatch;
  readonly ended: EndedSearch;
  /** That of the hidden row, once another range is selected. */
  readonly bandUnderSelection: string | null;
  /** Whether the field has the focus after Escape while it is empty, and after Ctrl+F. */
  readonly focusAfterEscape: boolean;
  readonly focusAfterShortcut: boolean;
}

export const PANEL_SEARCH_SCRIPTS = scriptGroup<{
  /** Leaves no search, no selection and no band, and every section folded as it was. */
  search(sessionQuery: string): Promise<PageAnswer<SearchTrip>>;
}>('panelSearch');
