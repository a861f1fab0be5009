import type { Language } from '../../../shared/i18n/texts.js';
import type { Note } from '../../../shared/model/notes.js';
import type { StoredSignal } from '../../../shared/model/signals.js';
import type { DemoScenario, DemoWorld } from '../data/format.js';
import type { DemoSession } from './agentSessions.js';
import { addBlock } from './blocks.js';
import { type DayDraft, intervalRow } from './dayDraft.js';
import { fileRows } from './fileSaves.js';
import { machineSpans, presenceRows } from './presence.js';
import { wifiSignals } from './wifi.js';

export interface ExpandOptions {
  readonly date: string;
  readonly nowMs: number;
  readonly language?: Language;
}

export interface ExpandedDay {
  readonly date: string;
  readonly signals: readonly StoredSignal[];
  readonly sessions: readonly DemoSession[];
  readonly notes: readonly Note[];
}

/** What the collectors would have stored of that day up to now. Nothing marks a row as invented. */
export function expandScenario(
  world: DemoWorld,
  scenario: DemoScenario,
  { date, nowMs, language = 'de' }: ExpandOptions,
): ExpandedDay {
  const day: DayDraft = {
    world,
    scenario,
    date,
    nowMs,
    language,
    rows: [],
    windows: [],
    saves: [],
    sessions: [],
    notes: [],
    branches: new Map(),
    blockSpans: [],
    foregroundSpans: [],
    breaks: [],
  };
  for (const [index, block] of scenario.blocks.entries()) addBlock(day, block, index);

  const onSpans = machineSpans(day);
  const rows = [
    ...day.rows,
    ...day.windows.map((segment) => intervalRow('window.active', segment, segment.data)),
    ...fileRows(day.saves),
    ...presenceRows(day, onSpans),
    ...wifiSignals(day, onSpans),
    ...day.sessions.flatMap(({ signals }) => signals),
  ];
  const notes = day.notes.filter(({ time, endMs }) => (endMs ?? time) <= nowMs);
  return { date, signals: cutAtNow(rows, nowMs), sessions: day.sessions, notes };
}

/** What runs at now looks like a row that its collector is still extending. */
function cutAtNow(rows: readonly StoredSignal[], nowMs: number): StoredSignal[] {
  return rows
    .filter(({ beginMs }) => beginMs <= nowMs)
    .map((row) => {
      if (row.endMs === null || row.endMs <= nowMs) return row;
      return { ...row, endMs: nowMs, data: 'endReason' in row.data ? { ...row.data, endReason: null } : row.data };
    });
}
