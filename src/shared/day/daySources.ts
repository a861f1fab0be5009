import type { Absent } from '../attribution/attrSignal.js';
import { formatCount } from '../i18n/formatters.js';
import { t, tf } from '../i18n/texts.js';
import { LOCAL_SOURCE } from '../model/signals.js';
import { compareUnits } from './compareText.js';

/** The source id of this machine. Every other id is a remote host's. */
export const LOCAL_SOURCE_ID = LOCAL_SOURCE;
/** Class of a bar, mark or swatch of a remote host. */
export const REMOTE_CLASS = 'is-remote';

/** A signal, session or file row; one of this machine carries no source. */
export interface Sourced {
  readonly source?: string | undefined;
}

/** One machine of a day with its name as the window shows it. */
export interface DaySource {
  readonly id: string;
  readonly label: string;
}

export interface SourceLegendRow {
  readonly key: string;
  readonly label: string;
  /** The machine's signals and agent sessions of the day. */
  readonly count: number;
  readonly remote: boolean;
}

export interface SourcedDay {
  readonly signals: readonly Sourced[];
  readonly sessions?: readonly Sourced[] | undefined;
  /** The machines as the day names them; absent in the answer of an older main process. */
  readonly sources?: readonly { readonly id: unknown; readonly label?: unknown }[] | undefined;
}

/** A label and its value in a tooltip. */
export type SourceField = readonly [label: string, value: string];

export function localSourceLabel(): string {
  return t({ de: 'Dieser Rechner', en: 'This computer' });
}

export function sourceFieldLabel(): string {
  return t({ de: 'Rechner', en: 'Computer' });
}

export function sourceIdOf(item: Sourced | Absent): string {
  return item?.source || LOCAL_SOURCE_ID;
}

export function isRemoteSource(id: string): boolean {
  return id !== LOCAL_SOURCE_ID && id !== '';
}

/** The machines of a day: this one first, then the hosts as the day names them, then those that only a row carries. */
export function daySources(day: SourcedDay): DaySource[] {
  const labelById = new Map<string, string>();
  for (const { id, label } of day.sources ?? []) {
    if (typeof id !== 'string' || id === '' || labelById.has(id)) continue;
    // The day names this machine in German whatever the window's language, so that label is never shown.
    const named = id !== LOCAL_SOURCE_ID && typeof label === 'string' ? label.trim() : '';
    labelById.set(id, named || defaultLabel(id));
  }
  for (const id of sourceIdsOf([...day.signals, ...(day.sessions ?? [])])) {
    if (!labelById.has(id)) labelById.set(id, defaultLabel(id));
  }
  const sources = [...labelById].map(([id, label]) => ({ id, label }));
  return [...sources.filter(({ id }) => id === LOCAL_SOURCE_ID), ...sources.filter(({ id }) => id !== LOCAL_SOURCE_ID)];
}

export function sourceLabel(sources: readonly DaySource[], id: string): string {
  return sources.find((source) => source.id === id)?.label ?? defaultLabel(id);
}

/** The tooltip field that names the machine; null where the whole day is of this machine and it would say nothing. */
export function sourceField(sources: readonly DaySource[], id: string): SourceField | null {
  if (!isRemoteSource(id) && sources.length <= 1) return null;
  return [sourceFieldLabel(), sourceLabel(sources, id || LOCAL_SOURCE_ID)];
}

/** The tooltip content with the machine in front of its own fields. */
export function withSourceField<Content extends { readonly fields?: readonly SourceField[] }>(
  content: Content,
  field: SourceField | null,
): Content {
  return field === null ? content : { ...content, fields: [field, ...(content.fields ?? [])] };
}

/** The machines of the items, each once: this one first, the hosts by id. */
export function sourceIdsOf(items: readonly Sourced[]): string[] {
  const ids = new Set(items.map(sourceIdOf));
  const hosts = [...ids].filter(isRemoteSource).sort(compareUnits);
  return ids.has(LOCAL_SOURCE_ID) ? [LOCAL_SOURCE_ID, ...hosts] : hosts;
}

export function hasRemoteSource(ids: readonly string[]): boolean {
  return ids.some(isRemoteSource);
}

/** The value by which a drawn element names its machines; `matchesSource` reads it. */
export function sourcesDataset(ids: readonly string[]): string {
  return ids.join(' ');
}

/** Tells whether a drawn element belongs to a machine. An element without a value belongs to this one. */
export function matchesSource(dataset: string | Absent, id: string): boolean {
  const ids = (dataset ?? '').trim() || LOCAL_SOURCE_ID;
  return ids.split(/\s+/).includes(id);
}

/** One row per machine; none for a day of one machine, where the group would filter nothing. */
export function buildSourceLegend(day: SourcedDay): SourceLegendRow[] {
  const sources = daySources(day);
  if (sources.length < 2) return [];
  const countById = new Map<string, number>();
  for (const item of [...day.signals, ...(day.sessions ?? [])]) {
    const id = sourceIdOf(item);
    countById.set(id, (countById.get(id) ?? 0) + 1);
  }
  return sources.map(({ id, label }) => ({
    key: id,
    label,
    count: countById.get(id) ?? 0,
    remote: isRemoteSource(id),
  }));
}

export function sourceCountText(count: number): string {
  return tf(
    {
      de: (text: string) => `${text} ${count === 1 ? 'Signal' : 'Signale'}`,
      en: (text: string) => `${text} ${count === 1 ? 'signal' : 'signals'}`,
    },
    formatCount(count),
  );
}

function defaultLabel(id: string): string {
  return id === LOCAL_SOURCE_ID ? localSourceLabel() : id;
}
