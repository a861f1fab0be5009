import type { UiAgentSession } from '../../shared/bridge/day.js';
import { t } from '../../shared/i18n/texts.js';
import { firstPromptField, promptCountText, sessionBarTitle, sessionCountText } from './agentCostSummary.js';
import { type AgentSessionInput, agentSessionContent } from './agentSessionContent.js';
import type { SessionUsageSummary } from './agentSessionUsage.js';
import type { TooltipContent } from './tooltipContent.js';

export interface SessionTooltipOptions {
  readonly session: Omit<UiAgentSession, 'blocks' | 'prompts' | 'turnEnds' | 'tokens'>;
  /** The time of the block that is explained. */
  readonly range: string;
  /** The prompts of that block. */
  readonly prompts: number;
  /** Absent when the day's report lacks the session. */
  readonly usage: SessionUsageSummary | undefined;
  readonly colour: string;
  /** What "effective" means for the agent's subscription. */
  readonly effectiveNote: string;
}

export interface WorkspaceTooltipOptions extends AgentSessionInput {
  /** The workspace's name in the legend. */
  readonly label: string;
  readonly workspacePath: string;
  /** The layers are a plain sum over sessions that may have run at the same time. */
  readonly summedLayers?: boolean | undefined;
}

/** Explains a bar of an agent track. The usage is that of the shown day. */
export function buildSessionTooltip(options: SessionTooltipOptions): TooltipContent {
  const { session, range, prompts, usage, colour, effectiveNote } = options;
  const { project, client } = session;
  const { agentSession, fields, footnotes } = agentSessionContent({
    sessions: [session],
    layers: usage?.layers ?? null,
    effective: usage?.effective ?? null,
    colour,
    effectiveNote,
  });
  return {
    title: sessionBarTitle(session),
    range: `${range} · ${promptCountText(prompts)}`,
    note: project,
    fields: [
      ...firstPromptField(session),
      ...(client ? [['Client', copilotClientName(client)] as const] : []),
      ...fields,
    ],
    ...(agentSession && { agentSession }),
    footnotes: [...footnotes, sessionName(session)],
  };
}

/** Explains an agent workspace of the legend. */
export function buildWorkspaceTooltip(options: WorkspaceTooltipOptions): TooltipContent {
  const { label, workspacePath, summedLayers, layers } = options;
  const { summary, agentSession, fields, footnotes } = agentSessionContent(options);
  return {
    title: label,
    range: `${sessionCountText(summary.sessionCount)} · ${promptCountText(summary.prompts)}`,
    ...(workspacePath !== '' && workspacePath !== label && { note: workspacePath }),
    fields,
    ...(agentSession && { agentSession }),
    footnotes: summedLayers && layers ? [...footnotes, parallelSessionsNote()] : footnotes,
  };
}

function parallelSessionsNote(): string {
  return t({
    de: 'Sessions, die gleichzeitig liefen, sind einzeln gezählt: die Zeiten können zusammen mehr ergeben als die vergangene Zeit.',
    en: 'Sessions that ran at the same time are counted one by one: together their times can exceed the time that passed.',
  });
}

function sessionName({ agent, id }: Pick<UiAgentSession, 'agent' | 'id'>): string {
  if (agent === 'codex') return t({ de: `Codex-Session ${id}`, en: `Codex session ${id}` });
  if (agent === 'copilot') return t({ de: `Copilot-Session ${id}`, en: `Copilot session ${id}` });
  return `Session ${id}`;
}

/** The product behind the name that a Copilot session recorded. */
function copilotClientName(client: string): string {
  if (client === 'vscode-agent-host') return 'VS Code';
  return client === 'github/autopilot' ? t({ de: 'Copilot-App', en: 'Copilot app' }) : client;
}
