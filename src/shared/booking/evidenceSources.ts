/** Where a token of a minute comes from. The position of a source is its bit in the minute's bookkeeping. */
export const EVIDENCE_SOURCE_ORDER = [
  'commit',
  'branch',
  'checkout',
  'file',
  'session',
  'sessionActive',
  'sessionTitle',
  'window',
  'meeting',
  'gitEvent',
] as const;

export type EvidenceSource = (typeof EVIDENCE_SOURCE_ORDER)[number];

/** What a source adds to the weight of a token, once per minute. */
export const EVIDENCE_WEIGHTS: Readonly<Record<EvidenceSource, number>> = {
  commit: 3,
  branch: 1,
  checkout: 1,
  file: 2,
  session: 1,
  sessionActive: 2,
  sessionTitle: 2,
  window: 1,
  meeting: 2,
  gitEvent: 1,
};

/** The digits of a work item's number follow. */
export const TICKET_TOKEN_PREFIX = 'ticket:';
/** The title of an agent session or a meeting follows. */
export const TITLE_TOKEN_PREFIX = 'titel:';
