import { errorText } from '../../shared/base/text.js';
import type { AgentKind } from '../../shared/model/signals.js';
import { type FsDirEntry, type FsPort, isMissing } from '../fs/fsPort.js';
import type { SignalStore } from '../store/contract.js';
import type { KvKey } from '../store/kvKeys.js';
import type { ParsedLine } from './parsedLine.js';

/** What differs between the agents; the collector does everything else. */
export interface AgentTranscriptSource {
  /** Written into every session and block. */
  readonly agent: AgentKind;
  /** Key prefix of the session states; the session id follows. */
  readonly sessionKvPrefix: KvKey;
  /** Key prefix of the read positions; the file's path follows. */
  readonly tailKvPrefix: KvKey;
  readonly deletedRangesKvKey: KvKey;
  /** Its lines can be found again in a fork, which takes a look at all sessions. */
  readonly hasLineIds?: boolean;
  /** Key prefix of what the parser has to know of each file's earlier lines; the file's path follows. */
  readonly fileKvPrefix?: KvKey;
  /** Lists the transcripts below the folder. A folder that cannot be listed becomes a text in `errors`. */
  listFiles(
    fs: FsPort,
    dir: string,
    errors: string[],
    listingCache: TranscriptListingCache,
  ): Promise<readonly TranscriptFile[]>;
  /** The parser of one file for one scan. */
  openFile(context: TranscriptFileContext): TranscriptLineReader;
  /** Rebuilds the parser state of a file whose lines up to now will never be parsed. */
  seedFile?(context: TranscriptFileContext): Promise<void>;
}

export interface TranscriptFile {
  readonly filePath: string;
  /** Decided by where the file lies, never by its lines. */
  readonly sessionId: string;
  /** Name of Claude Code's project folder; empty for the other agents. */
  readonly projectSlug: string;
  /** The whole file is a subagent's conversation. */
  readonly sidechain: boolean;
}

export interface TranscriptFileContext {
  readonly file: TranscriptFile;
  readonly store: SignalStore;
  readonly fs: FsPort;
}

export interface TranscriptLineReader {
  /** Answers nothing for a line that is not used. Never throws for a line's sake. */
  parse(line: string): ParsedLine | undefined;
  /** Runs after every read that succeeded; answers lines from outside the transcript. */
  finish?(): Promise<readonly ParsedLine[]>;
  /** Stores the parser state. Runs in the transaction that stores the read position, so that both describe one byte. */
  commit(): void;
}

/** What a source may keep between two listings. Lives as long as the collector that hands it over. */
export interface TranscriptListingCache {
  subagentFolders?: ReadonlyMap<string, SubagentFolderListing>;
}

export interface SubagentFolderListing {
  readonly mtimeMs: number;
  /** The folder was listed a second time at the same `mtimeMs`. */
  readonly confirmed: boolean;
  readonly names: readonly string[];
  readonly folderNames: readonly string[];
}

/** The entries of a folder. A missing one has none; any other failure becomes a text and the listing goes on. */
export async function listFolder(fs: FsPort, dir: string, errors: string[]): Promise<readonly FsDirEntry[]> {
  try {
    return await fs.readdir(dir);
  } catch (error) {
    if (!isMissing(error)) errors.push(`${dir}: ${errorText(error)}`);
    return [];
  }
}

/** The complete lines among a file's first bytes, as the tailer would hand them out. */
export async function readHeadLines(fs: FsPort, filePath: string, maxBytes: number): Promise<string[]> {
  const head = await fs.read(filePath, 0, maxBytes);
  return head
    .subarray(0, head.lastIndexOf(0x0a) + 1)
    .toString('utf8')
    .split(/\r?\n/)
    .filter((line) => line !== '');
}
