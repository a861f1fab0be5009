import { readFileSync } from 'node:fs';
import path from 'node:path';
import { writeFileAtomicSync } from '../../../core/fs/writeFileAtomic.js';
import type { Language } from '../../../shared/i18n/texts.js';
import { isPlainObject } from '../../../shared/model/validation.js';

const INDEX_FILE_NAME = 'index.json';

export interface DemoShotIndexEntry {
  readonly name: string;
  readonly lang: Language;
  readonly purpose: string;
  readonly file: string;
  readonly width: number;
  readonly height: number;
  readonly takenAt: string;
}

export function demoShotFileName({ name }: { readonly name: string }, language: Language): string {
  return `${name}.${language}.png`;
}

/** Adds the pictures to the list in their folder, which keeps those of the other language and of earlier runs. */
export function updateShotIndex(outDir: string, taken: readonly DemoShotIndexEntry[]): void {
  const file = path.join(outDir, INDEX_FILE_NAME);
  writeFileAtomicSync(file, `${JSON.stringify(mergeDemoShotIndex(readIndex(file), taken), null, 2)}\n`);
}

export function mergeDemoShotIndex(
  existing: readonly DemoShotIndexEntry[],
  taken: readonly DemoShotIndexEntry[],
): DemoShotIndexEntry[] {
  const kept = existing.filter((old) => !taken.some(({ name, lang }) => name === old.name && lang === old.lang));
  return [...kept, ...taken].sort((a, b) => a.name.localeCompare(b.name) || a.lang.localeCompare(b.lang));
}

function readIndex(file: string): DemoShotIndexEntry[] {
  try {
    const entries: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return Array.isArray(entries) ? entries.filter(namesPicture) : [];
  } catch {
    // There is none yet, or none worth keeping.
    return [];
  }
}

function namesPicture(entry: unknown): boolean {
  return isPlainObject(entry) && typeof entry['name'] === 'string' && typeof entry['lang'] === 'string';
}
