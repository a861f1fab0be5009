import { SIGNAL_TYPES } from '../../../shared/model/signals.js';
import { signalsDocument } from '../documents.js';
import { parseNames, parseRange } from '../queryParameters.js';
import type { RouteResult } from '../routeResult.js';
import type { RouteSources } from '../routerDeps.js';
import { readRows } from '../rowCap.js';

const TYPES = {
  parameter: 'types',
  names: SIGNAL_TYPES,
  errorCode: 'invalid_types',
  unknownName: 'types contains an unknown signal type.',
  noName: 'types must name at least one signal type.',
};

/** The recorded signals of a range, of all machines. */
export function signalsRoute(query: URLSearchParams, { store, info }: RouteSources): RouteResult {
  const range = parseRange(query);
  if (!range.ok) return range.refusal;
  const types = parseNames(query, TYPES);
  if (!types.ok) return types.refusal;
  const rows = readRows(store, range.value, types.value ?? undefined);
  return rows.ok ? { status: 200, body: signalsDocument(info(), rows.value) } : rows.refusal;
}
