import { MINUTE_MS } from '../base/time.js';
import { addTo, type Tally } from './tally.js';

/**
 * Rounds the minute-exact topic blocks of a day onto cells of the clock. The calendar rounds its proposals by the same
 * procedure, and both have to give the same cells: every order and tie below counts.
 */

export interface ProposalBlock {
  readonly begin: number;
  readonly end: number;
  readonly topic: string;
}

export interface RasterCell {
  readonly begin: number;
  readonly end: number;
  /** Minutes per topic, in the order in which the topics entered the cell. */
  readonly counts: ReadonlyMap<string, number>;
  readonly present: number;
}

export interface RasterBlock extends ProposalBlock {
  readonly cells: readonly RasterCell[];
}

export interface TopicRaster {
  readonly blocks: readonly RasterBlock[];
  /** The distinct minutes that the exact blocks cover. */
  readonly exactMinutes: number;
  readonly rasterMinutes: number;
}

/** @param dayBegin the local midnight from which the cells count */
export function rasteriseTopicBlocks(blocks: readonly ProposalBlock[], dayBegin: number, raster: number): TopicRaster {
  const topicByMinute = minutesOf(blocks, dayBegin);
  const exactMinutes = topicByMinute.size;
  if (!(raster > 0) || exactMinutes === 0) return { blocks: [], exactMinutes, rasterMinutes: 0 };

  const size = Math.max(1, Math.round(raster));
  const unitsByTopic = largestRemainder(countTopics(topicByMinute.values()), Math.round(exactMinutes / size), size);
  const cells = fillCells(topicByMinute, dayBegin, size);
  const owners = placeByMinutes(cells, unitsByTopic);
  for (const [topic, units] of unitsByTopic) {
    const own = blocks.filter((block) => block.topic === topic);
    for (let left = units; left > 0; left -= 1) {
      const cell = nearestFreeCell(cells, owners, own, dayBegin);
      if (cell) owners.set(cell, topic);
    }
  }
  return { blocks: joinCells(cells, owners), exactMinutes, rasterMinutes: owners.size * size };
}

/**
 * Shares out units among the topics in proportion to their minutes. What rounding down leaves goes to the largest
 * remainders, then to the most minutes, then to the topic that comes first in the map.
 */
function largestRemainder(
  minutesByTopic: ReadonlyMap<string, number>,
  total: number,
  raster: number,
): Map<string, number> {
  const shares = [...minutesByTopic].map(([topic, minutes]) => {
    const quota = minutes / raster;
    const units = Math.floor(quota);
    return { topic, minutes, units, remainder: quota - units };
  });
  const left = total - shares.reduce((sum, { units }) => sum + units, 0);
  const luckyTopics = new Set(
    shares
      .toSorted((a, b) => b.remainder - a.remainder || b.minutes - a.minutes)
      .slice(0, Math.max(0, left))
      .map(({ topic }) => topic),
  );
  return new Map(shares.map(({ topic, units }) => [topic, units + (luckyTopics.has(topic) ? 1 : 0)]));
}

/** The topic of every covered minute of the day. A minute covered twice keeps the first block's. */
function minutesOf(blocks: readonly ProposalBlock[], dayBegin: number): Map<number, string> {
  const topicByMinute = new Map<number, string>();
  for (const { begin, end, topic } of blocks.toSorted((a, b) => a.begin - b.begin || a.end - b.end)) {
    const after = minuteAt(end, dayBegin);
    for (let minute = minuteAt(begin, dayBegin); minute < after; minute += 1) {
      if (!topicByMinute.has(minute)) topicByMinute.set(minute, topic);
    }
  }
  return topicByMinute;
}

function minuteAt(atMs: number, dayBegin: number): number {
  return Math.round((atMs - dayBegin) / MINUTE_MS);
}

function countTopics(topics: Iterable<string>): Map<string, number> {
  const counts: Tally = new Map();
  for (const topic of topics) addTo(counts, topic);
  return counts;
}

/** The cells that hold a minute, in time order. */
function fillCells(topicByMinute: ReadonlyMap<number, string>, dayBegin: number, size: number): RasterCell[] {
  const topicsByCell = new Map<number, string[]>();
  for (const [minute, topic] of topicByMinute) {
    const index = Math.floor(minute / size);
    const topics = topicsByCell.get(index);
    if (topics) topics.push(topic);
    else topicsByCell.set(index, [topic]);
  }
  return [...topicsByCell]
    .sort((a, b) => a[0] - b[0])
    .map(([index, topics]) => ({
      begin: dayBegin + index * size * MINUTE_MS,
      end: dayBegin + (index + 1) * size * MINUTE_MS,
      counts: countTopics(topics),
      present: topics.length,
    }));
}

/** Gives cells to the topics with the most minutes in them, as far as their units go, and takes those units away. */
function placeByMinutes(cells: readonly RasterCell[], unitsByTopic: Map<string, number>): Map<RasterCell, string> {
  const owners = new Map<RasterCell, string>();
  const claims = cells.flatMap((cell) => [...cell.counts].map(([topic, minutes]) => ({ cell, topic, minutes })));
  for (const { cell, topic } of claims.sort((a, b) => b.minutes - a.minutes)) {
    const units = unitsByTopic.get(topic) ?? 0;
    if (units === 0 || owners.has(cell)) continue;
    owners.set(cell, topic);
    unitsByTopic.set(topic, units - 1);
  }
  return owners;
}

/** The free cell closest to any of the blocks, the earliest of equally close ones. */
function nearestFreeCell(
  cells: readonly RasterCell[],
  owners: ReadonlyMap<RasterCell, string>,
  blocks: readonly ProposalBlock[],
  dayBegin: number,
): RasterCell | undefined {
  let nearest: RasterCell | undefined;
  let shortest = Number.POSITIVE_INFINITY;
  for (const cell of cells) {
    if (owners.has(cell)) continue;
    const begin = minuteAt(cell.begin, dayBegin);
    const end = minuteAt(cell.end, dayBegin);
    const distance = Math.min(
      ...blocks.map((block) =>
        Math.max(0, minuteAt(block.begin, dayBegin) - end, begin - minuteAt(block.end, dayBegin)),
      ),
    );
    if (distance >= shortest) continue;
    nearest = cell;
    shortest = distance;
  }
  return nearest;
}

function joinCells(cells: readonly RasterCell[], owners: ReadonlyMap<RasterCell, string>): RasterBlock[] {
  const blocks: { begin: number; end: number; topic: string; cells: RasterCell[] }[] = [];
  for (const cell of cells) {
    const topic = owners.get(cell);
    if (topic === undefined) continue;
    const last = blocks.at(-1);
    if (last && last.topic === topic && last.end === cell.begin) {
      last.end = cell.end;
      last.cells.push(cell);
    } else blocks.push({ begin: cell.begin, end: cell.end, topic, cells: [cell] });
  }
  return blocks;
}
