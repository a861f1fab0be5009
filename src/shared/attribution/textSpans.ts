import { type Absent, type AttrSession, type AttrSignal, isRedacted, textField } from './attrSignal.js';
import { isBrowserApp } from './callNames.js';
import type { ContextCatalog } from './contextCatalog.js';
import { filePathSegments, indexRoots } from './filePathWords.js';
import type { KeywordSource } from './keywordSources.js';
import { meetingSpansForDay } from './meetings.js';
import { remembered } from './remembered.js';
import type { Span } from './spans.js';
import { userActiveWindows } from './userActiveWindows.js';
import { stripAppSuffix, stripBrowserState } from './windowTitles.js';

/** A piece of text of the day with its time. */
export interface TextSpan extends Span {
  readonly source: KeywordSource;
  readonly text: string;
  /** The spans of one agent session share a number, since its title was written once. */
  readonly occurrence: number;
}

/** The part of a day whose texts are read. */
export interface DayTexts {
  readonly signals: readonly (AttrSignal | Absent)[];
  /** The agent sessions near the day. */
  readonly sessions: readonly (AttrSession | Absent)[];
  /** The catalog of the whole range. */
  readonly catalog: ContextCatalog;
  readonly fromMs: number;
  readonly toMs: number;
}

/** Everything that was written or read on a day. Only commits are cut to the range. */
export function collectTextSpans({ signals, sessions, catalog, fromMs, toMs }: DayTexts): TextSpan[] {
  const spans: TextSpan[] = [];
  let occurrence = 0;
  const add = (source: KeywordSource, text: string, times: readonly Span[]) => {
    occurrence += 1;
    if (text === '') return;
    for (const { beginMs, endMs } of times) spans.push({ beginMs, endMs, source, text, occurrence });
  };

  const fileText = fileTextsOf(catalog);
  for (const signal of signals) {
    if (!signal || isRedacted(signal)) continue;
    const { beginMs } = signal;
    const point = { beginMs, endMs: beginMs + 1 };
    const recorded = signal.endMs !== null && Number.isFinite(signal.endMs) ? { beginMs, endMs: signal.endMs } : point;
    if (signal.type === 'git.commit') {
      if (beginMs >= fromMs && beginMs < toMs) add('commit', textField(signal, 'ChangeSetComment'), [point]);
    } else if (signal.type === 'file.changed') {
      add('file', fileText(textField(signal, 'FilePath')), [recorded]);
    } else if (signal.type === 'window.active') {
      const processName = textField(signal, 'ProcessName');
      const title = stripAppSuffix(textField(signal, 'WindowTitle'), processName);
      add('window', isBrowserApp(processName) ? stripBrowserState(title) : title, [recorded]);
    }
  }
  // A session's title is evidence of the user's work only while the user took part.
  for (const session of sessions) add('session', session?.title ?? '', userActiveWindows(session));
  for (const meeting of meetingSpansForDay({ signals, fromMs, toMs })) add('meeting', meeting.label, [meeting]);
  return spans;
}

/** A month meets the same few hundred paths in every row. The roots belong to the catalog, so the texts do as well. */
const fileTextsByCatalog = new WeakMap<ContextCatalog, (path: string) => string>();

function fileTextsOf(catalog: ContextCatalog): (path: string) => string {
  const known = fileTextsByCatalog.get(catalog);
  if (known !== undefined) return known;
  const roots = indexRoots(catalog.contexts.flatMap((context) => context.roots));
  // A slash ends a clause: with blanks, phrases would join most files to the name of their folder.
  const fileText = remembered((path: string) => filePathSegments(path, roots).join('/'));
  fileTextsByCatalog.set(catalog, fileText);
  return fileText;
}
