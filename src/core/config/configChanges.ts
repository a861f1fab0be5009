import { isPlainObject } from '../../shared/model/validation.js';

/**
 * The payload of the settings form with the running `api` and `telemetry` sections: both are saved on their own, and
 * the form's copy may be older. Anything but an object is left to the validation that follows.
 */
export function keepRunningSettings(payload: unknown, running: { readonly api: unknown; readonly telemetry: unknown }) {
  return isPlainObject(payload) ? { ...payload, api: running.api, telemetry: running.telemetry } : payload;
}
