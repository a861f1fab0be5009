import type { TokenTotals } from '../../shared/agents/session.js';
import { firstIndexWhere } from '../../shared/attribution/bisect.js';
import type { ContextCatalog } from '../../shared/attribution/contextCatalog.js';
import type { Span } from '../../shared/attribution/spans.js';
import { UNCLEAR_KEY, UNCLEAR_LABEL } from '../../shared/attribution/workContext.js';
import { type AgentKind, asAgentKind, LOCAL_SOURCE } from '../../shared/model/signals.js';
import { clipTime, hasTime, NO_TIME, type SessionTime, sessionTime } from './sessionTime.js';
import type { EffectiveCost, SubscriptionCosts } from './subscriptionCosts.js';
import type { UsagePiece } from './usagePieces.js';
import { type AgentUsageSource, countedTokens, type UsageSession } from './usageSources.js';

const SESSION_LABEL_ID_LENGTH = 8;

/** A session that the sessions or the stored usage know. */
export interface ReportedSession {
  readonly sessionId: string;
  readonly sourceId: string;
  readonly sessionLabel: string;
  readonly agent: AgentKind;
  readonly context: string;
  readonly contextLabel: string;
  readonly session?: UsageSession | undefined;
  readonly usage?: AgentUsageSource | undefined;
}

/** What one session did and used in one piece of the ranges. */
export interface UsageAtom {
  readonly of: ReportedSession;
  readonly dayKey: string;
  readonly time: SessionTime;
  readonly prompts: number;
  readonly models: readonly ModelUsage[];
}

interface ModelUsage {
  readonly model: string;
  readonly totals: TokenTotals;
  readonly effective: EffectiveCost;
}

/** Every session that either list knows. Sessions of different sources may share an id. */
export function reportedSessions(
  sessions: readonly UsageSession[],
  usage: readonly AgentUsageSource[],
  catalog: Pick<ContextCatalog, 'byKey' | 'keyForPath'>,
): ReportedSession[] {
  const known = new Map<string, Pick<ReportedSession, 'sourceId' | 'sessionId' | 'session' | 'usage'>>();
  for (const session of sessions) {
    if (typeof session.id !== 'string') continue;
    const sourceId = session.source || LOCAL_SOURCE;
    known.set(`${sourceId}\0${session.id}`, { sourceId, sessionId: session.id, session });
  }
  for (const source of usage) {
    const { sourceId, sessionId } = source;
    const identity = `${sourceId}\0${sessionId}`;
    known.set(identity, { sourceId, sessionId, session: known.get(identity)?.session, usage: source });
  }
  return [...known.values()].map((entry) => {
    const { sessionId, session, usage: source } = entry;
    const context = catalog.keyForPath((session ?? source)?.project) || UNCLEAR_KEY;
    return {
      ...entry,
      sessionLabel: session?.title.trim() || `Session ${sessionId.slice(0, SESSION_LABEL_ID_LENGTH)}`,
      agent: asAgentKind((session ?? source)?.agent),
      context,
      contextLabel: catalog.byKey.get(context)?.label ?? (context === UNCLEAR_KEY ? UNCLEAR_LABEL : context),
    };
  });
}

/** The pieces in which the session has time, a prompt or a token. */
export function usageAtoms(
  of: ReportedSession,
  allPieces: readonly UsagePiece[],
  costs: SubscriptionCosts,
): UsageAtom[] {
  const time = of.session === undefined ? NO_TIME : sessionTime(of.session);
  const promptTimes = (of.session?.prompts ?? []).toSorted((a, b) => a - b);
  const promptsBefore = (atMs: number) =>
    firstIndexWhere(promptTimes.length, (index) => (promptTimes[index] ?? atMs) >= atMs);
  const promptsIn = ({ beginMs, endMs }: Span) => promptsBefore(endMs) - promptsBefore(beginMs);
  const usedIn = ({ beginMs, endMs }: Span) => (of.usage ? countedTokens(of.usage, beginMs, endMs) : []);

  const atoms: UsageAtom[] = [];
  // Halves the pieces until they hold nothing: most sessions lived on one of the many days of a report.
  const addAtoms = (pieces: readonly UsagePiece[]): void => {
    const [piece] = pieces;
    if (piece === undefined) return;
    const range = { beginMs: piece.beginMs, endMs: pieces.at(-1)?.endMs ?? piece.endMs };
    if (!hasTime(time, range) && promptsIn(range) === 0 && usedIn(range).length === 0) return;
    if (pieces.length > 1) {
      const middle = pieces.length >>> 1;
      addAtoms(pieces.slice(0, middle));
      addAtoms(pieces.slice(middle));
      return;
    }
    const models = usedIn(piece).map(([model, totals]) => {
      return { model, totals, effective: costs.costOf(of.agent, model, totals, piece) };
    });
    atoms.push({ of, dayKey: piece.dayKey, time: clipTime(time, piece), prompts: promptsIn(piece), models });
  };
  addAtoms(allPieces);
  return atoms;
}
