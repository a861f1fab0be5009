import type { z } from 'zod';
import { BLOCK_KINDS, SWITCH_KINDS } from './format.js';
import type { Finding, Place } from './problems.js';

type Issue = z.core.$ZodIssue;

/** What the validator has against the value of a file, in the words of those who edit it. */
export function* shapeFindings(issues: readonly Issue[], raw: unknown, below: Place = []): Generator<Finding> {
  for (const issue of issues) {
    const place = [...below, ...issue.path];
    const meant = issue.code === 'invalid_union' ? issue.errors.find(fitsInType) : undefined;
    if (meant === undefined) yield findingOf(issue, place, valueAt(raw, place));
    else yield* shapeFindings(meant, raw, place);
  }
}

/** Of the forms that a field may have, the one whose faults all lie inside it is the one that its writer meant. */
function fitsInType(issues: readonly Issue[]): boolean {
  return issues.every(({ code, path }) => path.length > 0 || code === 'unrecognized_keys');
}

function findingOf(issue: Issue, place: Place, value: unknown): Finding {
  if (issue.code === 'unrecognized_keys') {
    return [place, `unknown field ${issue.keys.map((key) => `"${key}"`).join(', ')} (a typo?)`];
  }
  if (issue.code === 'invalid_union' && place.at(-1) === 'kind') {
    const kinds = place.includes('between') ? SWITCH_KINDS : BLOCK_KINDS;
    const fault = value === undefined ? 'missing "kind"' : `unknown kind ${JSON.stringify(value)}`;
    return [place.slice(0, -1), `${fault}; expected one of ${kinds.join(', ')}`];
  }
  if (issue.code === 'invalid_type' && value === undefined) return [place, 'required field is missing'];
  if (issue.code === 'invalid_key') return [place, issue.issues[0]?.message ?? issue.message];
  return [place, issue.message];
}

function valueAt(raw: unknown, place: Place): unknown {
  return place.reduce<unknown>(
    (value, step) => (typeof value === 'object' && value !== null ? Reflect.get(value, step) : undefined),
    raw,
  );
}
