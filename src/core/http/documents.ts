import type { RangeContext } from '../../shared/attribution/rangeContext.js';
import { localIsoTime } from '../../shared/base/time.js';
import type { Note } from '../../shared/model/notes.js';
import {
  API_REDACTED_DATA_FIELDS,
  describeSignal,
  LOCAL_SOURCE,
  SIGNAL_KIND_BY_TYPE,
  type SignalData,
  type SignalKind,
  type SignalType,
  type StoredSignal,
  sourceIdOf,
} from '../../shared/model/signals.js';
import type { TrackerInfo } from '../../shared/model/trackerStatus.js';
import { isPlainObject } from '../../shared/model/validation.js';
import {
  TOPIC_BLOCKS_FORMAT,
  TOPIC_BLOCKS_PARAMETERS,
  TOPIC_BLOCKS_VERSION,
  type TopicBlocksResult,
} from '../../shared/topics/topicBlocks.js';

// The documents that the API serves. The order of their fields is part of the contract.

/** One signal as the API serves it. */
interface V1Signal {
  readonly id: string;
  readonly kind: SignalKind;
  readonly beginTime: string;
  readonly description: string;
  /** The same as `type`; clients of the first version read it. */
  readonly category: SignalType;
  readonly type: SignalType;
  readonly data: SignalData;
  readonly sourceId: string;
  /** Of every duration: one without an end of its own ends where it begins. */
  readonly endTime?: string;
}

export function signalsDocument(info: TrackerInfo, rows: readonly StoredSignal[]) {
  return { format: 'orvane.local-signals', version: 1, source: documentSource(info), signals: rows.map(toV1Signal) };
}

export function notesDocument(info: TrackerInfo, notes: readonly Note[], runningId: string | null) {
  return {
    format: 'orvane.notes',
    version: 1,
    source: documentSource(info),
    notes: notes.map((note) => ({
      id: note.id,
      time: toIsoString(note.time),
      end: note.endMs === null ? null : toIsoString(note.endMs),
      running: note.id === runningId,
      noEnd: note.noEnd,
      text: note.text,
      workspace: note.workspace,
      sourceId: LOCAL_SOURCE,
    })),
  };
}

export function workBlocksDocument(info: TrackerInfo, contexts: RangeContext['contexts'], included: object) {
  return {
    format: 'orvane.work-blocks',
    version: 1,
    source: documentSource(info),
    contexts: contexts.map(({ key, label, kind, aliases, roots }) => ({ key, label, kind, aliases, roots })),
    // Clients of the first version expect both lists.
    workBlocks: [],
    agentSoloBlocks: [],
    ...included,
  };
}

/** In local times, unlike the others: its blocks belong to one local day. */
export function topicBlocksDocument(
  info: TrackerInfo,
  fromMs: number,
  toMs: number,
  { topics, blocks }: TopicBlocksResult,
) {
  return {
    format: TOPIC_BLOCKS_FORMAT,
    version: TOPIC_BLOCKS_VERSION,
    source: documentSource(info),
    from: toLocalIsoString(fromMs),
    to: toLocalIsoString(toMs),
    parameters: TOPIC_BLOCKS_PARAMETERS,
    topics,
    blocks: blocks.map(({ beginMs, endMs, topic, reasons }) => ({
      begin: toLocalIsoString(beginMs),
      end: toLocalIsoString(endMs),
      topic,
      reasons: {
        ...reasons,
        commits: reasons.commits.map(({ atMs, ...commit }) => ({ ...commit, at: toLocalIsoString(atMs) })),
      },
    })),
  };
}

/** Never fails: one broken row must not cost the caller the whole answer. */
function toV1Signal(row: StoredSignal): V1Signal {
  const { id, type, beginMs, endMs } = row;
  // A newer program may have written a type that is not in the table.
  const kind = SIGNAL_KIND_BY_TYPE[type] ?? (endMs === null ? 'point' : 'duration');
  const beginTime = toIsoString(beginMs);
  return {
    id,
    kind,
    beginTime,
    description: describeSignal(row),
    category: type,
    type,
    data: servedData(row),
    sourceId: sourceIdOf(row),
    ...(kind === 'duration' && { endTime: endMs !== null && endMs > beginMs ? toIsoString(endMs) : beginTime }),
  };
}

export function toIsoString(atMs: number): string {
  return validDate(atMs).toISOString();
}

/** This machine's wall time at an instant, with its offset from UTC at that instant. */
function toLocalIsoString(atMs: number): string {
  return localIsoTime(validDate(atMs).getTime()).replace(/\.000(?=[+-])/, '');
}

/** The epoch for an instant that no date can hold. */
function validDate(atMs: number): Date {
  const date = new Date(atMs);
  return Number.isNaN(date.getTime()) ? new Date(0) : date;
}

function documentSource({ name, version, deviceName }: TrackerInfo) {
  return { name, version, deviceName };
}

function servedData({ type, data }: StoredSignal): SignalData {
  if (!isPlainObject(data)) return {};
  const redacted = API_REDACTED_DATA_FIELDS.get(type);
  if (redacted === undefined) return data;
  return Object.fromEntries(Object.entries(data).filter(([field]) => !redacted.includes(field)));
}
