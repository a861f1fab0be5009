/** How many ticket numbers one block reports. */
export const MAX_TICKETS = 6;

/**
 * Only numbers behind a marker count: a bare one is far more often a year, a version or a row count. For the same
 * reason no further digit or point may follow.
 */
const TICKET_PATTERN =
  /(?:#|(?:feat|feature|fix|bugfix|hotfix|release|task|story)[/-]|(?:workitem|wi)(?:\s*[-#:]\s*|\s*))([0-9]{4,6})(?![0-9.])/gi;

/** The ticket numbers in the texts, in the order they appear, each once. */
export function extractTickets(texts: readonly unknown[], max = MAX_TICKETS): string[] {
  const tickets = new Set<string>();
  for (const text of texts) {
    if (typeof text !== 'string') continue;
    for (const [, number] of text.matchAll(TICKET_PATTERN)) {
      if (number !== undefined) tickets.add(number);
    }
  }
  return [...tickets].slice(0, Math.max(0, max));
}
