import { startOfNextLocalDay } from '../../../shared/attribution/localDays.js';
import type { TopicHistoryCache } from '../../worker/topicHistory.js';
import { topicBlocksDocument } from '../documents.js';
import { parseRange } from '../queryParameters.js';
import { errorResult, type RouteResult } from '../routeResult.js';
import type { RouteSources } from '../routerDeps.js';
import { tooManyItems } from '../rowCap.js';
import { readTopicBlocksInput } from '../topicBlocksInput.js';
import { computed } from './computed.js';

/** What a local day, or a part of it, was about, with the reasons. */
export async function topicBlocksRoute(
  query: URLSearchParams,
  sources: RouteSources,
  history: TopicHistoryCache,
): Promise<RouteResult> {
  const range = parseRange(query);
  if (!range.ok) return range.refusal;
  const { fromMs, toMs } = range.value;
  if (toMs > startOfNextLocalDay(fromMs)) {
    const message =
      'The range of /topic-blocks has to lie inside one local day: from its midnight to the next one at most.';
    return errorResult(400, 'invalid_range', message);
  }
  const read = await readTopicBlocksInput(sources, history, range.value, sources.clock.now());
  // The rows begin an hour before midnight, the client's range does not.
  if (!read.ok) return tooManyItems('signals', Math.max(fromMs, read.overflowMs));
  const result = await computed(sources.computeTopicBlocks(read.input), 'try again in a moment');
  if (!result.ok) return result.refusal;
  return { status: 200, body: topicBlocksDocument(sources.info(), fromMs, toMs, result.value) };
}
