/** A line of a transcript can hold several pictures. */
export const DEFAULT_MAX_LINE_BYTES = 64 * 1024 * 1024;

const LINE_FEED = 0x0a;
const CARRIAGE_RETURN = 0x0d;

/** Cuts chunks into lines at the line feed, which never occurs inside a longer UTF-8 character. */
export class LineSplitter {
  readonly start: number;
  /** Where in the file the next chunk begins. */
  position: number;
  /** Just after the last complete line. */
  consumed: number;
  lines = 0;
  /** The unfinished line. Joined only once it ends: joining it at every chunk would make a long line quadratic. */
  #pieces: Buffer[] = [];

  constructor(
    start: number,
    private readonly maxLineBytes: number,
    private readonly onLine: (line: string) => void,
  ) {
    this.start = start;
    this.position = start;
    this.consumed = start;
  }

  push(chunk: Buffer): void {
    let from = 0;
    for (let end = chunk.indexOf(LINE_FEED); end !== -1; end = chunk.indexOf(LINE_FEED, from)) {
      this.#finishLine(chunk.subarray(from, end));
      from = end + 1;
      this.consumed = this.position + from;
    }
    // The rest of a chunk is copied, so that a few bytes do not keep all of it in memory.
    const isFull = this.position - this.consumed >= this.maxLineBytes;
    if (from < chunk.length && !isFull) this.#pieces.push(from === 0 ? chunk : Buffer.from(chunk.subarray(from)));
    this.position += chunk.length;
  }

  #finishLine(end: Buffer): void {
    const line = this.#pieces.length > 0 ? Buffer.concat([...this.#pieces, end]) : end;
    this.#pieces = [];
    const length = line.at(-1) === CARRIAGE_RETURN ? line.length - 1 : line.length;
    if (length === 0) return;
    this.onLine(line.toString('utf8', 0, Math.min(length, this.maxLineBytes)));
    this.lines += 1;
  }
}
