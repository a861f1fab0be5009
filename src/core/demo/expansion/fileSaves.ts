import type { Span } from '../../../shared/attribution/spans.js';
import { MINUTE_MS } from '../../../shared/base/time.js';
import type { FileChangedData, StoredSignal } from '../../../shared/model/signals.js';
import { normalizeSignalPath } from '../../files/signalPath.js';
import { fileChangeId } from '../../model/signalIds.js';
import { drawBelow, type Random } from '../random.js';
import { type DayDraft, type FileSave, onHost } from './dayDraft.js';
import { type DemoWorkTree, pathOn } from './workTrees.js';

export const FILE_BUCKET_MS = 5 * MINUTE_MS;
const MEAN_SAVE_DISTANCE_MS = 2 * MINUTE_MS;

export function saveFile(day: DayDraft, tree: DemoWorkTree, file: string, atMs: number): void {
  day.saves.push({ path: pathOn(tree, tree.path, file), atMs, host: tree.host });
}

/** Saves the file now and then while its window is in front. */
export function saveWhile(day: DayDraft, tree: DemoWorkTree, file: string, segment: Span, random: Random): void {
  const lengthMs = segment.endMs - segment.beginMs;
  const saves = Math.floor((lengthMs / MEAN_SAVE_DISTANCE_MS) * random() * 2);
  for (let i = 0; i < saves; i++) saveFile(day, tree, file, segment.beginMs + drawBelow(random, lengthMs));
}

/** One row for each machine, file and bucket. */
export function fileRows(saves: readonly FileSave[]): StoredSignal[] {
  const rows = new Map<string, StoredSignal & { readonly endMs: number; readonly data: FileChangedData }>();
  for (const { path, atMs, host } of saves) {
    const id = fileChangeId(normalizeSignalPath(path), Math.floor(atMs / FILE_BUCKET_MS) * FILE_BUCKET_MS);
    const first = onHost(host, { id, type: 'file.changed', beginMs: atMs, endMs: atMs, data: {} });
    const before = rows.get(first.id);
    const count = (before?.data.count ?? 0) + 1;
    const kinds = { create: 0, update: count, delete: 0 };
    rows.set(first.id, {
      ...first,
      beginMs: Math.min(atMs, before?.beginMs ?? atMs),
      endMs: Math.max(atMs, before?.endMs ?? atMs),
      data: { FilePath: before?.data.FilePath ?? path, count, burst: false, kinds },
    });
  }
  return [...rows.values()];
}
