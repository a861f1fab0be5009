import { type AnchorIndex, type BookingAnchor, combineAnchors } from './anchors.js';
import { attributeMinutes } from './attributeMinutes.js';
import type { BookingModel } from './bookingTemplates.js';
import { type DayScore, evaluateDay } from './dayScore.js';
import type { AttributionOptions } from './emissions.js';
import { type LearnOptions, learnAnchors } from './learnAnchors.js';
import { minuteDistributions } from './minuteDistributions.js';
import type { MinuteEvidence } from './minuteEvidence.js';
import type { MinuteLabel } from './minuteLabels.js';
import { evaluatePeriods, type PeriodScore } from './periodScore.js';
import { blocksToLabels, type ProposedBlock, proposeBlocks } from './proposedBlocks.js';
import type { PeriodOptions, WorkPeriod } from './workPeriods.js';

export interface ReplayDay {
  readonly evidence: readonly MinuteEvidence[];
  /** The template on which each minute was booked, by its begin. */
  readonly truth: ReadonlyMap<number, string>;
  /** The local midnight that begins the day. */
  readonly dayStartMs: number;
}

export interface ReplayInput {
  readonly days: readonly ReplayDay[];
  /** Of all the user's bookings. */
  readonly model: BookingModel;
  readonly declared?: readonly BookingAnchor[];
  readonly learnOptions?: LearnOptions;
  readonly attributionOptions?: AttributionOptions;
  readonly periodOptions?: PeriodOptions;
}

/** Lists with one entry per day. */
export interface ReplayResult {
  /** Of the labels made from the blocks. */
  readonly scores: readonly DayScore[];
  /** Of the labels decided minute by minute. */
  readonly viterbiScores: readonly DayScore[];
  readonly labelsByDay: readonly (readonly MinuteLabel[])[];
  readonly blockLabelsByDay: readonly (readonly MinuteLabel[])[];
  readonly periodsByDay: readonly (readonly WorkPeriod[])[];
  readonly blocksByDay: readonly (readonly ProposedBlock[])[];
  readonly periodScoresByDay: readonly (readonly PeriodScore[])[];
  /** What each day was attributed with. */
  readonly anchorsByDay: readonly AnchorIndex[];
}

/** Proposes bookings for every day as if it had not been booked yet: what was learned comes from the other days only. */
export function replayLeaveOneDayOut(input: ReplayInput): ReplayResult {
  const days = input.days.map((day) => replayDay(day, input));
  return {
    scores: days.map(({ score }) => score),
    viterbiScores: days.map(({ viterbiScore }) => viterbiScore),
    labelsByDay: days.map(({ labels }) => labels),
    blockLabelsByDay: days.map(({ blockLabels }) => blockLabels),
    periodsByDay: days.map(({ periods }) => periods),
    blocksByDay: days.map(({ blocks }) => blocks),
    periodScoresByDay: days.map(({ periodScores }) => periodScores),
    anchorsByDay: days.map(({ anchors }) => anchors),
  };
}

function replayDay(day: ReplayDay, input: ReplayInput) {
  const { model, declared = [], learnOptions, attributionOptions, periodOptions } = input;
  const { evidence, truth, dayStartMs } = day;
  const others = input.days.filter((other) => other !== day);
  const learned = learnAnchors(
    others.map((other) => other.evidence),
    new Map(others.flatMap((other) => [...other.truth])),
    model.templates.map(({ key }) => key),
    learnOptions,
  );
  const anchors = combineAnchors(declared, learned);
  const labels = attributeMinutes(evidence, anchors, model, attributionOptions);
  const distributions = minuteDistributions(evidence, anchors, model, attributionOptions);
  const { periods, blocks } = proposeBlocks(evidence, distributions, { ...periodOptions, gridOriginMs: dayStartMs });
  const blockLabels = blocksToLabels(blocks, evidence);
  return {
    anchors,
    labels,
    periods,
    blocks,
    blockLabels,
    score: evaluateDay(blockLabels, truth, model),
    viterbiScore: evaluateDay(labels, truth, model),
    periodScores: evaluatePeriods(periods, blocks, truth),
  };
}
