import { remembered } from '../attribution/remembered.js';
import { compareUnits } from '../day/compareText.js';
import { addTo, type Tally } from '../topics/tally.js';
import type { BookingModel, BookingTemplate } from './bookingTemplates.js';
import { ABSENT_KEY, type MinuteLabel, UNKNOWN_KEY } from './minuteLabels.js';
import { sumOf } from './sumOf.js';

/** How the labels of a day compare with its bookings. All numbers are minutes. */
export interface DayScore extends DayCounts {
  readonly byTemplate: ReadonlyMap<string, TemplateScore>;
  /** What was taken for what, the most frequent first. */
  readonly confusion: readonly ConfusionEntry[];
}

export interface DayCounts {
  readonly minutesPresent: number;
  readonly minutesBooked: number;
  /** Booked minutes whose label names a token. */
  readonly minutesWithEvidence: number;
  readonly correctTemplate: number;
  /** Booked minutes with a template of the right project, the right template included. */
  readonly correctProject: number;
  readonly wrong: number;
  readonly unknown: number;
  readonly absent: number;
  readonly proposedUnbooked: number;
}

export interface TemplateScore {
  readonly booked: number;
  /** Those of the booked minutes that have its label. */
  readonly correct: number;
  /** The minutes with its label, booked or not. */
  readonly proposed: number;
}

export interface ConfusionEntry {
  /** The key that was booked. */
  readonly truth: string;
  /** The key of the label. */
  readonly label: string;
  readonly minutes: number;
  /** How many of the labels name each token. */
  readonly tokens: ReadonlyMap<string, number>;
}

type ScoredModel = Pick<BookingModel, 'discriminators'> & {
  readonly templates: readonly Pick<BookingTemplate, 'key' | 'values'>[];
};

/** @param truth the template on which each minute was booked, by its begin */
export function evaluateDay(
  labels: readonly MinuteLabel[],
  truth: ReadonlyMap<number, string>,
  model: ScoredModel,
): DayScore {
  const projectOf = projectReader(model);
  return sumScores(labels.map((label) => scoreMinute(label, truth.get(label.minuteMs), projectOf)));
}

export function sumScores(scores: readonly DayScore[]): DayScore {
  const total = (count: keyof DayCounts) => sumOf(scores.map((score) => score[count]));
  return {
    minutesPresent: total('minutesPresent'),
    minutesBooked: total('minutesBooked'),
    minutesWithEvidence: total('minutesWithEvidence'),
    correctTemplate: total('correctTemplate'),
    correctProject: total('correctProject'),
    wrong: total('wrong'),
    unknown: total('unknown'),
    absent: total('absent'),
    proposedUnbooked: total('proposedUnbooked'),
    byTemplate: sumTemplateScores(scores.flatMap(({ byTemplate }) => [...byTemplate])),
    confusion: sumConfusion(scores.flatMap(({ confusion }) => confusion)),
  };
}

function scoreMinute(
  { key, evidence }: MinuteLabel,
  booked: string | undefined,
  projectOf: (key: string) => string | null,
): DayScore {
  const isTemplate = key !== ABSENT_KEY && key !== UNKNOWN_KEY;
  const byTemplate = new Map<string, TemplateScore>();
  if (isTemplate) byTemplate.set(key, { booked: 0, correct: 0, proposed: 1 });
  const unbooked = {
    minutesPresent: key === ABSENT_KEY ? 0 : 1,
    minutesBooked: 0,
    minutesWithEvidence: 0,
    correctTemplate: 0,
    correctProject: 0,
    wrong: 0,
    unknown: 0,
    absent: 0,
    proposedUnbooked: 0,
    byTemplate,
    confusion: [],
  };
  if (booked === undefined) return { ...unbooked, proposedUnbooked: isTemplate ? 1 : 0 };

  const correct = key === booked ? 1 : 0;
  byTemplate.set(booked, { booked: 1, correct, proposed: correct });
  const tokens = new Map(evidence.map((token) => [token, 1]));
  return {
    ...unbooked,
    minutesBooked: 1,
    minutesWithEvidence: evidence.length > 0 ? 1 : 0,
    correctTemplate: correct,
    [outcomeOf(key, booked, projectOf)]: 1,
    confusion: correct ? [] : [{ truth: booked, label: key, minutes: 1, tokens }],
  };
}

function outcomeOf(key: string, booked: string, projectOf: (key: string) => string | null): keyof DayCounts {
  if (key === booked) return 'correctProject';
  if (key === ABSENT_KEY) return 'absent';
  if (key === UNKNOWN_KEY) return 'unknown';
  const project = projectOf(key);
  return project !== null && project === projectOf(booked) ? 'correctProject' : 'wrong';
}

function sumTemplateScores(scores: readonly (readonly [string, TemplateScore])[]): Map<string, TemplateScore> {
  const sums = new Map<string, TemplateScore>();
  for (const [key, { booked, correct, proposed }] of scores) {
    const sum = sums.get(key) ?? { booked: 0, correct: 0, proposed: 0 };
    sums.set(key, {
      booked: sum.booked + booked,
      correct: sum.correct + correct,
      proposed: sum.proposed + proposed,
    });
  }
  return sums;
}

function sumConfusion(entries: readonly ConfusionEntry[]): ConfusionEntry[] {
  const sums = new Map<string, { truth: string; label: string; minutes: number; tokens: Tally }>();
  for (const { truth, label, minutes, tokens } of entries) {
    const pair = `${truth}\0${label}`;
    const sum = sums.get(pair) ?? { truth, label, minutes: 0, tokens: new Map() };
    sums.set(pair, sum);
    sum.minutes += minutes;
    for (const [token, count] of tokens) addTo(sum.tokens, token, count);
  }
  return [...sums.values()].sort(
    (a, b) => b.minutes - a.minutes || compareUnits(a.truth, b.truth) || compareUnits(a.label, b.label),
  );
}

/** The project of a template is the value of its first discriminator. Null for a key that has none. */
function projectReader({ discriminators, templates }: ScoredModel): (key: string) => string | null {
  const [field] = discriminators;
  const known = new Map(
    field === undefined ? [] : templates.map(({ key, values }) => [key, JSON.stringify(values[field] ?? null)]),
  );
  return remembered((key) => known.get(key) ?? projectInKey(key));
}

/** A template that the model does not list, for instance of another year, still has its values in its key. */
function projectInKey(key: string): string | null {
  if (!key.startsWith('[')) return null;
  try {
    const values: unknown = JSON.parse(key);
    return Array.isArray(values) && values.length > 0 ? JSON.stringify(values[0]) : null;
  } catch {
    // Not the key of a template.
    return null;
  }
}
