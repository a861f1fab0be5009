import type { Span } from '../../../shared/attribution/spans.js';
import type { WindowActiveData } from '../../../shared/model/signals.js';
import { sha1Hex } from '../../model/signalIds.js';
import { drawBelow, type Random } from '../random.js';
import type { DayDraft } from './dayDraft.js';

/** Says which window is in front during a segment. It may draw, and save files. */
export type Chooser = (segment: Span) => WindowActiveData;

const GLANCE_SHARE = 0.12;
const SHORTEST_SEGMENT_MS = 1000;
/** Less than this at the end of a span goes to the window before it. */
const SHORTEST_REST_MS = 5000;

/** Fills a span with windows that stay in front for about `averageMs` each. */
export function fill(day: DayDraft, span: Span, averageMs: number, random: Random, choose: Chooser): void {
  for (let beginMs = span.beginMs; beginMs < span.endMs; ) {
    const drawnEndMs = beginMs + Math.max(segmentLength(random, averageMs), SHORTEST_SEGMENT_MS);
    const segment = { beginMs, endMs: span.endMs - drawnEndMs < SHORTEST_REST_MS ? span.endMs : drawnEndMs };
    pushSegment(day, segment, choose(segment));
    beginMs = segment.endMs;
  }
}

function segmentLength(random: Random, averageMs: number): number {
  if (random() < GLANCE_SHARE) return (5 + drawBelow(random, 35)) * 1000;
  return Math.round(averageMs * (0.4 + random() * 1.2));
}

/** A window that stays in front is one row, as its collector writes it. */
export function pushSegment({ windows }: DayDraft, { beginMs, endMs }: Span, data: WindowActiveData): void {
  const last = windows.at(-1);
  const isSame = last?.data.WindowTitle === data.WindowTitle && last.data.ProcessName === data.ProcessName;
  if (isSame && last.endMs === beginMs) last.endMs = endMs;
  else windows.push({ beginMs, endMs, data });
}

export function windowData({ world, date }: DayDraft, appId: string, text: string, workspace = ''): WindowActiveData {
  const application = world.applications.get(appId);
  if (application === undefined) throw new Error(`demo: unknown application ${appId}`);
  return {
    ProcessId: 1000 + (Number.parseInt(sha1Hex(`${date}/${appId}`).slice(0, 6), 16) % 30_000),
    ProcessName: application.process,
    // Through functions, since a `$&` in a replacing text would be read as a pattern.
    WindowTitle: application.title.replace('{text}', () => text).replace('{workspace}', () => workspace),
    FileName: application.fileName,
    redacted: false,
  };
}
