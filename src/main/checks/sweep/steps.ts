import { failureText } from '../checkMode.js';
import { timed } from './stage.js';
import type { Probe, Sweep } from './sweep.js';

/** The readings of the result, in its order. */
const READING_KEYS = [
  'legend',
  'legendHeads',
  'selection',
  'cost',
  'aiUsage',
  'sessionTitles',
  'sharedColours',
  'gitMarks',
  'pinnedColours',
  'zoom',
  'appColumns',
  'microphone',
  'wifi',
  'cloud',
  'files',
  'filesBox',
  'panelBands',
  'panelSearch',
  'panelLimits',
  'blockSelection',
  'wide',
  'noCodexDay',
  'language',
  'theme',
  'consent',
  'helpIntro',
  'emptyNotes',
  'noteWindow',
  'notesPanel',
] as const;

export type Readings = Record<(typeof READING_KEYS)[number], unknown>;

export interface Step {
  readonly run: Probe;
  /** Where its answer stands in the result. A later step with the same key replaces it. */
  readonly reading?: keyof Readings;
  /** Steps with the same name are timed together. */
  readonly time?: `${string}Ms`;
}

export function noReadings(): Readings {
  return Object.fromEntries(READING_KEYS.map((key) => [key, null])) as Readings;
}

/** Each step starts from what the one before it left, so an exception is one line and the end of them all. */
export async function runSteps(sweep: Sweep, steps: readonly Step[], readings: Readings): Promise<void> {
  try {
    for (const { run, reading, time } of steps) {
      const answer = await (time ? timed(sweep.stage.durations, time, () => sweep.run(run)) : sweep.run(run));
      if (reading) readings[reading] = answer ?? null;
    }
  } catch (error) {
    sweep.fail(`render: ${failureText(error)}`);
  }
}
