import { isRemoteSource, sourceLabel } from '../../../../shared/day/daySources.js';
import { assignLanes, type LanedItem, pixelsToMs } from '../../../../shared/day/timeline.js';
import { formatDateTime } from '../../../../shared/i18n/formatters.js';
import { tf } from '../../../../shared/i18n/texts.js';
import { el } from '../../../shared/elements.js';
import { buildSshBlocks, type SshBlock, sshTitle, sshTooltipFields } from '../../../shared/sshSessions.js';
import { MIN_BAR_PX, SSH_LABEL_MIN_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { byType, rangeText } from '../helpers.js';
import { isOnAxis, markSources, spanBar, wireBlock } from './bars.js';
import type { Track, TrackDraw } from './track.js';

const MIN_SSH_PX = MIN_BAR_PX + 1;
/** The free room on either side of a bar in its lane. */
const LANE_GAP_PX = 4;

/** When the user was logged in on remote hosts, with terminals of the same time side by side. */
export function sshTrack(view: DayViewHost): Track {
  return {
    draw(column, draw) {
      const { day, counters } = draw;
      const blocks = assignLanes(
        buildSshBlocks(day.signals, day.fromMs, day.toMs, day.nowMs),
        pixelsToMs(MIN_SSH_PX, draw.view),
      );
      const drawnBlocks = blocks.filter((block) => {
        const bar = sshBar(view, block, draw);
        if (!bar) return false;
        view.drawn.snapSpans.push(block);
        column.append(bar);
        return true;
      });
      counters['ssh'] = drawnBlocks.length;
      counters['sshOpen'] = drawnBlocks.filter(({ endReason }) => endReason === null).length;
      counters['sshRemote'] = drawnBlocks.filter(({ source }) => isRemoteSource(source)).length;
    },

    // A login outside the axis is not drawn, and nothing is wrong with that.
    expected: (draw) => byType(draw.day.signals, 'ssh.session').filter((row) => isOnAxis(row, draw)).length,
  };
}

function sshBar(view: DayViewHost, block: LanedItem<SshBlock>, draw: TrackDraw): HTMLElement | null {
  const { lane, laneCount, beginMs, endMs, endReason, source, tty } = block;
  const bar = spanBar('bar ssh', block, draw, MIN_SSH_PX);
  if (!bar) return null;
  const share = 100 / laneCount;
  bar.style.left = `calc(${lane * share}% + ${LANE_GAP_PX}px)`;
  bar.style.width = `calc(${share}% - ${2 * LANE_GAP_PX}px)`;
  bar.classList.toggle('is-open', endReason === null);
  markSources(bar, [source]);
  if (tty !== '' && laneCount === 1 && Number.parseFloat(bar.style.height) >= SSH_LABEL_MIN_PX) {
    bar.append(el('span', 'bar-label', tty));
  }
  const host = sourceLabel(draw.model.legend.daySources, source);
  const range = rangeText(beginMs, endMs);
  bar.ariaLabel = tf(
    {
      de: (title: string) => `SSH ${title} auf ${host}, ${range}`,
      en: (title: string) => `SSH ${title} on ${host}, ${range}`,
    },
    sshTitle(block),
  );
  wireBlock(view, bar, block, () => {
    return { title: `SSH: ${sshTitle(block)}`, range, fields: sshTooltipFields(block, host, formatDateTime) };
  });
  return bar;
}
