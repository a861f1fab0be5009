import type { ShellResponse } from '../../core/remote/connection.js';
import { shQuote } from '../../core/remote/scripts/quoting.js';

// Many requests share one shell. The answer of each is what its script printed, followed by a frame:
//
//     RS <nonce> <exit status> <standard error as base64> RS LF

export const MAX_STDERR_BYTES = 4000;

/** Between the marker and the closing separator: the status, the standard error and some slack. */
const LONGEST_FRAME_BYTES = 16 + Math.ceil(MAX_STDERR_BYTES / 3) * 4 + 8;
const SEPARATOR = 0x1e;
const LINE_FEED = 0x0a;

export type FrameResult =
  | { readonly state: 'pending' }
  | { readonly state: 'done'; readonly response: ShellResponse }
  | { readonly state: 'invalid'; readonly reason: 'unterminated frame' | 'malformed frame' };

const PENDING: FrameResult = { state: 'pending' };

/** The script runs in a subshell without input: whatever it does, the shell and the next requests stay untouched. */
export function buildFramedRequest(script: string, nonce: string): string {
  if (!/^[0-9a-f]{8,64}$/.test(nonce)) throw new Error('Invalid request nonce.');
  // All three redirections belong to the subshell, in this order. Split over a group, dash captures the output too.
  const run = `{ __e=$( (eval ${shQuote(script)}) </dev/null 2>&1 1>&3 ); __rc=$?; } 3>&1`;
  const errors = `"$(printf '%s' "$__e" | head -c ${MAX_STDERR_BYTES} | base64 -w0)"`;
  return `${run}; printf '\\036%s %d %s\\036\\n' '${nonce}' "$__rc" ${errors}\n`;
}

interface Answer {
  readonly marker: Buffer;
  readonly chunks: Buffer[];
  length: number;
  /** Until the marker is found, the last bytes, in which it may have begun. Then everything behind it. */
  tail: Buffer;
  /** Null until the marker is found. */
  outputLength: number | null;
}

/** Finds the answer of one request after the other in what a shell prints. Looks at each byte once. */
export class FrameReader {
  #answer: Answer | null = null;
  /** The line end of the last frame is still on its way. */
  #awaitsTrailer = false;

  /** The bytes that came for the request so far. */
  get length(): number {
    return this.#answer?.length ?? 0;
  }

  begin(nonce: string): void {
    const marker = Buffer.from(`\x1e${nonce} `, 'latin1');
    this.#answer = { marker, chunks: [], length: 0, tail: Buffer.alloc(0), outputLength: null };
  }

  /** Bytes that belong to no request are dropped. */
  push(received: Buffer): FrameResult {
    if (received.length === 0) return PENDING;
    const chunk = this.#awaitsTrailer && received[0] === LINE_FEED ? received.subarray(1) : received;
    this.#awaitsTrailer = false;
    const answer = this.#answer;
    if (answer === null) return PENDING;
    answer.chunks.push(chunk);
    answer.length += chunk.length;
    answer.tail = Buffer.concat([answer.tail, chunk]);
    answer.outputLength ??= findMarker(answer);
    return answer.outputLength === null ? PENDING : this.#readFrame(answer, answer.outputLength);
  }

  end(): void {
    this.#answer = null;
  }

  #readFrame({ chunks, tail }: Answer, outputLength: number): FrameResult {
    const end = tail.indexOf(SEPARATOR);
    if (end === -1)
      return tail.length > LONGEST_FRAME_BYTES ? { state: 'invalid', reason: 'unterminated frame' } : PENDING;
    const [, status, errors = ''] = /^(\d{1,3}) ([A-Za-z0-9+/]*={0,2})$/.exec(tail.toString('latin1', 0, end)) ?? [];
    if (status === undefined) return { state: 'invalid', reason: 'malformed frame' };
    this.#awaitsTrailer = end === tail.length - 1;
    this.end();
    const stderr = Buffer.from(errors, 'base64').toString('utf8');
    return {
      state: 'done',
      response: { stdout: Buffer.concat(chunks, outputLength), stderr, exitCode: Number(status) },
    };
  }
}

/** Answers how many bytes lie before the marker, and leaves in the tail what the next look needs. */
function findMarker(answer: Answer): number | null {
  const { marker, tail, length } = answer;
  const at = tail.indexOf(marker);
  answer.tail = tail.subarray(at === -1 ? 1 - marker.length : at + marker.length);
  return at === -1 ? null : length - tail.length + at;
}
