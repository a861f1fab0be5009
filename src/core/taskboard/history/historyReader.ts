import { parseJsonRecord } from '../../agents/parseHelpers.js';
import { type FsPort, type FsStat, isMissing } from '../../fs/fsPort.js';
import { DEFAULT_MAX_LINE_BYTES, LineSplitter } from '../../tail/lineSplitter.js';
import type { AgentProcess, HistoryParser, SessionHistory } from './sessionHistory.js';

/** Parsed in a few milliseconds; between two chunks the recording has its turn. */
const CHUNK_BYTES = 1024 * 1024;

export type FileVersion = Pick<FsStat, 'size' | 'mtimeMs'>;

interface FileState {
  /** The file as it was when it was last read to its end, or when its parser failed. */
  version: FileVersion | null;
  /** Just after the last line that the parser has seen. */
  offset: number;
  readonly parser: HistoryParser;
  /** Of the parser, which is then of no use: it has taken part of a record. */
  failure?: Error;
}

/** Feeds each session file to a parser of its own, every byte once. Two reads of one file must not overlap. */
export class HistoryReader {
  readonly #files = new Map<string, FileState>();

  constructor(
    private readonly makeParser: () => HistoryParser,
    private readonly fs: FsPort,
  ) {}

  /** `listed` is the file as a listing has just seen it, which spares an unchanged file a second look. */
  async read(
    file: string,
    nowMs: number,
    listed?: FileVersion,
    living?: AgentProcess,
  ): Promise<SessionHistory | 'gone' | Error> {
    if (!listed || !isSameVersion(listed, this.#files.get(file)?.version)) {
      try {
        const stat = await this.fs.stat(file);
        if (stat === null) return this.#gone(file);
        // Opening a pipe would never return.
        if (!stat.isFile) return new Error('not a regular file');
        await this.#catchUp(file, stat);
      } catch (error) {
        return isMissing(error) ? this.#gone(file) : asError(error);
      }
    }
    const state = this.#files.get(file);
    if (!state?.version) return new Error('not read to its end');
    return state.failure ?? state.parser.result(nowMs, state.version.mtimeMs, living);
  }

  /** Forgets every other file. */
  retain(keep: ReadonlySet<string>): void {
    for (const file of this.#files.keys()) {
      if (!keep.has(file)) this.#files.delete(file);
    }
  }

  #gone(file: string): 'gone' {
    this.#files.delete(file);
    return 'gone';
  }

  /** After a read that fails, the next one goes on behind the last line that arrived. */
  async #catchUp(file: string, version: FileVersion): Promise<void> {
    const known = this.#files.get(file);
    if (isSameVersion(version, known?.version)) return;
    const goesOn = known && !known.failure && version.size >= known.offset;
    const state: FileState = goesOn ? known : { version: null, offset: 0, parser: this.makeParser() };
    this.#files.set(file, state);

    const splitter = new LineSplitter(state.offset, DEFAULT_MAX_LINE_BYTES, (line) => {
      const record = parseJsonRecord(line.trim());
      if (record) state.parser.record(record, version.mtimeMs);
    });
    while (!state.failure && splitter.position < version.size) {
      const chunk = await this.fs.read(
        file,
        splitter.position,
        Math.min(CHUNK_BYTES, version.size - splitter.position),
      );
      if (chunk.length === 0) throw new Error('the file shrank while it was read');
      try {
        splitter.push(chunk);
      } catch (error) {
        // The same bytes would fail again: the file counts as unreadable until it has changed.
        state.failure = asError(error);
      }
      state.offset = splitter.consumed;
    }
    state.version = version;
  }
}

function asError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}

export function isSameVersion(a: FileVersion, b: FileVersion | null | undefined): boolean {
  return a.size === b?.size && a.mtimeMs === b.mtimeMs;
}
