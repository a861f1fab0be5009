import type { WorkContextKind } from '../../attribution/workContext.js';
import { type BilingualText, collator, contextDisplayLabel, t } from '../../i18n/texts.js';
import { amountOf, ratio, sum, sumRecords, tallyAmounts } from '../amounts.js';
import { ANALYTICS_UNASSIGNED_KEY } from '../constants.js';
import type { Amounts, AnalyticsContext, DayAnalytics } from '../dayAnalytics.js';
import type { RangeAnalytics } from '../rangeAnalytics.js';
import { OTHER_KEY, otherLabel } from './stacks.js';
import type { Days } from './totals.js';

/** A context with less time on a day was only touched. */
const DAY_WITH_CONTEXT_MINUTES = 5;

/** Each call is a context of its own, and many of them would crowd the workspaces out of a top list. */
export const KIND_GROUP_KEYS = {
  meeting: '__gruppe:besprechung',
  mail: '__gruppe:mail',
  app: '__gruppe:anwendung',
} as const;

export const WORKSPACE_STACK_TAIL: readonly string[] = [...Object.values(KIND_GROUP_KEYS), ANALYTICS_UNASSIGNED_KEY];

const GROUP_LABELS: ReadonlyMap<string, BilingualText> = new Map([
  [KIND_GROUP_KEYS.meeting, { de: 'Calls (alle)', en: 'Calls (all)' }],
  [KIND_GROUP_KEYS.mail, { de: 'Mail (alle)', en: 'Mail (all)' }],
  [KIND_GROUP_KEYS.app, { de: 'Anwendungen ohne Arbeitsbereich', en: 'Apps without a workspace' }],
]);

const KIND_LABELS: Readonly<Record<WorkContextKind, BilingualText>> = {
  workspace: { de: 'Arbeitsbereich', en: 'Workspace' },
  meeting: { de: 'Call', en: 'Call' },
  mail: { de: 'Mail', en: 'Mail' },
  app: { de: 'Anwendung', en: 'App' },
  unklar: { de: '–', en: '–' },
};

type Contexts = readonly AnalyticsContext[];

/** One context over the days of a range. */
export interface ContextRow extends AnalyticsContext {
  readonly minutes: number;
  /** Of all present minutes. */
  readonly share: number;
  readonly days: number;
  readonly commits: number;
  readonly fileChanges: number;
  readonly agentMs: number;
}

/** Every context of the days: the most minutes first, the unassigned ones last. */
export function contextRows({ contexts }: Pick<RangeAnalytics, 'contexts'>, days: Days): ContextRow[] {
  const minutes = sumRecords(days, (day) => day.contextMinutes);
  const commits = sumRecords(days, (day) => day.commitsByContext);
  const fileChanges = sumRecords(days, (day) => day.fileChangesByContext);
  const agentMs = sumRecords(days, (day) => day.agents.byContextMs);
  const daysWith = tallyAmounts(days.flatMap(keysOfDay).map((key) => [key, 1]));
  const allMinutes = sum(Object.values(minutes));
  const labels = collator();
  const isLast = ({ key }: ContextRow) => Number(key === ANALYTICS_UNASSIGNED_KEY);
  return [...new Set([minutes, commits, fileChanges, agentMs].flatMap(Object.keys))]
    .map((key) => ({
      key,
      label: contextLabel(contexts, key),
      kind: contextKind(contexts, key),
      minutes: amountOf(minutes, key),
      share: ratio(amountOf(minutes, key), allMinutes),
      days: amountOf(daysWith, key),
      commits: amountOf(commits, key),
      fileChanges: amountOf(fileChanges, key),
      agentMs: amountOf(agentMs, key),
    }))
    .sort(
      (a, b) =>
        isLast(a) - isLast(b) || b.minutes - a.minutes || b.agentMs - a.agentMs || labels.compare(a.label, b.label),
    );
}

/** How many contexts a day switched between. */
export function contextsOfDay(day: DayAnalytics): number {
  return keysOfDay(day).filter((key) => key !== ANALYTICS_UNASSIGNED_KEY).length;
}

/** The same amounts with all calls, all mail and all applications under one key each. */
export function foldContextKinds(amounts: Amounts, contexts: Contexts): Amounts {
  return tallyAmounts(
    Object.entries(amounts).map(([key, value]) => {
      const kind = contextKind(contexts, key);
      return [kind === 'workspace' || kind === 'unklar' ? key : KIND_GROUP_KEYS[kind], value];
    }),
  );
}

export function contextKind(contexts: Contexts, key: string): WorkContextKind {
  return key === ANALYTICS_UNASSIGNED_KEY ? 'unklar' : (findContext(contexts, key)?.kind ?? 'workspace');
}

/** What the window calls a context, a group of them or the rest of a top list. */
export function contextLabel(contexts: Contexts, key: string): string {
  if (key === ANALYTICS_UNASSIGNED_KEY) return unassignedLabel();
  if (key === OTHER_KEY) return otherLabel();
  const context = findContext(contexts, key);
  return kindGroupLabel(key) ?? (context === undefined ? key : contextDisplayLabel(key, context.label));
}

export function kindGroupLabel(key: string): string | undefined {
  const label = GROUP_LABELS.get(key);
  return label && t(label);
}

export function contextKindLabel(kind: WorkContextKind): string {
  return t(KIND_LABELS[kind]);
}

export function unassignedLabel(): string {
  return t({ de: 'ohne Zuordnung', en: 'Unassigned' });
}

function keysOfDay({ contextMinutes }: DayAnalytics): string[] {
  return Object.keys(contextMinutes).filter((key) => amountOf(contextMinutes, key) >= DAY_WITH_CONTEXT_MINUTES);
}

/** Two months hold hundreds of calls, and every key of every day is looked up. */
const indexes = new WeakMap<Contexts, ReadonlyMap<string, AnalyticsContext>>();

function findContext(contexts: Contexts, key: string): AnalyticsContext | undefined {
  const index = indexes.get(contexts) ?? new Map(contexts.map((context) => [context.key, context]));
  indexes.set(contexts, index);
  return index.get(key);
}
