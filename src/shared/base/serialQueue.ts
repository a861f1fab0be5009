/** Runs asynchronous steps strictly one after the other; a failure reaches the caller of its own step only. */
export type SerialQueue = <T>(step: () => Promise<T>) => Promise<T>;

export function createSerialQueue(): SerialQueue {
  let previous: Promise<unknown> = Promise.resolve();
  return (step) => {
    const result = previous.then(step);
    // The next step starts whatever became of this one.
    previous = result.catch(() => undefined);
    return result;
  };
}
