import type { ParsedLine } from '../agents/parsedLine.js';
import {
  type AgentTranscriptSource,
  listFolder,
  readHeadLines,
  type TranscriptFile,
  type TranscriptFileContext,
  type TranscriptLineReader,
} from '../agents/transcriptSource.js';
import type { FsPort } from '../fs/fsPort.js';
import { droppedKey, keptKey, keyBelow } from '../store/kvKeys.js';
import { type CopilotFileState, createCopilotFileState, readCopilotFileState } from './copilotFileState.js';
import { parseCopilotEventLine } from './eventLine.js';
import { parseCopilotWorkspace, workspaceSnapshot } from './workspaceFile.js';

export const COPILOT_SESSION_KV_PREFIX = keptKey('copilot.session.');
export const COPILOT_TAIL_KV_PREFIX = droppedKey('copilot.tail.');
export const COPILOT_FILE_KV_PREFIX = droppedKey('copilot.file.');
export const COPILOT_DELETED_RANGES_KV_KEY = keptKey('copilot.deletedRanges');

export const COPILOT_EVENTS_FILE = 'events.jsonl';
export const COPILOT_WORKSPACE_FILE = 'workspace.yaml';

/** The first line, which names session and folder, is a few kilobytes long. */
export const COPILOT_SEED_HEAD_BYTES = 64 * 1024;

/** The file is a handful of lines. */
export const WORKSPACE_MAX_BYTES = 16 * 1024;

/** Stand where a signature would, which always holds a colon. */
export const WORKSPACE_MISSING = 'missing';
export const WORKSPACE_GONE = 'gone';

const SESSION_FOLDER = /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/;

export const COPILOT_SOURCE: AgentTranscriptSource = {
  agent: 'copilot',
  sessionKvPrefix: COPILOT_SESSION_KV_PREFIX,
  tailKvPrefix: COPILOT_TAIL_KV_PREFIX,
  fileKvPrefix: COPILOT_FILE_KV_PREFIX,
  deletedRangesKvKey: COPILOT_DELETED_RANGES_KV_KEY,
  listFiles: listCopilotLogs,
  openFile: openLog,
  seedFile: seedLog,
};

/** Lists `<session id>/events.jsonl` below the session-state folder. A session that was never used has none. */
export async function listCopilotLogs(fs: FsPort, stateDir: string, errors: string[]): Promise<TranscriptFile[]> {
  const logs: TranscriptFile[] = [];
  for (const { name, isDirectory } of await listFolder(fs, stateDir, errors)) {
    if (!isDirectory || !SESSION_FOLDER.test(name)) continue;
    const folder = fs.path.join(stateDir, name);
    const entries = await listFolder(fs, folder, errors);
    if (!entries.some((entry) => entry.isFile && entry.name === COPILOT_EVENTS_FILE)) continue;
    const filePath = fs.path.join(folder, COPILOT_EVENTS_FILE);
    logs.push({ filePath, sessionId: name.toLowerCase(), projectSlug: '', sidechain: false });
  }
  return logs;
}

function openLog(context: TranscriptFileContext): TranscriptLineReader {
  const { file, store } = context;
  const key = keyBelow(COPILOT_FILE_KV_PREFIX, file.filePath);
  let state: CopilotFileState | undefined;
  let changed = false;
  const load = (): CopilotFileState => {
    state ??= readCopilotFileState(store.kvGet(key)) ?? createCopilotFileState();
    return state;
  };
  return {
    parse(line) {
      changed = true;
      return parseCopilotEventLine(line, load());
    },
    // Also when the log has nothing new: a session can be renamed after its last event.
    async finish() {
      const change = await readWorkspaceChange(context, load().workspace);
      if (change === undefined) return [];
      changed = true;
      load().workspace = change.workspace;
      return change.lines;
    },
    commit() {
      if (changed) store.kvSet(key, load());
    },
  };
}

interface WorkspaceChange {
  readonly workspace: string;
  readonly lines: readonly ParsedLine[];
}

/** Compares the session's metadata file with the one that was read last. Nothing when there is nothing to take over. */
async function readWorkspaceChange(
  context: TranscriptFileContext,
  known: string | undefined,
): Promise<WorkspaceChange | undefined> {
  try {
    const signature = await workspaceSignature(context);
    if (signature !== undefined) {
      const lines = signature === known ? undefined : await readWorkspaceLines(context);
      return lines && { workspace: signature, lines };
    }
  } catch {
    // The next scan tries again; until then the session keeps its title.
    return undefined;
  }
  if (known === undefined || known === WORKSPACE_GONE) return undefined;
  // The file is rewritten as a whole, which can leave a moment without one. Only two scans in a row make it gone.
  if (known !== WORKSPACE_MISSING) return { workspace: WORKSPACE_MISSING, lines: [] };
  return { workspace: WORKSPACE_GONE, lines: [workspaceSnapshot({})] };
}

async function readWorkspaceLines(context: TranscriptFileContext): Promise<ParsedLine[] | undefined> {
  const text = (await context.fs.read(workspacePath(context), 0, WORKSPACE_MAX_BYTES)).toString('utf8');
  // Every such file names its id, so this one is still being written.
  if (!/^id:/m.test(text)) return undefined;
  const workspace = parseCopilotWorkspace(text);
  return workspace.unreadable ? [] : [workspaceSnapshot(workspace)];
}

function workspacePath({ file, fs }: TranscriptFileContext): string {
  return fs.path.join(fs.path.dirname(file.filePath), COPILOT_WORKSPACE_FILE);
}

/** Changes whenever the file does; undefined without a file. */
async function workspaceSignature(context: TranscriptFileContext): Promise<string | undefined> {
  const stat = await context.fs.stat(workspacePath(context));
  return stat?.isFile ? `${stat.size}:${Math.floor(stat.mtimeMs)}` : undefined;
}

/** Gives the lines after the seed what they need to know. What the metadata says now belongs to the skipped history. */
async function seedLog(context: TranscriptFileContext): Promise<void> {
  const { file, store, fs } = context;
  const state = createCopilotFileState();
  for (const line of await readHeadLines(fs, file.filePath, COPILOT_SEED_HEAD_BYTES))
    parseCopilotEventLine(line, state);
  state.workspace = await workspaceSignature(context);
  store.kvSet(keyBelow(COPILOT_FILE_KV_PREFIX, file.filePath), state);
}
