import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { failureText } from '../checkMode.js';

/** The invented sessions of each agent, below `test/fixtures/<agent>` of the program's folder. */
const FIXTURE_FOLDERS = { claude: 'projects', codex: 'sessions', copilot: 'session-state' } as const;

/** The days that the Codex and the Copilot fixtures are asked for. */
export const SELFTEST_CODEX_DAY = { fromMs: Date.UTC(2026, 5, 7), toMs: Date.UTC(2026, 5, 8) };
export const SELFTEST_COPILOT_DAY = { fromMs: Date.UTC(2026, 9, 28), toMs: Date.UTC(2026, 9, 29) };

export type FixtureAgent = keyof typeof FIXTURE_FOLDERS;

export interface FixtureOutcome {
  readonly fixturesCopied: boolean;
  readonly detail?: string;
}

/** Puts an agent's invented sessions where its collector will look. Never throws. */
export function prepareFixtures(appFolder: string, agent: FixtureAgent, target: string): FixtureOutcome {
  const source = path.join(appFolder, 'test', 'fixtures', agent, FIXTURE_FOLDERS[agent]);
  try {
    copyTree(source, target);
    return { fixturesCopied: true };
  } catch (error) {
    return { fixturesCopied: false, detail: `${source}: ${failureText(error)}` };
  }
}

/** Folders and plain files only. The copies are new files, whatever the age and the rights of an installation. */
function copyTree(source: string, target: string): void {
  mkdirSync(target, { recursive: true });
  for (const entry of readdirSync(source, { withFileTypes: true })) {
    const [from, to] = [path.join(source, entry.name), path.join(target, entry.name)];
    if (entry.isDirectory()) copyTree(from, to);
    else if (entry.isFile()) writeFileSync(to, readFileSync(from));
  }
}

/** Writes one small file after the other, and answers how many. */
export async function produceFileChanges(watchedDir: string, rounds: number, gapMs: number): Promise<number> {
  for (let round = 0; round < rounds; round++) {
    if (round > 0) await wait(gapMs);
    const text = `selftest round ${round} at ${new Date().toISOString()}\n`;
    writeFileSync(path.join(watchedDir, `note-${round}.txt`), text);
  }
  return rounds;
}
