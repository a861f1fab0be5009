import { inQuotes } from '../../shared/base/text.js';
import type { GitPollResult } from '../git/pollResult.js';

// Files and repositories that failed count as one failure of their collector, here and on a remote host. Their paths
// stand in quotes: only so can the log tell where a name with blanks ends.

/** What a scan calls the files that failed. */
const TRANSCRIPT_NOUNS = { claude: 'transcript', codex: 'rollout', copilot: 'event log' } as const;

export function throwRepositoryErrors(errors: GitPollResult['errors']): void {
  throwFirst(
    'repository',
    errors.map(({ workTree, message }) => failureOf(workTree, message)),
  );
}

/** Takes the `path: message` texts of a scan or a seeding. */
export function throwTranscriptErrors(agent: keyof typeof TRANSCRIPT_NOUNS, errors: readonly string[]): void {
  throwFirst(
    TRANSCRIPT_NOUNS[agent],
    errors.map((error) => error.replace(/^(.*?): (.*)$/s, (_all, path, message) => failureOf(path, message))),
  );
}

function failureOf(path: string, message: string): string {
  const quoted = inQuotes(path);
  return `${quoted}: ${message.replaceAll(` ${path}`, () => ` ${quoted}`)}`;
}

function throwFirst(noun: string, errors: readonly string[]): void {
  if (errors.length > 0) throw new Error(`${errors.length} ${noun} error(s), first: ${errors[0]}`);
}
