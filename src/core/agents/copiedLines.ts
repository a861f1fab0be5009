import type { SessionState } from '../../shared/agents/session.js';
import { type DeletedRange, isDeletedAt } from './deletedRanges.js';
import { addMark, beginMarks, isUnmarkedAt, lineMark, marksOfHour } from './lineMarks.js';
import type { ParsedLine } from './parsedLine.js';
import { isRealUserPrompt } from './sessionAccumulator.js';
import type { TranscriptFile } from './transcriptSource.js';
import { usageHourKey } from './usageHours.js';

/** Answers a line as its session is to count it, and marks it in that session's state. */
export type LineSieve = (line: ParsedLine, state: SessionState) => ParsedLine;

/**
 * Finds the lines that a fork repeats of its origin. Nothing in a copy need say that it is one, so a line belongs to
 * the session that counted it first. All that lasts are the marks in the states: they are stored with the read
 * positions, and go with their session.
 */
export class CopiedLines {
  /** The session of each mark, for the hours that were asked for. */
  readonly #ownersByHour = new Map<string, Map<string, string>>();
  #deletedRanges: readonly DeletedRange[] | undefined;
  #stored: readonly Readonly<SessionState>[] | undefined;
  #unmarked: readonly Readonly<SessionState>[] | undefined;

  constructor(
    private readonly known: {
      storedStates(): readonly Readonly<SessionState>[];
      /** Those that got lines which are not stored yet. */
      openStates(): readonly Readonly<SessionState>[];
      deletedRanges(): readonly DeletedRange[];
    },
  ) {}

  /** Needed whenever a state was stored, dropped or set back. */
  forget(): void {
    this.#ownersByHour.clear();
    this.#stored = undefined;
    this.#unmarked = undefined;
  }

  /** For one read of one file. */
  sieveFor(file: TranscriptFile, isFirstRead: boolean): LineSieve {
    const isUnmarkedCopy = isFirstRead ? unmarkedCopyTest(file, () => this.#unmarkedStates()) : () => false;
    let copiedResponse: string | undefined;
    return (line, state) => {
      const { lineId, messageId, timestampMs: atMs, usage } = line;
      if (atMs === undefined) return line;
      // Its time is erased when the state is stored. Usage that was folded into an hour could not be.
      if (this.#isDeleted(atMs)) return { ...line, usage: undefined };
      if (lineId === undefined || ((file.sidechain || line.isSidechain) && usage === undefined)) return line;
      beginMarks(state);
      const hourKey = usageHourKey(atMs);
      const owners = this.#ownersOf(hourKey);
      const isOfOther = (mark: string) => (owners.get(mark) ?? file.sessionId) !== file.sessionId;
      const fullMark = lineMark(lineId, atMs);
      // A copy of a response from before a compaction has lost its tokens. It must not stand for the original.
      const mark = usage?.input === 0 && usage.output === 0 ? lineMark(`${lineId} without tokens`, atMs) : fullMark;
      // Every line of a response tells its usage, and a copy may end between them.
      const isRestOfCopy = messageId !== undefined && messageId === copiedResponse;
      if (isRestOfCopy || isOfOther(mark) || isOfOther(fullMark) || isUnmarkedCopy(line, atMs)) {
        copiedResponse = messageId ?? copiedResponse;
        return { ...line, isCopy: true };
      }
      owners.set(mark, file.sessionId);
      addMark(state, hourKey, mark);
      return line;
    };
  }

  #isDeleted(atMs: number): boolean {
    this.#deletedRanges ??= this.known.deletedRanges();
    return isDeletedAt(this.#deletedRanges, atMs);
  }

  #ownersOf(hourKey: string): Map<string, string> {
    let owners = this.#ownersByHour.get(hourKey);
    if (owners === undefined) {
      owners = new Map();
      for (const state of this.#storedStates().concat(this.known.openStates())) {
        for (const mark of marksOfHour(state, hourKey)) owners.set(mark, state.sessionId);
      }
      this.#ownersByHour.set(hourKey, owners);
    }
    return owners;
  }

  #unmarkedStates(): readonly Readonly<SessionState>[] {
    this.#unmarked ??= this.#storedStates().filter((state) => isUnmarkedAt(state, 0));
    return this.#unmarked;
  }

  #storedStates(): readonly Readonly<SessionState>[] {
    this.#stored ??= this.known.storedStates();
    return this.#stored;
  }
}

/**
 * Tells the copies of lines that were counted without a mark. A subagent's line names the session it was written for.
 * Of the others only the second is known, which sessions that run side by side share too: it tells a copy only as long
 * as the file has had no line of its own.
 */
function unmarkedCopyTest(
  file: TranscriptFile,
  states: () => readonly Readonly<SessionState>[],
): (line: ParsedLine, atMs: number) => boolean {
  let origin: Readonly<SessionState> | undefined;
  let hasOwnLine = false;
  return (line, atMs) => {
    const isSidechain = file.sidechain || line.isSidechain;
    if (isSidechain ? (line.sessionId ?? file.sessionId) === file.sessionId : hasOwnLine) return false;
    const secondMs = Math.floor(atMs / 1000) * 1000;
    const times = isRealUserPrompt(line) ? 'promptTimes' : 'messageTimes';
    const hasCounted = (state: Readonly<SessionState>) =>
      isUnmarkedAt(state, secondMs) &&
      state.sessionId !== file.sessionId &&
      (isSidechain ? state.sessionId === line.sessionId : state[times].includes(secondMs));
    if (origin === undefined || !hasCounted(origin)) origin = states().find(hasCounted);
    hasOwnLine ||= !isSidechain && origin === undefined;
    return origin !== undefined;
  };
}
