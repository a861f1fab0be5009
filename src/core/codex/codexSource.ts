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
import { type CodexFileState, createCodexFileState, readCodexFileState } from './codexFileState.js';
import { parseRolloutLine } from './rolloutLine.js';

export const CODEX_SESSION_KV_PREFIX = keptKey('codex.session.');
export const CODEX_TAIL_KV_PREFIX = droppedKey('codex.tail.');
export const CODEX_FILE_KV_PREFIX = droppedKey('codex.file.');
export const CODEX_DELETED_RANGES_KV_KEY = keptKey('codex.deletedRanges');

/** Holds the first line, which is about 25 KB long, and usually the first turn. */
export const CODEX_SEED_HEAD_BYTES = 64 * 1024;

const ROLLOUT_NAME = /^rollout-.+\.jsonl$/;
const SESSION_ID_IN_NAME = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}(?=\.jsonl$)/i;

export const CODEX_SOURCE: AgentTranscriptSource = {
  agent: 'codex',
  sessionKvPrefix: CODEX_SESSION_KV_PREFIX,
  tailKvPrefix: CODEX_TAIL_KV_PREFIX,
  fileKvPrefix: CODEX_FILE_KV_PREFIX,
  deletedRangesKvKey: CODEX_DELETED_RANGES_KV_KEY,
  listFiles: listCodexRollouts,
  openFile: openRollout,
  seedFile: seedRollout,
};

/** Lists `<year>/<month>/<day>/rollout-<start>-<session id>.jsonl` below the sessions folder. */
export async function listCodexRollouts(fs: FsPort, sessionsDir: string, errors: string[]): Promise<TranscriptFile[]> {
  let folders = [sessionsDir];
  for (const name of [/^\d{4}$/, /^\d{2}$/, /^\d{2}$/]) {
    const parents = folders;
    folders = [];
    for (const parent of parents) folders.push(...(await subfolders(fs, parent, name, errors)));
  }
  const rollouts: TranscriptFile[] = [];
  for (const folder of folders) {
    for (const entry of await listFolder(fs, folder, errors)) {
      if (!entry.isFile || !ROLLOUT_NAME.test(entry.name)) continue;
      rollouts.push({
        filePath: fs.path.join(folder, entry.name),
        sessionId: codexSessionIdFromFileName(entry.name),
        projectSlug: '',
        sidechain: false,
      });
    }
  }
  return rollouts;
}

async function subfolders(fs: FsPort, folder: string, name: RegExp, errors: string[]): Promise<string[]> {
  const entries = await listFolder(fs, folder, errors);
  return entries.filter((entry) => entry.isDirectory && name.test(entry.name)).map((e) => fs.path.join(folder, e.name));
}

/** A session that is resumed keeps its id, so its second rollout joins it. */
export function codexSessionIdFromFileName(fileName: string): string {
  const uuid = SESSION_ID_IN_NAME.exec(fileName)?.[0];
  return uuid?.toLowerCase() ?? fileName.replace(/^rollout-/, '').replace(/\.jsonl$/, '');
}

function openRollout({ file, store }: TranscriptFileContext): TranscriptLineReader {
  const key = keyBelow(CODEX_FILE_KV_PREFIX, file.filePath);
  // Read at the first line: a rollout with nothing new costs no query.
  let state: CodexFileState | undefined;
  return {
    parse(line) {
      state ??= readCodexFileState(store.kvGet(key)) ?? createCodexFileState();
      return parseRolloutLine(line, state);
    },
    commit() {
      if (state !== undefined) store.kvSet(key, state);
    },
  };
}

/** Gives the lines after the seed what they need to know, as far as the begin of the file tells it. */
async function seedRollout({ file, store, fs }: TranscriptFileContext): Promise<void> {
  const state = createCodexFileState();
  for (const line of await readHeadLines(fs, file.filePath, CODEX_SEED_HEAD_BYTES)) parseRolloutLine(line, state);
  // These two were true of the head and say nothing about the end of the file.
  store.kvSet(keyBelow(CODEX_FILE_KV_PREFIX, file.filePath), { ...state, turnOpening: false, lastTotal: undefined });
}
