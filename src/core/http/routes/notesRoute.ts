import { notesDocument } from '../documents.js';
import { parseRange } from '../queryParameters.js';
import { errorResult, type RouteResult } from '../routeResult.js';
import type { RouteSources } from '../routerDeps.js';
import { MAX_ITEMS, tooManyItems } from '../rowCap.js';
import { runningNoteId } from '../topicBlocksInput.js';

/** The user's notes that begin in a range. */
export function notesRoute(query: URLSearchParams, { notes, info, clock }: RouteSources): RouteResult {
  if (notes === undefined) return errorResult(404, 'not_found', 'This tracker keeps no notes.');
  const range = parseRange(query);
  if (!range.ok) return range.refusal;
  const found = notes.notesBetween(range.value.fromMs, range.value.toMs);
  const extra = found[MAX_ITEMS];
  if (extra !== undefined) return tooManyItems('notes', extra.time);
  return { status: 200, body: notesDocument(info(), found, runningNoteId(notes, clock.now())) };
}
