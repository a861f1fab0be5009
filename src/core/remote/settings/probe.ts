import { AGENT_FOLDERS } from '../../../shared/agents/agentFolders.js';
import type { RemoteAgentFolders } from '../../../shared/bridge/remote.js';
import { remotePathWord } from '../scripts/quoting.js';
import { REMOTE_TIME_COMMAND } from '../scripts/remoteClock.js';

/** What a machine has of everything that the collectors rely on. A text is empty where it has nothing. */
export interface ProbeResult {
  readonly home: string;
  readonly user: string;
  readonly uname: string;
  readonly gitVersion: string;
  readonly findVersion: string;
  readonly gnuFind: boolean;
  readonly base64: boolean;
  readonly headZ: boolean;
  /** Where each of these three tools lies. */
  readonly last: string;
  readonly wtmpdb: string;
  readonly who: string;
  readonly claudeDirExists: boolean;
  readonly codexDirExists: boolean;
  readonly copilotDirExists: boolean;
  readonly claudeSessions: number | null;
  readonly codexSessions: number | null;
  readonly copilotSessions: number | null;
  readonly gitEmail: string;
  readonly remoteTime: string;
}

/** The given folder of each agent, or its usual one. */
export function probedFolders(folders: RemoteAgentFolders): Readonly<Record<'claude' | 'codex' | 'copilot', string>> {
  return {
    claude: folders.claudeProjectsDir ?? AGENT_FOLDERS.claude,
    codex: folders.codexSessionsDir ?? AGENT_FOLDERS.codex,
    copilot: folders.copilotSessionStateDir ?? AGENT_FOLDERS.copilot,
  };
}

/** Prints one `KEY=value` line per question, whatever its command does: the script never fails as a whole. */
export function buildProbeScript(folders: RemoteAgentFolders): string {
  const { claude, codex, copilot } = probedFolders(folders);
  return [
    `printf 'HOME=%s\\n' "$HOME"`,
    question('USER', 'id -un'),
    question('UNAME', 'uname -sr'),
    question('GIT', 'git --version'),
    question('FIND', 'find --version'),
    question('BASE64', 'printf ok | base64 -w0'),
    question('HEADZ', String.raw`printf 'a\000b\000' | head -z -n 1 | tr '\000' Z`),
    question('LAST', 'command -v last'),
    question('WTMPDB', 'command -v wtmpdb'),
    question('WHO', 'command -v who'),
    ...agentQuestions('CLAUDE', claude, 2, '*.jsonl'),
    ...agentQuestions('CODEX', codex, 4, 'rollout-*.jsonl'),
    ...agentQuestions('COPILOT', copilot, 2, 'events.jsonl'),
    question('EMAIL', 'git config --global user.email'),
    question('DATE', REMOTE_TIME_COMMAND),
  ].join('\n');
}

export function parseProbe(stdout: Buffer): ProbeResult {
  const values = new Map<string, string>();
  for (const line of stdout.toString('utf8').split('\n')) {
    const [, key, value = ''] = /^([^=]+)=(.*)$/s.exec(line) ?? [];
    if (key !== undefined && !values.has(key)) values.set(key, value.trim());
  }
  const text = (key: string) => values.get(key) ?? '';
  const count = (key: string) => (/^\d+$/.test(text(key)) ? Number(text(key)) : null);
  return {
    home: text('HOME'),
    user: text('USER'),
    uname: text('UNAME'),
    gitVersion: text('GIT'),
    findVersion: text('FIND'),
    gnuFind: /GNU findutils/i.test(text('FIND')),
    base64: text('BASE64') === 'b2s=',
    headZ: text('HEADZ') === 'aZ',
    last: text('LAST'),
    wtmpdb: text('WTMPDB'),
    who: text('WHO'),
    claudeDirExists: text('CLAUDEDIR') === 'yes',
    codexDirExists: text('CODEXDIR') === 'yes',
    copilotDirExists: text('COPILOTDIR') === 'yes',
    claudeSessions: count('CLAUDE'),
    codexSessions: count('CODEX'),
    copilotSessions: count('COPILOT'),
    gitEmail: text('EMAIL'),
    remoteTime: text('DATE'),
  };
}

function question(key: string, command: string): string {
  return `printf '${key}=%s\\n' "$({ ${command}; } 2>/dev/null | head -n 1)"`;
}

/** Counts a dot per file, since a name may hold a line end. The folder itself may be a link. */
function agentQuestions(key: string, folder: string, depth: number, name: string): string[] {
  const path = remotePathWord(folder);
  return [
    `if [ -d ${path} ]; then echo ${key}DIR=yes; else echo ${key}DIR=no; fi`,
    question(key, `find -H ${path} -mindepth ${depth} -maxdepth ${depth} -type f -name '${name}' -printf . | wc -c`),
  ];
}
