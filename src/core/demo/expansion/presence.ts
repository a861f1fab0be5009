import { type Span, subtractSpans } from '../../../shared/attribution/spans.js';
import { MINUTE_MS } from '../../../shared/base/time.js';
import { mergeSpans } from '../../../shared/day/timeline.js';
import type { ComputerActiveData, StoredSignal, UserActiveData } from '../../../shared/model/signals.js';
import { localSpan } from '../calendar.js';
import { type Break, type DayDraft, intervalRow } from './dayDraft.js';

export const IDLE_THRESHOLD_SEC = 300;

const BOOT_LEAD_MS = 3 * MINUTE_MS;
const SHUTDOWN_DELAY_MS = 2 * MINUTE_MS;

/** When the notebook was on. */
export function machineSpans({ scenario, date, blockSpans, breaks }: DayDraft): Span[] {
  const whole = scenario.machine ? localSpan(date, scenario.machine) : around(blockSpans);
  const asleep = breaks.filter(({ suspend }) => suspend);
  return whole === null ? [] : subtractSpans([whole], asleep);
}

function around(spans: readonly Span[]): Span | null {
  if (spans.length === 0) return null;
  return {
    beginMs: Math.min(...spans.map(({ beginMs }) => beginMs)) - BOOT_LEAD_MS,
    endMs: Math.max(...spans.map(({ endMs }) => endMs)) + SHUTDOWN_DELAY_MS,
  };
}

export function presenceRows({ foregroundSpans, breaks }: DayDraft, onSpans: readonly Span[]): StoredSignal[] {
  const computer = onSpans.map((span, index) => {
    const data: ComputerActiveData = {
      beginSource: index === 0 ? 'boot' : 'resume',
      endReason: index === onSpans.length - 1 ? 'shutdown' : 'suspend',
    };
    return intervalRow('computer.active', span, data);
  });
  // A gap of exactly the threshold already parts two stretches.
  const user = mergeSpans(foregroundSpans, IDLE_THRESHOLD_SEC * 1000 - 1).map((stretch) => {
    const data: UserActiveData = { idleThresholdSec: IDLE_THRESHOLD_SEC, endReason: endReasonOf(stretch, breaks) };
    return intervalRow('user.active', stretch, data);
  });
  const locks = breaks.filter(({ locked }) => locked).map((span) => intervalRow('session.locked', span, {}));
  return [...computer, ...user, ...locks];
}

function endReasonOf({ endMs }: Span, breaks: readonly Break[]): UserActiveData['endReason'] {
  const following = breaks.find(({ beginMs }) => beginMs >= endMs && beginMs - endMs < MINUTE_MS);
  if (following?.suspend) return 'suspend';
  return following?.locked ? 'lock' : 'idle';
}
