import { brokenAnswer } from '../../core/providers/brokenAnswer.js';
import type { ActiveWindowInfo } from '../../core/providers/ports.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { parseHelperAnswer } from '../helpers.js';

export interface WindowQueryOptions {
  /** macOS: refuse to answer without the Screen Recording permission, instead of answering without titles. */
  readonly screenRecordingPermission: boolean;
}

/** Asks the platform for the window in front; null when there is none. */
export type WindowQuery = (options?: WindowQueryOptions) => Promise<ActiveWindowInfo | null>;

/**
 * The window in the answer of a helper program, null when none is in front. Fields of the wrong kind count as unknown,
 * but an answer without a window at all is a broken one and no empty desktop.
 */
export function parseWindow(helper: string, text: string): ActiveWindowInfo | null {
  const { window } = parseHelperAnswer(helper, text);
  if (window === null) return null;
  if (!isPlainObject(window)) throw brokenAnswer(helper, 'unexpected answer', text);
  const owner = isPlainObject(window['owner']) ? window['owner'] : {};
  const bundleId = textOf(owner['bundleId']);
  return {
    processId: typeof owner['processId'] === 'number' ? owner['processId'] : null,
    processName: textOf(owner['name']),
    path: textOf(owner['path']),
    title: textOf(window['title']),
    ...(bundleId !== '' && { bundleId }),
  };
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
