import { MEETING_KEY } from '../attribution/meetingContext.js';
import { REPO_KEY_PREFIX, WORKSPACE_KEY_PREFIX } from '../attribution/workContext.js';
import { MINUTE_MS } from '../base/time.js';
import { TICKET_TOKEN_PREFIX, TITLE_TOKEN_PREFIX } from '../booking/evidenceSources.js';
import type { MinuteEvidence } from '../booking/minuteEvidence.js';
import { compareUnits } from '../day/compareText.js';
import { addTo, type Tally } from '../topics/tally.js';
import { dayClock } from './dayClock.js';

/** The raster of the digest and of the times that the model is asked for. */
export const BRAIN_GRID_MINUTES = 15;
const DIGEST_TOKENS_PER_LINE = 4;
const CELL_MS = BRAIN_GRID_MINUTES * MINUTE_MS;

const KIND_BY_PREFIX = [
  [REPO_KEY_PREFIX, 'repository'],
  [WORKSPACE_KEY_PREFIX, 'workspace'],
  [`${MEETING_KEY}:`, 'meeting'],
] as const;

type LabelLookup = (contextKey: string) => string | undefined;

interface Stretch {
  readonly beginMs: number;
  endMs: number;
  presentMinutes: number;
  readonly tokens: readonly string[];
}

/** A day in a few lines for a model: one per run of quarter hours in which the same evidence leads. */
export function digestEvidence(
  evidence: readonly MinuteEvidence[],
  dayStartMs: number,
  labelOf: LabelLookup,
): string[] {
  const runs: Stretch[] = [];
  for (const cell of cellsOf(evidence, dayStartMs)) {
    const run = runs.at(-1);
    if (run?.endMs === cell.beginMs && JSON.stringify(run.tokens) === JSON.stringify(cell.tokens)) {
      run.endMs = cell.endMs;
      run.presentMinutes += cell.presentMinutes;
    } else runs.push(cell);
  }
  return runs.map(({ beginMs, endMs, presentMinutes, tokens }) => {
    const shown = tokens.map((token) => tokenDisplay(token, labelOf)).join(', ') || 'no evidence';
    return `${dayClock(beginMs, dayStartMs)}-${dayClock(endMs, dayStartMs)} present ${presentMinutes} min: ${shown}`;
  });
}

export function tokenDisplay(token: string, labelOf: LabelLookup): string {
  const name = token.slice(token.indexOf(':') + 1);
  if (token.startsWith(TICKET_TOKEN_PREFIX)) return `#${name} [ticket]`;
  if (token.startsWith(TITLE_TOKEN_PREFIX)) return `"${name}" [title]`;
  const label = labelOf(token) ?? name;
  const kind = KIND_BY_PREFIX.find(([prefix]) => token.startsWith(prefix))?.[1];
  return kind === undefined ? label : `${label} [${kind}]`;
}

/** The quarter hours with a present minute, each with its leading tokens. */
function cellsOf(evidence: readonly MinuteEvidence[], dayStartMs: number): Stretch[] {
  const cells = new Map<number, { presentMinutes: number; readonly weights: Tally }>();
  for (const { minuteMs, present, tokens } of evidence) {
    if (!present) continue;
    const beginMs = minuteMs - ((minuteMs - dayStartMs) % CELL_MS);
    const cell = cells.get(beginMs) ?? { presentMinutes: 0, weights: new Map() };
    cells.set(beginMs, cell);
    cell.presentMinutes += 1;
    for (const [token, weight] of tokens) addTo(cell.weights, token, weight);
  }
  return [...cells].map(([beginMs, { presentMinutes, weights }]) => ({
    beginMs,
    endMs: beginMs + CELL_MS,
    presentMinutes,
    tokens: [...weights]
      .sort((a, b) => b[1] - a[1] || compareUnits(a[0], b[0]))
      .slice(0, DIGEST_TOKENS_PER_LINE)
      .map(([token]) => token),
  }));
}
