import { foldResponse, SessionAccumulator } from '../../../../core/agents/sessionAccumulator.js';
import { createSessionState } from '../../../../core/agents/sessionState.js';
import { parseTranscriptLine } from '../../../../core/claude/transcriptLine.js';
import { createCodexFileState } from '../../../../core/codex/codexFileState.js';
import { parseRolloutLine } from '../../../../core/codex/rolloutLine.js';
import type { SessionState } from '../../../../shared/agents/session.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import type { At, Dice } from './dayGrid.js';
import {
  CODEX_MODEL,
  FIXTURE_CODEX_SESSION_TITLE,
  FIXTURE_FIRST_PROMPTS,
  FIXTURE_FORMER_SESSION_TITLE,
  FIXTURE_REMOTE_FIRST_PROMPT,
  FIXTURE_REMOTE_SESSION_TITLE,
  FIXTURE_SESSION_TITLES,
  MAIN_MODEL,
  REMOTE_REPO,
  REPO_A,
  REPO_B_WORKTREE,
  SUBAGENT_MODEL,
  SUBAGENT_USAGE,
  USAGE_PER_PROMPT,
} from './facts.js';

// Titles and the whole Codex session go through the real parsers: a day that only set the fields would stay green when
// they stopped reading those lines.

/** The first two take turns in the afternoon; from 16:00 the second runs on alone. */
export function claudeSessions(at: At, dice: Dice): SessionState[] {
  const isInMeeting = (atMs: number) => atMs >= at('08:55') && atMs <= at('09:50');
  const morning = promptSeries(at('08:02'), at('11:48'), 12, dice).filter((atMs) => !isInMeeting(atMs));
  const beforeLunch = promptSeries(at('11:00'), at('12:00'), 11, dice);
  return [
    buildSession({
      sessionId: '4f9c0c2e-uitest-a',
      project: REPO_A,
      customTitles: [FIXTURE_SESSION_TITLES[0]],
      firstPrompt: FIXTURE_FIRST_PROMPTS[0],
      prompts: [...morning, ...['13:10', '13:22', '13:34', '13:46', '13:58', '14:20'].map(at)],
    }),
    buildSession({
      sessionId: '8b1d33aa-uitest-b',
      project: REPO_B_WORKTREE,
      customTitles: [FIXTURE_FORMER_SESSION_TITLE, FIXTURE_SESSION_TITLES[1]],
      firstPrompt: FIXTURE_FIRST_PROMPTS[1],
      prompts: [...beforeLunch, ...['13:28', '13:52', '14:02', '14:12', '14:22', '14:32', '14:44', '16:00'].map(at)],
      extraMessages: Array.from({ length: 19 }, (_, index) => at('16:05') + index * 5 * MINUTE_MS),
    }),
    buildSession({
      sessionId: 'c1a77e64-uitest-c',
      project: REPO_A,
      customTitles: [FIXTURE_SESSION_TITLES[2]],
      firstPrompt: FIXTURE_FIRST_PROMPTS[2],
      prompts: [at('11:07')],
    }),
  ];
}

export function remoteSession(at: At): SessionState {
  return buildSession({
    sessionId: 'e7a51d09-uitest-remote',
    project: REMOTE_REPO,
    customTitles: [FIXTURE_REMOTE_SESSION_TITLE],
    firstPrompt: FIXTURE_REMOTE_FIRST_PROMPT,
    prompts: ['18:41', '18:47', '18:53'].map(at),
  });
}

export function codexSession(at: At): SessionState {
  const id = '0199f1x7-uitest-codex';
  const lines = [
    rolloutLine(at('07:20') - 2000, 'session_meta', { id, cwd: REPO_A, originator: 'Codex Desktop', source: 'vscode' }),
    ...CODEX_TURNS.flatMap((turn) => turnLines(at, turn)),
  ];
  const file = createCodexFileState();
  const accumulator = new SessionAccumulator(createSessionState(id, ''));
  for (const line of lines) {
    const parsed = parseRolloutLine(line, file);
    if (parsed) accumulator.addLine(parsed);
  }
  return accumulator.state;
}

function promptSeries(fromMs: number, toMs: number, everyMinutes: number, dice: Dice): number[] {
  const prompts: number[] = [];
  for (let atMs = fromMs; atMs < toMs; ) {
    prompts.push(atMs);
    const jitter = dice.draw(4) - 1;
    // A break is longer than the gap that ends a block.
    atMs += (dice.next() < 0.12 ? 45 + dice.draw(30) : everyMinutes + jitter) * MINUTE_MS;
  }
  return prompts;
}

interface SessionPlan {
  readonly sessionId: string;
  readonly project: string;
  readonly customTitles: readonly string[];
  readonly firstPrompt: string;
  /** Ascending. */
  readonly prompts: readonly number[];
  /** After the last prompt. */
  readonly extraMessages?: readonly number[];
}

function buildSession({ sessionId, project, customTitles, firstPrompt, prompts, extraMessages = [] }: SessionPlan) {
  const state: SessionState = {
    ...createSessionState(sessionId, project.replace(/[\\:]/g, '-')),
    project,
    firstPrompt,
  };
  const accumulator = new SessionAccumulator(state);
  for (const customTitle of customTitles) {
    const parsed = parseTranscriptLine(JSON.stringify({ type: 'custom-title', customTitle, sessionId }));
    if (parsed) accumulator.addLine(parsed);
  }
  for (const [index, atMs] of prompts.entries()) {
    state.promptTimes.push(atMs);
    state.messageTimes.push(...Array.from({ length: 6 }, (_, message) => atMs + message * 40_000));
    foldResponse(state, { ...USAGE_PER_PROMPT, model: MAIN_MODEL, atMs, sidechain: false });
    if (index % 3 === 2) {
      foldResponse(state, { ...SUBAGENT_USAGE, model: SUBAGENT_MODEL, atMs: atMs + MINUTE_MS, sidechain: true });
    }
  }
  state.messageTimes.push(...extraMessages);
  return state;
}

type CodexTurn = readonly [time: string, prompt: string, workTimes: readonly string[]];

const CODEX_TURNS: readonly CodexTurn[] = [
  ['07:20', FIXTURE_CODEX_SESSION_TITLE, ['07:23', '07:30', '07:37', '07:44', '07:50']],
  ['08:00', 'Jetzt den Index anlegen', ['08:05', '08:11', '08:17']],
  ['08:27', 'Zeig mir die Messung', ['08:28']],
  ['08:30', 'Passt so', []],
  ['08:34', 'Bitte committen', ['08:35']],
];

const CODEX_USAGE_RECORDS = new Map([
  [
    '07:23',
    { response_id: 'resp-uitest-1', usage: { input_tokens: 42_000, cached_input_tokens: 30_000, output_tokens: 900 } },
  ],
  [
    '07:50',
    { response_id: 'resp-uitest-2', usage: { input_tokens: 48_000, cached_input_tokens: 40_000, output_tokens: 1400 } },
  ],
]);

function turnLines(at: At, [time, prompt, workTimes]: CodexTurn): string[] {
  const openingMs = at(time) - 1000;
  const injected = { type: 'message', role: 'user', content: [{ type: 'input_text', text: '# AGENTS.md' }] };
  const typed = { type: 'UserMessage', content: [{ type: 'text', text: prompt }] };
  const work = workTimes.flatMap((workTime) => {
    const isLast = workTime === workTimes.at(-1);
    const item = isLast ? { type: 'message', role: 'assistant' } : { type: 'function_call', name: 'shell' };
    const usage = CODEX_USAGE_RECORDS.get(workTime);
    return [
      rolloutLine(at(workTime), 'response_item', item),
      ...(usage ? [rolloutLine(at(workTime), 'token_usage_record', usage)] : []),
    ];
  });
  return [
    rolloutLine(openingMs, 'event_msg', { type: 'task_started' }),
    rolloutLine(openingMs, 'turn_context', { cwd: REPO_A, model: CODEX_MODEL }),
    rolloutLine(openingMs, 'response_item', injected),
    rolloutLine(at(time), 'event_msg', { type: 'item_completed', item: typed }),
    ...work,
    rolloutLine(at(workTimes.at(-1) ?? time), 'event_msg', { type: 'task_complete' }),
  ];
}

function rolloutLine(atMs: number, type: string, payload: object): string {
  return JSON.stringify({ timestamp: new Date(atMs).toISOString(), type, payload });
}
