import type { AgentSession } from '../../src/shared/agents/session.js';
import type { SignalData, StoredSignal } from '../../src/shared/model/signals.js';
import { at, span } from './at.js';
import { signal } from './signals.js';

/** A window that was in front during times such as `09:00-09:30`. */
export function windowRow(
  times: string,
  ProcessName: string,
  WindowTitle: string,
  data: SignalData = {},
): StoredSignal {
  return signal({ type: 'window.active', ...span(times), data: { ProcessName, WindowTitle, FileName: '', ...data } });
}

export function captureRow(times: string, ProcessName: string, data: SignalData = {}): StoredSignal {
  return signal({ type: 'audio.capture', ...span(times), data: { ProcessName, FileName: '', ...data } });
}

export function commitRow(time: string, ArtifactUri: string, ChangeSetComment = ''): StoredSignal {
  return signal({ type: 'git.commit', beginMs: at(time), data: { ArtifactUri, ChangeSetComment } });
}

export function fileRow(times: string, FilePath: string): StoredSignal {
  return signal({ type: 'file.changed', ...span(times), data: { FilePath, count: 1 } });
}

/** A session in a folder with prompts at times such as `09:30 10:15`. */
export function agentSession(project: string, prompts = '', fields: Partial<AgentSession> = {}): AgentSession {
  const times = prompts.split(' ').filter(Boolean).map(at);
  return {
    id: `session ${project}`,
    agent: 'claude-code',
    project,
    title: '',
    blocks: [],
    prompts: times,
    turnEnds: times,
    tokens: {},
    subagentTokens: {},
    ...fields,
  };
}
