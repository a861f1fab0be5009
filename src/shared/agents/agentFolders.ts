/** Where the coding agents keep their sessions unless a folder is set, on this machine and on a remote one. */
export const AGENT_FOLDERS = {
  claude: '~/.claude/projects',
  codex: '~/.codex/sessions',
  copilot: '~/.copilot/session-state',
} as const;
