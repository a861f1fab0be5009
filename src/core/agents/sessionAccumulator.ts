import type { PendingUsage, SessionState } from '../../shared/agents/session.js';
import { emptyModelTotals, FIRST_PROMPT_MAX_LENGTH } from '../../shared/agents/session.js';
import { shorten } from '../../shared/base/text.js';
import { HOUR_MS } from '../../shared/base/time.js';
import { addTotals } from './modelTotals.js';
import type { ParsedLine, ParsedUsage } from './parsedLine.js';
import { usageHourKey } from './usageHours.js';

/** Longest stored title, in UTF-16 units. */
export const TITLE_MAX_LENGTH = 80;

/** A user text that begins like this was made by the agent, not typed. */
export const NON_PROMPT_PREFIXES: readonly string[] = [
  '<system-reminder',
  '<local-command',
  '<task-notification',
  '<command-name',
  '<command-message',
  '[SYSTEM',
];

/** A response this much older than the newest one can no longer grow. */
export const FOLD_AFTER_MS = HOUR_MS;

/** How many responses may come before the finished ones are folded into the totals. */
export const FOLD_EVERY = 64;

/** 60 days. */
export const MAX_USAGE_HOURS = 24 * 60;

/**
 * Which text of a session is stored: the title its agent gives it, the start of its first prompt, or none, so that
 * only the name of its workspace is left.
 */
export type TitleMode = 'summary' | 'firstPrompt' | 'workspaceOnly';

export interface AgentPrivacyOptions {
  readonly titles: TitleMode;
  /** Kept for the configuration that names it: whatever it says, no more than the first prompt is stored. */
  readonly recordPromptText: boolean;
}

export const DEFAULT_PRIVACY_OPTIONS: AgentPrivacyOptions = { titles: 'summary', recordPromptText: false };

/** Tells whether the line is something the user typed. */
export function isRealUserPrompt(line: ParsedLine): boolean {
  const { text } = line;
  if (line.type !== 'user' || line.isMeta || line.isSidechain || line.hasToolResult || !text) return false;
  return !NON_PROMPT_PREFIXES.some((prefix) => text.startsWith(prefix));
}

/** Folds the new lines of one session into its state. It must not be given the same line twice. */
export class SessionAccumulator {
  /** Counts what an earlier scan left pending as well, so that many short scans do not pile responses up. */
  #unfoldedResponses: number;

  constructor(
    /** The live state: every line changes it in place. */
    readonly state: SessionState,
    private readonly options: AgentPrivacyOptions = DEFAULT_PRIVACY_OPTIONS,
  ) {
    this.#unfoldedResponses = Object.keys(state.usageByMessageId).length;
  }

  /** `sidechain` marks a line out of a subagent's file, whatever the line says of itself. */
  addLine(line: ParsedLine, context: { readonly sidechain?: boolean } = {}): void {
    const { state } = this;
    const sidechain = context.sidechain === true || line.isSidechain;
    if (line.type === 'custom-title' || line.type === 'summary') {
      // A title inside a subagent's transcript names that run, not the session the user is in.
      if (!sidechain) this.#addTitle(line);
      return;
    }
    if (state.project === '' && line.cwd) state.project = line.cwd;
    if (line.isCopy) {
      state.copiedUntilMs = Math.max(state.copiedUntilMs ?? 0, line.timestampMs ?? 0);
      return;
    }
    if (line.timestampMs !== undefined && !sidechain && line.activity !== false) {
      appendSecond(state.messageTimes, line.timestampMs);
      if (isRealUserPrompt(line)) {
        appendSecond(state.promptTimes, line.timestampMs);
        this.#rememberFirstPrompt(line.text ?? '');
      }
    }
    if (line.usage !== undefined && line.messageId) {
      this.#addUsage(line.messageId, line.usage, line.timestampMs ?? 0, sidechain);
    }
  }

  #addTitle(line: ParsedLine): void {
    const { state } = this;
    if (this.options.titles === 'summary') {
      if (line.type === 'summary') {
        if (line.summary) state.summary = shorten(line.summary, TITLE_MAX_LENGTH);
      } else if (line.customTitle) {
        state.customTitle = shorten(line.customTitle, TITLE_MAX_LENGTH);
      } else if (line.snapshot) {
        delete state.customTitle;
      }
    }
    if (line.client) state.client = line.client;
    else if (line.snapshot) delete state.client;
  }

  #rememberFirstPrompt(text: string): void {
    if (this.options.titles === 'workspaceOnly' || this.state.firstPrompt !== undefined) return;
    const oneLine = text.replace(/\s+/g, ' ').trim();
    if (oneLine !== '') this.state.firstPrompt = shorten(oneLine, FIRST_PROMPT_MAX_LENGTH);
  }

  /** A response can be split over several lines with one id; the one with the largest output is complete. */
  #addUsage(messageId: string, usage: ParsedUsage, atMs: number, sidechain: boolean): void {
    const pending = this.state.usageByMessageId;
    const known = pending[messageId];
    if (known !== undefined && known.output >= usage.output) return;
    pending[messageId] = { ...usage, atMs, sidechain };
    if (known !== undefined) return;
    this.#unfoldedResponses += 1;
    if (this.#unfoldedResponses < FOLD_EVERY) return;
    this.#unfoldedResponses = 0;
    foldFinishedResponses(this.state, atMs);
  }
}

/** Lines come several a second; which of them it was matters to nobody. */
function appendSecond(times: number[], atMs: number): void {
  const second = Math.floor(atMs / 1000) * 1000;
  if (times.at(-1) !== second) times.push(second);
}

function foldFinishedResponses(state: SessionState, nowMs: number): void {
  for (const [messageId, usage] of Object.entries(state.usageByMessageId)) {
    if (usage.atMs > nowMs - FOLD_AFTER_MS) continue;
    foldResponse(state, usage);
    delete state.usageByMessageId[messageId];
  }
  const hours = Object.keys(state.usageByHour);
  if (hours.length <= MAX_USAGE_HOURS) return;
  // The lifetime totals keep what these hours held.
  for (const hour of hours.sort().slice(0, hours.length - MAX_USAGE_HOURS)) delete state.usageByHour[hour];
}

/** Books a finished response into the totals of the session and of its hour. */
export function foldResponse(state: SessionState, usage: PendingUsage): void {
  const hourKey = usageHourKey(usage.atMs);
  let hour = state.usageByHour[hourKey];
  if (hour === undefined) {
    hour = { main: emptyModelTotals(), subagent: emptyModelTotals() };
    state.usageByHour[hourKey] = hour;
  }
  addTotals(usage.sidechain ? state.subagentTokensByModel : state.tokensByModel, usage.model, usage);
  addTotals(usage.sidechain ? hour.subagent : hour.main, usage.model, usage);
}
