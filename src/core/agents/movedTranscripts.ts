import { setImmediate as nextTurn } from 'node:timers/promises';
import { errorText } from '../../shared/base/text.js';
import type { SignalStore } from '../store/contract.js';
import { keyBelow } from '../store/kvKeys.js';
import type { LineTailer } from '../tail/lineTailer.js';
import type { AgentTranscriptSource, TranscriptFile } from './transcriptSource.js';

/** The first look at a file's position is a query, and a first scan meets thousands of files. */
const POSITIONS_PER_TURN = 500;

export interface MovedTranscriptsOptions {
  readonly store: SignalStore;
  readonly source: Pick<AgentTranscriptSource, 'fileKvPrefix'>;
  readonly tailer: LineTailer;
}

/**
 * Lets transcripts that turn up under a new path go on where they stopped under the old one. Positions are kept by
 * path and sessions by id, so all their tokens would be counted again. Answers the files that may be read; one that
 * could not be compared becomes a text in `errors` instead.
 */
export async function followMovedTranscripts(
  files: readonly TranscriptFile[],
  errors: string[],
  options: MovedTranscriptsOptions,
): Promise<readonly TranscriptFile[]> {
  const { tailer } = options;
  const unread: TranscriptFile[] = [];
  for (const [index, file] of files.entries()) {
    if (index % POSITIONS_PER_TURN === POSITIONS_PER_TURN - 1) await nextTurn();
    if (tailer.state(file.filePath) === null) unread.push(file);
  }
  if (unread.length === 0) return files;
  const unlisted = unlistedByName(tailer.knownPaths(), files);
  const failed = new Set<TranscriptFile>();
  for (const file of unread) {
    // Every agent has the session's id somewhere in the path.
    const sessionId = file.sessionId.toLowerCase();
    const namesakes = (unlisted.get(nameOf(file.filePath)) ?? []).filter((each) =>
      each.toLowerCase().includes(sessionId),
    );
    let formerPath: string | undefined;
    try {
      formerPath = await firstAlike(file.filePath, namesakes, tailer);
    } catch (error) {
      errors.push(`${file.filePath}: ${errorText(error)}`);
      failed.add(file);
    }
    if (formerPath !== undefined) move(formerPath, file.filePath, options);
  }
  return files.filter((file) => !failed.has(file));
}

/** Such a file need not be gone: its folder may have been copied, and the copy chosen in its place. */
function unlistedByName(knownPaths: readonly string[], files: readonly TranscriptFile[]): Map<string, string[]> {
  const listed = new Set(files.map(({ filePath }) => filePath));
  return Map.groupBy(
    knownPaths.filter((known) => !listed.has(known)),
    nameOf,
  );
}

/** The former path may be one of another system. */
function nameOf(filePath: string): string {
  return filePath.split(/[\\/]/).at(-1) ?? '';
}

async function firstAlike(filePath: string, known: readonly string[], tailer: LineTailer): Promise<string | undefined> {
  for (const knownPath of known) if (await tailer.beginsLike(filePath, knownPath)) return knownPath;
  return undefined;
}

function move(formerPath: string, filePath: string, { store, source, tailer }: MovedTranscriptsOptions): void {
  const { fileKvPrefix } = source;
  store.transaction(() => {
    tailer.move(formerPath, filePath);
    if (fileKvPrefix === undefined) return;
    const parserState = store.kvGet(fileKvPrefix + formerPath);
    if (parserState !== undefined) store.kvSet(keyBelow(fileKvPrefix, filePath), parserState);
    store.kvDelete(fileKvPrefix + formerPath);
  });
}
