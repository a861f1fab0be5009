import type { AgentSession } from '../../src/shared/agents/session.js';
import type { RepoInfo } from '../../src/shared/model/repo.js';
import type { SignalData, SignalType, StoredSignal } from '../../src/shared/model/signals.js';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const WORK_BEGIN_MS = 8 * HOUR_MS;
const WORK_MS = 10 * HOUR_MS;

export interface BusyDayOptions {
  /** Local midnight of the day. */
  readonly dayStartMs: number;
  /** Windows and file changes, half of each. */
  readonly rows?: number;
  /** Known repositories. The day's work goes on in the first dozen. */
  readonly repos?: number;
  readonly commits?: number;
  readonly sessions?: number;
  readonly calls?: number;
}

export interface BusyDay {
  /** By begin, like the answers of the store. */
  readonly signals: StoredSignal[];
  readonly sessions: AgentSession[];
  readonly repos: RepoInfo[];
}

/** An invented working day from 8 to 18 o'clock. The same options give the same day on every run. */
export function busyDay({
  dayStartMs,
  rows = 20_000,
  repos: repoCount = 300,
  commits = 60,
  sessions: sessionCount = 20,
  calls = 8,
}: BusyDayOptions): BusyDay {
  const random = randomNumbers(Math.floor(dayStartMs / HOUR_MS));
  const pick = <T>(items: readonly T[]): T => items[Math.floor(random() * items.length)] as T;
  const workBeginMs = dayStartMs + WORK_BEGIN_MS;
  const at = (share: number) => workBeginMs + Math.floor(share * WORK_MS);

  const repos = Array.from({ length: repoCount }, (_, i) => busyRepo(i));
  const active = repos.slice(0, 12);
  const signals: StoredSignal[] = [];
  const add = (type: SignalType, beginMs: number, endMs: number | null, data: SignalData) => {
    signals.push({ id: `${type}-${dayStartMs}-${signals.length}`, type, beginMs, endMs, data });
  };

  const windows = Math.ceil(rows / 2);
  for (let i = 0; i < windows; i += 1) {
    add('window.active', at(i / windows), at((i + 1) / windows), pick(WINDOWS)(folderName(pick(active)), pick(TOPICS)));
  }
  for (let i = 0; i < rows - windows; i += 1) {
    const beginMs = at(random());
    const FilePath = `${pick(active).workTree}\\src\\${pick(TOPICS)}\\${pick(TOPICS)}${Math.floor(random() * 40)}.ts`;
    const kinds = { create: 0, update: 1, delete: 0 };
    add('file.changed', beginMs, beginMs + 2_000, { FilePath, count: 1, burst: false, kinds });
  }
  for (let i = 0; i < commits; i += 1) {
    const ChangeSetComment = `Fix ${pick(TOPICS)} of the ${pick(TOPICS)} #${4000 + i}`;
    add('git.commit', at(random()), null, { Id: `${i}`, ChangeSetComment, ArtifactUri: pick(active).workTree });
  }
  for (let i = 0; i < calls; i += 1) {
    const beginMs = at((i + 0.3) / calls);
    const endMs = at((i + 0.6) / calls);
    add('audio.capture', beginMs, endMs, { ProcessName: 'ms-teams', FileName: '', source: 'microphone' });
  }

  const sessions = Array.from({ length: sessionCount }, (_, i): AgentSession => {
    const beginMs = at(i / (sessionCount + 1));
    const prompts = Array.from({ length: 8 }, (_, n) => beginMs + n * 6 * MINUTE_MS);
    const turnEnds = prompts.map((prompt) => prompt + 4 * MINUTE_MS);
    const project = pick(active).workTree;
    const endMs = turnEnds.at(-1) ?? beginMs;
    add('agent.block', beginMs, endMs, { agent: 'claude-code', sessionId: `session-${i}`, project, promptCount: 8 });
    return {
      id: `session-${dayStartMs}-${i}`,
      agent: 'claude-code',
      project,
      title: `Rework the ${pick(TOPICS)} ${pick(TOPICS)}`,
      blocks: [{ beginMs, endMs, promptCount: prompts.length }],
      prompts,
      turnEnds,
      tokens: {},
      subagentTokens: {},
    };
  });
  signals.sort((a, b) => a.beginMs - b.beginMs);
  return { signals, sessions, repos };
}

const TOPICS = [
  'billing',
  'invoice',
  'checkout',
  'payment',
  'customer',
  'report',
  'calendar',
  'export',
  'search',
  'profile',
  'shipping',
  'discount',
  'inventory',
  'supplier',
  'warehouse',
  'newsletter',
];

const WINDOWS: readonly ((repo: string, topic: string) => SignalData)[] = [
  (repo, topic) => foreground('Code', 'Code.exe', `${topic}.ts - ${repo} - Visual Studio Code`),
  (repo, topic) => foreground('Code', 'Code.exe', `● ${topic}Service.ts - ${repo} - Visual Studio Code`),
  (repo, topic) =>
    foreground('Microsoft Visual Studio', 'devenv.exe', `${topic}.cs - ${repo} - Microsoft Visual Studio`),
  (_, topic) => foreground('Google Chrome', 'chrome.exe', `How to ${topic} an order - Google Chrome`),
  (repo, topic) => foreground('Google Chrome', 'chrome.exe', `${topic} by kim · ${repo} - Google Chrome`),
  (_, topic) => foreground('Microsoft Teams', 'ms-teams.exe', `Weekly ${topic} | Microsoft Teams`),
  (_, topic) => foreground('Microsoft Outlook', 'OUTLOOK.EXE', `Re: ${topic} - Outlook`),
  () => foreground('Claude', 'claude.exe', 'Claude'),
  (repo) => foreground('Windows PowerShell', 'powershell.exe', `C:\\work\\${repo}`),
];

function foreground(ProcessName: string, executable: string, WindowTitle: string): SignalData {
  const FileName = `C:\\Program Files\\${executable}`;
  return { ProcessId: 1, ProcessName, WindowTitle, FileName, redacted: false };
}

function busyRepo(i: number): RepoInfo {
  const name = `Acme.${TOPICS[i % TOPICS.length]}${i}`;
  return { workTree: `C:\\work\\${name}`, key: `git.example.com/acme/${name.toLowerCase()}`, isMain: true };
}

function folderName({ workTree }: RepoInfo): string {
  return workTree.slice(workTree.lastIndexOf('\\') + 1);
}

/** Numbers from 0 to 1 that look random and depend on the seed alone. */
export function randomNumbers(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
