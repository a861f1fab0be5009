import { appFamily, normalizeAppName } from './appFamily.js';
import type { Absent } from './attrSignal.js';
import { type KnownWorkspace, type KnownWorkspaceIndex, matchKnownWorkspace } from './knownWorkspaces.js';
import { namedMeeting, UNNAMED_MEETING } from './meetingContext.js';
import { teamsMeetingName, visualStudioSolution, vsCodeFolder } from './windowTitles.js';
import { shortenLabel, WORKSPACE_KEY_PREFIX } from './workContext.js';

/** What one foreground window was about. */
export interface WindowContext {
  /** Stable across days. */
  readonly key: string;
  readonly label: string;
  readonly kind: 'workspace' | 'meeting' | 'mail' | 'web' | 'app';
}

/** A redacted window says how long, and nothing else. */
export const REDACTED_CONTEXT: WindowContext = { key: 'geschwaerzt', label: 'geschwärzt', kind: 'app' };
export const UNKNOWN_CONTEXT: WindowContext = { key: 'app:', label: 'unbekannt', kind: 'app' };

const MAIL_CONTEXT: WindowContext = { key: 'mail', label: 'E-Mail', kind: 'mail' };
const WEB_CONTEXT: WindowContext = { key: 'web', label: 'Web', kind: 'web' };
const TEAMS_CONTEXT: WindowContext = { key: 'app:teams', label: 'Teams', kind: 'app' };

/** The words that make a Teams window without a meeting's name a meeting. */
const MEETING_WORDS = /besprechung|meeting|videoanruf|\b(?:anruf|call|zoom)\b/i;

export interface WindowContextOptions {
  readonly redacted?: boolean;
  /** Path of the executable. */
  readonly fileName?: string | Absent;
  /** Family name of a packaged application. */
  readonly packageId?: string | Absent;
  /** The workspace of the agent session in which the user was active at that time. */
  readonly agentWorkspace?: string | Absent;
}

/**
 * The context of a foreground window. A known workspace in the title wins whatever the application. A caller with many
 * windows passes the known names as an index.
 */
export function deriveContext(
  processName: string | Absent,
  windowTitle: string | Absent,
  known: readonly KnownWorkspace[] | KnownWorkspaceIndex<KnownWorkspace> = [],
  { redacted, fileName, packageId, agentWorkspace }: WindowContextOptions = {},
): WindowContext {
  if (redacted === true) return REDACTED_CONTEXT;
  const title = (windowTitle ?? '').trim();
  const workspace = matchKnownWorkspace(title, known);
  if (workspace !== null) return workspaceContext(workspace.name, workspace.label);

  switch (appFamily(processName, fileName, packageId)) {
    case 'vs':
      return workspaceOrApp(visualStudioSolution(title), processName);
    case 'vscode':
      return workspaceOrApp(vsCodeFolder(title), processName);
    case 'agent':
      return workspaceOrApp(agentWorkspace, processName);
    case 'teams':
      return teamsContext(title);
    case 'outlook':
      return MAIL_CONTEXT;
    case 'browser':
      return WEB_CONTEXT;
    case 'other':
      return appContext(processName);
  }
}

export function workspaceContext(name: string, label?: string): WindowContext {
  const trimmed = name.trim();
  return {
    key: WORKSPACE_KEY_PREFIX + trimmed.toLowerCase(),
    label: shortenLabel(label ?? trimmed),
    kind: 'workspace',
  };
}

function workspaceOrApp(workspace: string | Absent, processName: string | Absent): WindowContext {
  return workspace?.trim() ? workspaceContext(workspace) : appContext(processName);
}

function teamsContext(title: string): WindowContext {
  const name = teamsMeetingName(title);
  if (name === '' && !MEETING_WORDS.test(title)) return TEAMS_CONTEXT;
  const { key, label } = name === '' ? UNNAMED_MEETING : namedMeeting(name);
  return { key, label, kind: 'meeting' };
}

function appContext(processName: string | Absent): WindowContext {
  const name = (processName ?? '').trim();
  return name === ''
    ? UNKNOWN_CONTEXT
    : { key: `app:${normalizeAppName(name)}`, label: shortenLabel(name), kind: 'app' };
}
