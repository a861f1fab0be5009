/** A half-open stretch of time. */
export interface Span {
  readonly beginMs: number;
  readonly endMs: number;
}

/**
 * The time covered by any of the spans, in the normal form that every function here answers in: sorted, without
 * overlaps, touching spans joined, nothing empty or endless.
 */
export function unionSpans(spans: readonly Span[]): Span[] {
  const sorted = spans
    .filter(({ beginMs, endMs }) => Number.isFinite(beginMs) && Number.isFinite(endMs) && endMs > beginMs)
    .sort((a, b) => a.beginMs - b.beginMs);
  const union: { beginMs: number; endMs: number }[] = [];
  for (const { beginMs, endMs } of sorted) {
    const last = union.at(-1);
    if (last !== undefined && beginMs <= last.endMs) last.endMs = Math.max(last.endMs, endMs);
    else union.push({ beginMs, endMs });
  }
  return union;
}

/** The time of the spans that no hole covers. */
export function subtractSpans(spans: readonly Span[], holes: readonly Span[]): Span[] {
  const gaps: Span[] = [];
  let cursor = Number.NEGATIVE_INFINITY;
  for (const hole of unionSpans(holes)) {
    gaps.push({ beginMs: cursor, endMs: hole.beginMs });
    cursor = hole.endMs;
  }
  gaps.push({ beginMs: cursor, endMs: Number.POSITIVE_INFINITY });
  return commonParts(unionSpans(spans), gaps);
}

/** The time that both lists cover. */
export function intersectSpans(first: readonly Span[], second: readonly Span[]): Span[] {
  return commonParts(unionSpans(first), unionSpans(second));
}

/** The spans cut to a range. */
export function clipSpans(spans: readonly Span[], fromMs: number, toMs: number): Span[] {
  return intersectSpans(spans, [{ beginMs: fromMs, endMs: toMs }]);
}

/** How much time the spans cover together, overlaps counted once. */
export function spansDuration(spans: readonly Span[]): number {
  return unionSpans(spans).reduce((sum, { beginMs, endMs }) => sum + endMs - beginMs, 0);
}

/** The intersection of two sorted lists without overlaps. */
function commonParts(first: readonly Span[], second: readonly Span[]): Span[] {
  const common: Span[] = [];
  let i = 0;
  let j = 0;
  for (;;) {
    const a = first[i];
    const b = second[j];
    if (a === undefined || b === undefined) return common;
    const beginMs = Math.max(a.beginMs, b.beginMs);
    const endMs = Math.min(a.endMs, b.endMs);
    if (endMs > beginMs) common.push({ beginMs, endMs });
    if (a.endMs <= b.endMs) i += 1;
    else j += 1;
  }
}
