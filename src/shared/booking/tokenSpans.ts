import { appFamily } from '../attribution/appFamily.js';
import { type Absent, type AttrSession, type AttrSignal, isRedacted, textField } from '../attribution/attrSignal.js';
import type { ContextCatalog } from '../attribution/contextCatalog.js';
import { clipSpan } from '../attribution/foreground.js';
import { type MeetingSpan, meetingSpansForDay } from '../attribution/meetings.js';
import { normalizePath } from '../attribution/paths.js';
import type { Span } from '../attribution/spans.js';
import { extractTickets } from '../attribution/tickets.js';
import { userActiveWindows } from '../attribution/userActiveWindows.js';
import { teamsMeetingName, workspaceNameFromTitle } from '../attribution/windowTitles.js';
import { MINUTE_MS } from '../base/time.js';
import { type EvidenceSource, TICKET_TOKEN_PREFIX, TITLE_TOKEN_PREFIX } from './evidenceSources.js';

export const DEFAULT_COMMIT_LOOKBACK_MS = 30 * MINUTE_MS;
export const DEFAULT_CHECKOUT_FORWARD_MS = 30 * MINUTE_MS;
export const DEFAULT_GIT_EVENT_REACH_MS = 15 * MINUTE_MS;

/** How the window titles of one Git client end, in lower case. */
const GIT_EXTENSIONS_SUFFIX = ' - git extensions';

export interface EvidenceOptions {
  /** How long before a commit its tokens speak at most. */
  readonly commitLookbackMs?: number;
  /** How long after a checkout its tokens speak. */
  readonly checkoutForwardMs?: number;
  /** How far the tokens of a git event reach on each side of it; 0 leaves git events out. */
  readonly gitEventReachMs?: number;
  /** A session speaks for its folder only while the user worked in it, not while the agent worked alone. */
  readonly sessionsUserWindowsOnly?: boolean;
  /** The same for the session's title. */
  readonly sessionTitlesUserWindowsOnly?: boolean;
  /** False leaves the titles of sessions and meetings out. */
  readonly titles?: boolean;
}

export interface TokenSpansInput {
  /**
   * The rows of the range and of an hour on each side: a commit speaks for the time before it, and only as far back as
   * the one before.
   */
  readonly signals: readonly (AttrSignal | Absent)[];
  readonly sessions: readonly (AttrSession | Absent)[];
  /** The catalog of the same rows and sessions. */
  readonly catalog: Pick<ContextCatalog, 'keyForPath' | 'keyForTitle'>;
  readonly fromMs: number;
  readonly toMs: number;
  /** Where an interval without an end ends. */
  readonly nowMs?: number;
  readonly options?: EvidenceOptions;
}

/** One token that one source names over a part of the range. */
export interface TokenSpan extends Span {
  /** The key of a work context, a work item or a title. */
  readonly token: string;
  readonly source: EvidenceSource;
}

/** What a source says and when, not yet cut to the range. */
interface Statement {
  readonly source: EvidenceSource;
  readonly tokens: readonly string[];
  readonly span: Span;
}

/**
 * Everything that the sources name in the range.
 *
 * @param calls the calls of the range, for a caller who has them already
 */
export function tokenSpans(input: TokenSpansInput, calls: readonly MeetingSpan[] = callsInRange(input)): TokenSpan[] {
  const statements = [
    ...commitStatements(input),
    ...input.signals.flatMap((signal) => (isReadable(signal) ? rowStatements(signal, input) : [])),
    ...input.sessions.flatMap((session) => (session ? sessionStatements(session, input) : [])),
    ...callStatements(calls, input),
  ];
  return statements.flatMap(({ source, tokens, span }) => {
    const part = clipSpan(span.beginMs, span.endMs, input.fromMs, input.toMs);
    if (part === null) return [];
    const { beginMs, endMs } = part;
    return tokens.filter((token) => token !== '').map((token) => ({ token, source, beginMs, endMs }));
  });
}

export function callsInRange({ signals, fromMs, toMs, nowMs }: Omit<TokenSpansInput, 'catalog'>): MeetingSpan[] {
  return meetingSpansForDay({ signals, fromMs, toMs, ...(nowMs !== undefined && { nowMs }) });
}

/** The time of a row. One without an end runs to now; a point still covers the moment at which it happened. */
export function rowSpan({ beginMs, endMs }: AttrSignal, nowMs: number | undefined): Span {
  const known = [endMs, nowMs].find((end) => Number.isFinite(end)) ?? beginMs;
  return { beginMs, endMs: Math.max(known, beginMs + 1) };
}

/** The token of a title, equal for the same title as the user types it into a booking; empty for no title. */
export function titleToken(title: string | Absent): string {
  const text = (title ?? '').trim().toLowerCase().replace(/\s+/g, ' ');
  return text === '' ? '' : TITLE_TOKEN_PREFIX + text;
}

/** A commit speaks for the time in which it was made: back to the commit before it, but not for the whole morning. */
function commitStatements({ signals, catalog, options = {} }: TokenSpansInput): Statement[] {
  const lookbackMs = Math.max(0, options.commitLookbackMs ?? DEFAULT_COMMIT_LOOKBACK_MS);
  const commits = signals.filter(isReadable).filter(({ type }) => type === 'git.commit');
  const previousByWorkTree = new Map<string, number>();
  return commits
    .sort((a, b) => a.beginMs - b.beginMs)
    .flatMap((commit): Statement[] => {
      const { beginMs } = commit;
      const workTree = textField(commit, 'ArtifactUri');
      const previousMs = previousByWorkTree.get(normalizePath(workTree)) ?? Number.NEGATIVE_INFINITY;
      previousByWorkTree.set(normalizePath(workTree), beginMs);
      const span = { beginMs: Math.max(beginMs - lookbackMs, previousMs), endMs: beginMs + 1 };
      return [
        {
          source: 'commit',
          tokens: [catalog.keyForPath(workTree), ...ticketTokens(commit, 'ChangeSetComment')],
          span,
        },
        { source: 'branch', tokens: ticketTokens(commit, 'branch'), span },
      ];
    });
}

function rowStatements(signal: AttrSignal, { catalog, nowMs, options = {} }: TokenSpansInput): Statement[] {
  const { beginMs } = signal;
  switch (signal.type) {
    case 'git.checkout': {
      const forwardMs = options.checkoutForwardMs ?? DEFAULT_CHECKOUT_FORWARD_MS;
      const tokens = [catalog.keyForPath(textField(signal, 'ArtifactUri')), ...ticketTokens(signal, 'to', 'from')];
      return [{ source: 'checkout', tokens, span: { beginMs, endMs: beginMs + forwardMs } }];
    }
    case 'git.event': {
      const reachMs = options.gitEventReachMs ?? DEFAULT_GIT_EVENT_REACH_MS;
      const tokens = [catalog.keyForPath(textField(signal, 'ArtifactUri')), ...ticketTokens(signal, 'ref', 'detail')];
      return [{ source: 'gitEvent', tokens, span: { beginMs: beginMs - reachMs, endMs: beginMs + reachMs } }];
    }
    case 'file.changed': {
      const tokens = [catalog.keyForPath(textField(signal, 'FilePath'))];
      return [{ source: 'file', tokens, span: rowSpan(signal, nowMs) }];
    }
    case 'window.active': {
      const span = rowSpan(signal, nowMs);
      const meeting = options.titles === false ? '' : titleToken(meetingOfWindow(signal));
      return [
        { source: 'window', tokens: [ideContextKey(signal, catalog)], span },
        { source: 'meeting', tokens: [meeting], span },
      ];
    }
    default:
      return [];
  }
}

function sessionStatements(session: AttrSession, { catalog, options = {} }: TokenSpansInput): Statement[] {
  const context = [catalog.keyForPath(session.project)];
  const title = options.titles === false ? [] : [titleToken(session.title)];
  const agentTime = session.blocks.flatMap((span): Statement[] => [
    { source: 'session', tokens: options.sessionsUserWindowsOnly ? [] : context, span },
    { source: 'sessionTitle', tokens: options.sessionTitlesUserWindowsOnly ? [] : title, span },
  ]);
  const userTime = userActiveWindows(session).flatMap((span): Statement[] => [
    { source: 'sessionActive', tokens: context, span },
    { source: 'sessionTitle', tokens: title, span },
  ]);
  return [...agentTime, ...userTime];
}

/** A call keeps its name also while its window is behind others. */
function callStatements(calls: readonly MeetingSpan[], { options = {} }: TokenSpansInput): Statement[] {
  if (options.titles === false) return [];
  return calls
    .filter(({ titleSource }) => titleSource === 'fenster')
    .map((call) => {
      // The same token as that of the window which named the call.
      const name = call.fullLabel.replace(/^besprechung:\s*/i, '');
      return { source: 'meeting', tokens: [titleToken(name)], span: call };
    });
}

function meetingOfWindow(signal: AttrSignal): string {
  const isTeams = appFamily(textField(signal, 'ProcessName'), textField(signal, 'FileName')) === 'teams';
  return isTeams ? teamsMeetingName(textField(signal, 'WindowTitle')) : '';
}

/** Only the workspace's own part of a title is looked up: the name of an open file must not pick a context. */
function ideContextKey(signal: AttrSignal, catalog: TokenSpansInput['catalog']): string {
  const title = textField(signal, 'WindowTitle');
  const workspace =
    workspaceNameFromTitle(textField(signal, 'ProcessName'), title, textField(signal, 'FileName')) ||
    gitClientRepository(title);
  return workspace === '' ? '' : catalog.keyForTitle(workspace);
}

/** The repository in a title such as "Harbor (feature/x) - Git Extensions"; empty for every other title. */
function gitClientRepository(title: string): string {
  if (!title.toLowerCase().endsWith(GIT_EXTENSIONS_SUFFIX)) return '';
  const text = title.slice(0, -GIT_EXTENSIONS_SUFFIX.length).trim();
  // Any program can choose such a title: the brackets are found by index, at any length of the text.
  const open = text.lastIndexOf('(');
  const endsInBranch = open !== -1 && text.indexOf(')', open) === text.length - 1;
  return endsInBranch ? text.slice(0, open).trimEnd() : text;
}

function ticketTokens(signal: AttrSignal, ...fields: readonly string[]): string[] {
  return extractTickets(fields.map((field) => textField(signal, field))).map((ticket) => TICKET_TOKEN_PREFIX + ticket);
}

/** Redacted rows say nothing, and one without a time cannot say when. */
function isReadable(signal: AttrSignal | Absent): signal is AttrSignal {
  return !!signal && Number.isFinite(signal.beginMs) && !isRedacted(signal);
}
