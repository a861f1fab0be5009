import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** The numbers of words on the way through all limits of the cloud, and the cloud with all its words. */
export interface CloudLimits {
  readonly cloud: number;
  /** All that the day has, shown or not. */
  readonly cloudModel: number;
  readonly cloudLine: string;
  readonly wheelMore: number;
  readonly plainWheel: number;
  readonly wheelBack: number;
  readonly ctrlTaken: boolean;
  readonly plainTaken: boolean;
  readonly allWords: number;
  readonly allLine: string;
  readonly restoredWords: number;
  /** Buttons that do not belong there. */
  readonly cloudToggles: number;
  readonly phraseButtons: number;
  readonly phraseText: string;
  readonly lonelyButtons: number;
  readonly cloudVisible: boolean;
  readonly sized: number;
  readonly coloured: number;
}

/** A hit is a box of the band on the axis. */
export interface WordClick {
  readonly itemsDisplay: string;
  readonly hoverHits: number;
  readonly hoverHighlight: string;
  readonly hits: number;
  readonly hitsAfterLeave: number;
  readonly selected: number;
  readonly highlight: string;
  readonly pressed: string | null;
}

export interface CloudState {
  readonly words: number;
  readonly model: number;
  readonly head: string;
  /** The selection headers in the panel. */
  readonly scope: number;
}

export type CloudTrip = Readonly<Record<'whole' | 'selected' | 'restored', CloudState>>;

export const CLOUD_SCRIPTS = scriptGroup<{
  /** Ends at the limit that it began with. */
  stepThroughLimits(phrase: { readonly key: string; readonly lonely: string }): PageAnswer<CloudLimits>;
  /** Its band stays on. */
  clickHeaviestWord(): PageAnswer<WordClick>;
  /** Answers what is left of the band. */
  escape(): { readonly hits: number; readonly highlight: string };
  selectAndClear(fromMinutes: number, toMinutes: number): PageAnswer<CloudTrip>;
}>('cloud');
