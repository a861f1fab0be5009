import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface TooltipState {
  readonly open: boolean;
  readonly hint: boolean;
  readonly text: string;
  /** Which of the two names the box as its description. */
  readonly describes: 'row' | 'caret' | '';
}

/** The way of the pointer: onto the row, to its caret and back at once, to the caret for longer, back, and away. */
export type HintSteps = Readonly<
  Record<'row' | 'onCaret' | 'backEarly' | 'afterDelay' | 'hint' | 'back' | 'gone', TooltipState>
>;

export const NESTED_HINT_SCRIPTS = scriptGroup<{
  crossCaret(): Promise<PageAnswer<{ readonly steps: HintSteps }>>;
}>('nestedHint');
