import type { IpcAnswer } from '../../../../shared/bridge/status.js';
import { el } from '../../../shared/elements.js';
import { errorText } from '../../../shared/errorText.js';

/** Where a question to a machine stands. */
export type Outcome<Value> = 'running' | IpcAnswer<Value>;

/** A call that fails is a refusal too. */
export function answerOf<Value>(call: Promise<IpcAnswer<Value>>): Promise<IpcAnswer<Value>> {
  return call.catch((error: unknown) => ({ ok: false, message: errorText(error) }));
}

/** Nothing before the question and while it runs. */
export function showOutcome<Value>(
  outcome: Outcome<Value> | undefined,
  show: (value: Value) => HTMLElement[],
): HTMLElement[] {
  if (outcome === undefined || outcome === 'running') return [];
  return outcome.ok ? show(outcome.value) : [failureLine(outcome.message)];
}

export function failureLine(message: string): HTMLElement {
  const line = el('p', 'field-error is-selectable', message);
  line.role = 'alert';
  return line;
}
