import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

// A colour is a token such as `var(--w3)`; inks and fills are computed, as `rgb(…)`.

/** What a mark of the Git track carries, and what its tooltip says. */
export interface GitMark {
  readonly workTree: string;
  readonly context: string;
  readonly workspace: string;
  readonly colour: string;
  readonly key: string;
  readonly claudeKey: string;
}

export interface LabelInk {
  readonly colour: string;
  readonly ink: string;
  readonly background: string;
}

export interface SharedColours {
  readonly marks: readonly GitMark[];
  readonly contextColours: Readonly<Record<string, string>>;
  readonly claudeColours: Readonly<Record<string, string>>;
  readonly folderColours: Readonly<Record<string, string>>;
  readonly labelInks: readonly (LabelInk & { readonly kind: string; readonly key: string })[];
  /** Of a block made for the purpose on the lightest colour, whose value `colour` is here. */
  readonly lightLabel: LabelInk;
  /** The Git track while the head of the workspace has the focus; null without such a head. */
  readonly claudeFilter: {
    readonly filtering: boolean;
    readonly undimmed: readonly string[];
    readonly cleared: boolean;
  } | null;
}

export const SHARED_COLOURS_SCRIPTS = scriptGroup<{
  readColours(claudeWorkspace: string): PageAnswer<SharedColours>;
}>('sharedColours');
