import type { AttrSession, AttrSignal } from '../attribution/attrSignal.js';
import type { Span } from '../attribution/spans.js';
import type { WorkContextKind } from '../attribution/workContext.js';
import type { RepoInfo } from '../model/repo.js';

/**
 * Numbers under names that come from outside, none of them 0. Read one with `amountOf`: a name such as "constructor"
 * would find something in every plain object.
 */
export type Amounts = Readonly<Record<string, number>>;

/** 24 numbers, one per local clock hour. An hour that repeats holds both of its passes. */
export type ByHour = readonly number[];

export type AppCategory = 'browser' | 'ide' | 'communication' | 'agent' | 'office' | 'other';

/** One local day in numbers. Plain data: it crosses to the worker thread and to the window as a copy. */
export interface DayAnalytics {
  readonly dayKey: string;
  readonly fromMs: number;
  readonly toMs: number;
  /** 0 for Sunday to 6 for Saturday. */
  readonly weekday: number;

  readonly computerOnMs: number;
  readonly userActiveMs: number;
  readonly lockedMs: number;
  readonly pausedMs: number;
  readonly firstActiveMs: number | null;
  readonly lastActiveMs: number | null;
  readonly activeByHour: ByHour;
  /** The long gaps between the stretches in which the user was active or in a call. */
  readonly breaks: readonly Span[];

  /** Every use of the microphone, also one that is no call. */
  readonly meetingMs: number;
  readonly meetings: readonly DayCall[];
  readonly meetingByAppMs: Amounts;
  readonly meetingByHour: ByHour;

  readonly appMs: Amounts;
  readonly appCategoryMs: Readonly<Record<AppCategory, number>>;
  readonly appSwitches: number;
  readonly appSwitchesByHour: ByHour;
  readonly foregroundByHour: ByHour;
  readonly longestAppRunMs: number;

  /** Minutes in which the user was active or in a call at any moment. */
  readonly presentMinutes: number;
  /** The present minutes by context key, with fractions. */
  readonly contextMinutes: Amounts;
  readonly contextSwitches: number;
  readonly focusBlocks: readonly FocusBlock[];
  /** Together they cover exactly the present minutes. */
  readonly contextRuns: readonly ContextRun[];

  readonly agents: DayAgentAnalytics;

  readonly commits: number;
  readonly commitsByContext: Amounts;
  readonly commitsByHour: ByHour;
  readonly checkouts: number;
  /** Without the changes of bursts. */
  readonly fileChanges: number;
  readonly fileChangesByContext: Amounts;
  /** By ending in lower case, without the dot; empty for none. */
  readonly fileChangesByExt: Amounts;
  readonly burstChanges: number;

  /** Active time by network; the empty name is a hidden network. */
  readonly wifiActiveMs: Amounts;

  /** The rows that touch the day, by type. */
  readonly signalCounts: Amounts;
  readonly trackerErrors: number;
  readonly trackerBriefErrors: number;
  /** The day had more rows than are read: its evening is missing. */
  readonly truncated: boolean;
}

export interface DayCall extends Span {
  readonly app: string;
}

/** Present minutes in a row with one leading context. */
export interface ContextRun extends Span {
  readonly contextKey: string;
}

/** A long stretch that one context led, short excursions included. */
export type FocusBlock = ContextRun;

export interface DayAgentAnalytics {
  /** Sessions with a block on the day. */
  readonly sessions: number;
  readonly prompts: number;
  /** Time in which at least one session was at work. */
  readonly wallMs: number;
  /** Sessions in parallel add up. */
  readonly agentHoursMs: number;
  /** Wall time by the number of sessions at once: index 0 is always 0, index 4 is four or more. */
  readonly concurrencyMs: readonly number[];
  readonly whileUserAwayMs: number;
  readonly byAgentMs: Amounts;
  readonly bySourceMs: Amounts;
  readonly byContextMs: Amounts;
  readonly promptsByHour: ByHour;
}

export interface AnalyticsContext {
  readonly key: string;
  readonly label: string;
  readonly kind: WorkContextKind;
}

/** One agent session's part of a day. */
export interface SessionShare extends Span {
  readonly id: string;
  readonly agent: string;
  readonly title: string;
  readonly contextKey: string;
  readonly agentMs: number;
  readonly prompts: number;
  /** Id of a remote host; absent for this machine. */
  readonly source?: string;
}

/** An agent session without its tokens, which would only make every message to the worker larger. */
export interface AnalyticsSession extends AttrSession {
  readonly source?: string;
}

/** A local day from its midnight to the next. */
export interface DayWindow {
  readonly dayKey: string;
  readonly fromMs: number;
  readonly toMs: number;
}

export interface DayAnalyticsInput extends DayWindow {
  /** The rows of the day and of an hour on each side, by begin and id. */
  readonly signals: readonly AttrSignal[];
  readonly sessions: readonly AnalyticsSession[];
  readonly repos?: readonly RepoInfo[];
  /** Open rows end here. */
  readonly nowMs: number;
  readonly truncated: boolean;
}

export interface DayAnalyticsResult {
  readonly analytics: DayAnalytics;
  /** Every context that the day refers to, by key. */
  readonly contexts: readonly AnalyticsContext[];
  readonly sessions: readonly SessionShare[];
}
