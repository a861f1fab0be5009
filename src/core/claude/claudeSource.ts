import { errorText } from '../../shared/base/text.js';
import {
  type AgentTranscriptSource,
  listFolder,
  type SubagentFolderListing,
  type TranscriptFile,
  type TranscriptLineReader,
  type TranscriptListingCache,
} from '../agents/transcriptSource.js';
import { type FsDirEntry, type FsPort, isMissing } from '../fs/fsPort.js';
import { droppedKey, keptKey } from '../store/kvKeys.js';
import { parseTranscriptLine } from './transcriptLine.js';

export const SESSION_KV_PREFIX = keptKey('claude.session.');
export const TAIL_KV_PREFIX = droppedKey('claude.tail.');
export const DELETED_RANGES_KV_KEY = keptKey('claude.deletedRanges');

/** One for every file and scan: a line is understood without the ones before it. */
const CLAUDE_LINE_READER: TranscriptLineReader = { parse: parseTranscriptLine, commit: () => {} };

export const CLAUDE_SOURCE: AgentTranscriptSource = {
  agent: 'claude-code',
  sessionKvPrefix: SESSION_KV_PREFIX,
  tailKvPrefix: TAIL_KV_PREFIX,
  deletedRangesKvKey: DELETED_RANGES_KV_KEY,
  hasLineIds: true,
  listFiles: listClaudeTranscripts,
  openFile: () => CLAUDE_LINE_READER,
};

/**
 * Lists the transcripts below the projects folder, in the order of the listings:
 *
 *     <project slug>/<session id>.jsonl                                    the session's own transcript
 *     <project slug>/<session id>/subagents/*.jsonl                        its subagents' runs
 *     <project slug>/<session id>/subagents/workflows/<run>/agent-*.jsonl  those that a workflow started
 */
export async function listClaudeTranscripts(
  fs: FsPort,
  projectsDir: string,
  errors: string[],
  cache?: TranscriptListingCache,
): Promise<TranscriptFile[]> {
  const transcripts: TranscriptFile[] = [];
  const subagentFolders = new Map<string, SubagentFolderListing>();
  const list = async (folder: string) => {
    const listing = await subagentListing(fs, folder, errors, cache);
    if (listing !== undefined) subagentFolders.set(folder, listing);
    return listing;
  };
  for (const project of await listFolder(fs, projectsDir, errors)) {
    if (!project.isDirectory) continue;
    const projectSlug = project.name;
    const projectDir = fs.path.join(projectsDir, projectSlug);
    for (const entry of await listFolder(fs, projectDir, errors)) {
      const entryPath = fs.path.join(projectDir, entry.name);
      if (isTranscript(entry)) {
        const sessionId = entry.name.slice(0, -'.jsonl'.length);
        transcripts.push({ filePath: entryPath, sessionId, projectSlug, sidechain: false });
      }
      if (!entry.isDirectory) continue;
      for (const filePath of await subagentPaths(fs, fs.path.join(entryPath, 'subagents'), list)) {
        transcripts.push({ filePath, sessionId: entry.name, projectSlug, sidechain: true });
      }
    }
  }
  if (cache !== undefined) cache.subagentFolders = subagentFolders;
  return transcripts;
}

async function subagentPaths(
  fs: FsPort,
  folder: string,
  list: (folder: string) => Promise<SubagentFolderListing | undefined>,
): Promise<string[]> {
  const listing = await list(folder);
  const paths = listing?.names.map((name) => fs.path.join(folder, name)) ?? [];
  if (!listing?.folderNames.includes('workflows')) return paths;
  const workflows = fs.path.join(folder, 'workflows');
  for (const run of (await list(workflows))?.folderNames ?? []) {
    for (const name of (await list(fs.path.join(workflows, run)))?.names ?? []) {
      if (name.startsWith('agent-')) paths.push(fs.path.join(workflows, run, name));
    }
  }
  return paths;
}

/** Most sessions never ran a subagent: a missing folder is no error. */
async function subagentListing(
  fs: FsPort,
  folder: string,
  errors: string[],
  cache: TranscriptListingCache | undefined,
): Promise<SubagentFolderListing | undefined> {
  try {
    if (cache === undefined) return await readSubagentFolder(fs, folder, 0);
    return await listSubagentFolder(fs, folder, cache.subagentFolders?.get(folder));
  } catch (error) {
    if (!isMissing(error)) errors.push(`${folder}: ${errorText(error)}`);
    return undefined;
  }
}

/** Lists the folder only when its time changed. Answers nothing when there is no such folder. */
async function listSubagentFolder(
  fs: FsPort,
  folder: string,
  previous?: SubagentFolderListing,
): Promise<SubagentFolderListing | undefined> {
  const stat = await fs.stat(folder);
  if (!stat?.isDirectory) return undefined;
  const isSameTime = previous?.mtimeMs === stat.mtimeMs;
  if (isSameTime && previous.confirmed) return previous;
  const listing = await readSubagentFolder(fs, folder, stat.mtimeMs);
  // A file made right after a listing can leave the folder's time as it was, which has a resolution of up to a second.
  // The second listing comes a whole scan later.
  return { ...listing, confirmed: isSameTime };
}

async function readSubagentFolder(fs: FsPort, folder: string, mtimeMs: number): Promise<SubagentFolderListing> {
  const entries = await fs.readdir(folder);
  const names = entries.filter(isTranscript).map(({ name }) => name);
  const folderNames = entries.filter(({ isDirectory }) => isDirectory).map(({ name }) => name);
  return { mtimeMs, confirmed: false, names, folderNames };
}

function isTranscript(entry: FsDirEntry): boolean {
  return entry.isFile && entry.name.endsWith('.jsonl');
}
