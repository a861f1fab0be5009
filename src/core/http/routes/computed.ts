import { errorCode } from '../../fs/fsPort.js';
import { COMPUTATION_TIMEOUT } from '../../worker/rangeContextPool.js';
import type { Parsed } from '../queryParameters.js';
import { errorResult } from '../routeResult.js';

/** The result of a computation, or the answer for one that took too long. */
export async function computed<T>(computation: Promise<T>, advice: string): Promise<Parsed<T>> {
  try {
    return { ok: true, value: await computation };
  } catch (error) {
    if (errorCode(error) !== COMPUTATION_TIMEOUT) throw error;
    const headers = { 'Retry-After': '5' };
    const message = `The computation took too long; ${advice}.`;
    return { ok: false, refusal: errorResult(503, COMPUTATION_TIMEOUT, message, { headers }) };
  }
}
