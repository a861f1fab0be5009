import { setImmediate as nextTurn } from 'node:timers/promises';
import { type AttrSignal, isRedacted, textField } from '../../shared/attribution/attrSignal.js';
import { clipSpan } from '../../shared/attribution/foreground.js';
import { isInsidePath, lastPathSegment, normalizePath, unifySeparators } from '../../shared/attribution/paths.js';
import type { Span } from '../../shared/attribution/spans.js';
import { MINUTE_MS } from '../../shared/base/time.js';
import { changeCount } from '../../shared/day/filePlacement.js';
import type { SignalType } from '../../shared/model/signals.js';
import { toTimeInputValue as clock } from '../../shared/notes/noteTimes.js';
import { addTo, ranked, type Tally } from '../../shared/topics/tally.js';
import { type AttributedDay, attributeDay, dayLabel, evidenceOf, type RecordedDay } from './recordedDay.js';

const IN_FULL = { windows: 30, linesPerKind: 60 };
const IN_BRIEF = { windows: 10, linesPerKind: 15 };

/** A day as a person would read it in the day view, in English lines for a model. Where they are cut, they say so. */
export async function dayFacts(recorded: RecordedDay, isBrief = false): Promise<string[]> {
  const day = attributeDay(recorded);
  // The contexts, the timeline and the sections each go through all rows: the recording gets its turn between them.
  await nextTurn();
  const timeline = isBrief ? [] : evidenceOf(day).digest;
  await nextTurn();
  const bounds = isBrief ? IN_BRIEF : IN_FULL;
  const capped = (heading: string, what: string, lines: readonly string[]) => {
    const dropped = lines.length - bounds.linesPerKind;
    const kept = lines.slice(0, bounds.linesPerKind);
    return section(heading, dropped > 0 ? [...kept, `(${dropped} more ${what} left out)`] : kept);
  };
  const windows = windowLines(day);
  const shownWindows = windows.slice(0, bounds.windows);
  const changes = rowsOf(day, 'file.changed').filter((row) => !isRedacted(row));
  const { cutAtMs = day.dayEndMs } = day;
  return [
    `## ${dayLabel(day.dayStartMs)}`,
    ...(cutAtMs < day.dayEndMs ? [`(What was recorded from ${clock(cutAtMs)} on was left out: too many rows.)`] : []),
    `Active at the computer: ${activeTime(day)}.`,
    ...section(`Windows in focus (longest first, top ${shownWindows.length} of ${windows.length}):`, shownWindows),
    ...capped('Commits:', 'commits', rowsOf(day, 'git.commit').map(commitLine)),
    ...capped('Changed files (most changes first):', 'files', fileLines(day, changes)),
    ...capped('Collective changes without file names (a build, an install):', 'folders', burstLines(day, changes)),
    ...capped('Agent sessions:', 'sessions', sessionLines(day)),
    ...capped(
      'Microphone use (calls, but also dictation, recordings and noise filters):',
      'uses',
      microphoneLines(day),
    ),
    ...section('Timeline of what spoke for which context (15-minute stretches):', timeline),
  ];
}

/** The workspace is named beside the path, so the user's home folder need not go out. */
export function pathBelowRoot(path: string, roots: readonly string[]): string {
  const unified = path.replace(/[\\/]+/g, '/');
  const lengths = roots.filter((root) => isInsidePath(path, root)).map((root) => unifySeparators(root).length);
  return lengths.length === 0 ? unified : unified.slice(Math.max(...lengths) + 1);
}

function section(heading: string, lines: readonly string[]): string[] {
  return lines.length === 0 ? [] : [heading, ...lines];
}

function activeTime(day: AttributedDay): string {
  const parts = rowsOf(day, 'user.active').flatMap((row) => partInDay(day, row) ?? []);
  if (parts.length === 0) return 'no activity recorded';
  const totalMs = parts.reduce((sum, part) => sum + lengthOf(part), 0);
  const firstMs = Math.min(...parts.map(({ beginMs }) => beginMs));
  const lastMs = Math.max(...parts.map(({ endMs }) => endMs));
  return `${duration(totalMs)}, from ${clock(firstMs)} to ${clock(lastMs)}`;
}

function windowLines(day: AttributedDay): string[] {
  const windows = new Map<string, { readonly name: string; readonly firstMs: number; ms: number }>();
  for (const row of rowsOf(day, 'window.active')) {
    const [application, title] = [textField(row, 'ProcessName'), textField(row, 'WindowTitle')];
    const ms = lengthOf(partInDay(day, row));
    if (isRedacted(row) || ms === 0 || application + title === '') continue;
    const key = `${application}\0${title}`;
    const window = windows.get(key) ?? { name: `${application}: ${title}`, firstMs: row.beginMs, ms: 0 };
    windows.set(key, window);
    window.ms += ms;
  }
  return [...windows.values()]
    .sort((a, b) => b.ms - a.ms)
    .map(({ name, firstMs, ms }) => `- ${duration(ms)} ${name} (first at ${clock(firstMs)})`);
}

function commitLine(row: AttrSignal): string {
  const branch = textField(row, 'branch');
  const repository = lastPathSegment(textField(row, 'ArtifactUri')) + (branch && ` (${branch})`);
  return `- ${clock(row.beginMs)} ${repository}: ${textField(row, 'ChangeSetComment').split(/\r?\n/, 1)[0]}`;
}

function fileLines(day: AttributedDay, changes: readonly AttrSignal[]): string[] {
  const files = new Map<string, { readonly name: string; readonly firstMs: number; lastMs: number; count: number }>();
  for (const row of changes.filter((change) => !isCollective(change))) {
    const path = textField(row, 'FilePath');
    const file = files.get(normalizePath(path)) ?? {
      name: fileName(day, path),
      firstMs: row.beginMs,
      lastMs: row.beginMs,
      count: 0,
    };
    files.set(normalizePath(path), file);
    file.count += changeCount(row.data);
    file.lastMs = Math.max(file.lastMs, row.endMs ?? row.beginMs);
  }
  return [...files.values()]
    .sort((a, b) => b.count - a.count)
    .map(({ name, firstMs, lastMs, count }) => {
      const times = `${clock(firstMs)}-${clock(Math.min(lastMs, day.nowMs, day.dayEndMs))}`;
      return `- ${count} ${count === 1 ? 'change' : 'changes'} ${name} (${times})`;
    });
}

function fileName(day: AttributedDay, path: string): string {
  const { label = '', roots = [] } = contextOf(day, path) ?? {};
  return (label && `${label}: `) + pathBelowRoot(path, roots);
}

function burstLines(day: AttributedDay, changes: readonly AttrSignal[]): string[] {
  const counts: Tally = new Map();
  for (const row of changes.filter(isCollective)) {
    const path = textField(row, 'FilePath');
    const place = contextOf(day, path)?.label ?? (path === '' ? 'an unknown folder' : lastPathSegment(path));
    addTo(counts, place, changeCount(row.data));
  }
  return ranked(counts).map(([place, count]) => `- ${count} changes in ${place}`);
}

function sessionLines({ sessions, dayStartMs, dayEndMs }: AttributedDay): string[] {
  return sessions
    .flatMap(({ agent, project, title, blocks }) => {
      const own = blocks.filter(({ beginMs, endMs }) => beginMs < dayEndMs && endMs > dayStartMs);
      if (own[0] === undefined) return [];
      const times = own.map(({ beginMs, endMs }) => `${clock(beginMs)}-${clock(endMs)}`).join(', ');
      const prompts = own.reduce((sum, { promptCount }) => sum + promptCount, 0);
      const line = `- ${times} ${agent || 'claude-code'} in ${lastPathSegment(project)}: "${title}" (${prompts} prompts)`;
      return { beginMs: own[0].beginMs, line };
    })
    .sort((a, b) => a.beginMs - b.beginMs)
    .map(({ line }) => line);
}

function microphoneLines(day: AttributedDay): string[] {
  return rowsOf(day, 'audio.capture').flatMap((row) => {
    const ms = lengthOf(partInDay(day, row));
    const application = textField(row, 'ProcessName') || 'an application';
    return ms < MINUTE_MS ? [] : `- ${clock(row.beginMs)} ${duration(ms)} microphone in use by ${application}`;
  });
}

/** The rows of the day itself, by begin. */
function rowsOf({ signals, dayStartMs, dayEndMs }: AttributedDay, wanted: SignalType): AttrSignal[] {
  return signals.filter(
    ({ type, beginMs, endMs }) =>
      type === wanted && beginMs < dayEndMs && (endMs === null ? beginMs >= dayStartMs : endMs > dayStartMs),
  );
}

function partInDay({ dayStartMs, dayEndMs, nowMs }: AttributedDay, row: AttrSignal): Span | null {
  return clipSpan(row.beginMs, row.endMs ?? nowMs, dayStartMs, dayEndMs);
}

function contextOf({ catalog }: AttributedDay, path: string) {
  return catalog.byKey.get(catalog.keyForPath(path));
}

function isCollective(row: AttrSignal): boolean {
  return row.data['burst'] === true || textField(row, 'FilePath') === '';
}

function lengthOf(span: Span | null): number {
  return span === null ? 0 : span.endMs - span.beginMs;
}

function duration(ms: number): string {
  const minutes = Math.round(ms / MINUTE_MS);
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}
