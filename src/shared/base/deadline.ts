export class DeadlineError extends Error {
  override readonly name = 'DeadlineError';
  readonly code = 'ETIMEDOUT';
}

/** What the work answers, or a `DeadlineError` when it takes longer. The work itself goes on: nothing can end it. */
export async function withDeadline<T>(work: Promise<T>, limitMs: number): Promise<T> {
  if (await endsWithin(work, limitMs)) return work;
  throw new DeadlineError(`no answer within ${limitMs} ms`);
}

/** Waits for work, but no longer than that: false while it still goes on. Rejects when it fails in time. */
export function endsWithin(work: Promise<unknown>, limitMs: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => resolve(false), limitMs);
    work.then(() => resolve(true), reject).finally(() => clearTimeout(timer));
  });
}
