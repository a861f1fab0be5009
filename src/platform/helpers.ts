import { existsSync } from 'node:fs';
import path from 'node:path';
import { brokenAnswer } from '../core/providers/brokenAnswer.js';
import { isPlainObject } from '../shared/model/validation.js';

/** Where the program's own native helpers may lie. */
export interface HelperFolders {
  /** The resources folder of an installed build. */
  readonly resourcesPath?: string;
  /** The project folder, only in a run from the sources: whoever can write there decides what is started. */
  readonly sourcesPath?: string;
}

/** The places of a helper, the most specific first. */
function helperCandidates(file: string, { resourcesPath, sourcesPath }: HelperFolders): string[] {
  const installed = resourcesPath ? [path.join(resourcesPath, file)] : [];
  const built = sourcesPath
    ? [path.join(sourcesPath, 'resources', file), path.join(sourcesPath, 'native', 'mac', 'build', file)]
    : [];
  return [...installed, ...built];
}

/** The path of a helper, or null when it was not built. */
export function locateHelper(file: string, folders: HelperFolders): string | null {
  return helperCandidates(file, folders).find((candidate) => existsSync(candidate)) ?? null;
}

/** The JSON object that a helper printed. */
export function parseHelperAnswer(helper: string, text: string): Readonly<Record<string, unknown>> {
  let answer: unknown;
  try {
    answer = JSON.parse(text);
  } catch {
    throw brokenAnswer(helper, 'unreadable answer', text);
  }
  if (!isPlainObject(answer)) throw brokenAnswer(helper, 'unexpected answer', text);
  return answer;
}
