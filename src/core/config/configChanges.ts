import { isPlainObject } from '../../shared/model/validation.js';

/** Runs asynchronous steps strictly one after the other; a failure reaches the caller of its own step only. */
export type SerialQueue = <T>(step: () => Promise<T>) => Promise<T>;

/**
 * The queue for changes of the configuration. A change takes effect only at the end of a restart of the runtime; one
 * that began meanwhile would merge into the outdated configuration and save it over the newer file.
 */
export function createSerialQueue(): SerialQueue {
  let previous: Promise<unknown> = Promise.resolve();
  return (step) => {
    const result = previous.then(step);
    // The next step starts whatever became of this one.
    previous = result.catch(() => undefined);
    return result;
  };
}

/**
 * The payload of the settings form with the running `api` and `telemetry` sections: both are saved on their own, and
 * the form's copy may be older. Anything but an object is left to the validation that follows.
 */
export function keepRunningSettings(payload: unknown, running: { readonly api: unknown; readonly telemetry: unknown }) {
  return isPlainObject(payload) ? { ...payload, api: running.api, telemetry: running.telemetry } : payload;
}
