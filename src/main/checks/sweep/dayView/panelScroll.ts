import { PANEL_SCROLL_SCRIPTS } from '../../../../shared/sweep/dayView/panelScroll.js';
import { inTurn, type Sweep } from '../sweep.js';

/** The right panel ends at the edge of the area, with a scrollbar of its own. */
export async function probePanelScroll(sweep: Sweep): Promise<void> {
  if (sweep.isGoneBefore('the right panel was checked')) return;
  const answer = await sweep.scripts(PANEL_SCROLL_SCRIPTS).scroll();
  const panel = sweep.measured(answer, 'panel scroll', 'the renderer did not answer');
  if (panel === null) return;
  const { overflowY, scrollbarWidth } = panel;
  sweep.expect([
    [panel.railGone, 'panel scroll: the rail of the sections is still at the right edge'],
    [panel.atRightEdge, 'panel scroll: the right panel does not reach the right edge of the tab'],
    ...inTurn([
      [
        panel.overflows,
        'panel scroll: the fixture day no longer overflows the right panel, so its scrollbar is not checked',
      ],
      [
        ['auto', 'scroll'].includes(overflowY) && scrollbarWidth !== 'none',
        `panel scroll: the right panel hides its scrollbar (overflow-y ${overflowY}, scrollbar-width ${scrollbarWidth})`,
      ],
    ]),
    [panel.scrolled, 'panel scroll: the right panel did not scroll'],
  ]);
}
