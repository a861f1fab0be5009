import { FIXED_TRACKS, type TrackWidths, WIDE_SCRIPTS } from '../../../shared/sweep/dayView/wide.js';
import { all, missing, offerScripts, one, tenth, widthOf } from '../kit.js';
import { bottomGapOf, columnOf, inDay, misalignedTracks } from './dayKit.js';

const rightOf = (element: Element) => element.getBoundingClientRect().right;
const pixels = (length: string) => Number.parseFloat(length) || 0;

offerScripts(WIDE_SCRIPTS, {
  layout() {
    const area = one('#panel-heute');
    const [row, timeline, panel, body] = ['.today-main', '.timeline', '.draft', '.tl-body'].map(inDay);
    if (!area || !row || !timeline || !panel || !body) return missing('the day view has no timeline and right panel');
    const gapLeft = panel.getBoundingClientRect().left - pixels(getComputedStyle(row).columnGap);
    const lanes = all('.tl-sub.is-files-col', columnOf('dateien'));
    return {
      ok: true,
      width: innerWidth,
      timelineWidth: widthOf(timeline),
      timelineEdgeDelta: tenth(rightOf(timeline) - gapLeft),
      draftWidth: widthOf(panel),
      draftBottomGap: bottomGapOf(panel),
      rowRightGap: tenth(rightOf(area) - pixels(getComputedStyle(area).paddingRight) - rightOf(row)),
      tracks: Object.fromEntries(FIXED_TRACKS.map((track) => [track, widthOf(columnOf(track))])) as TrackWidths,
      misaligned: misalignedTracks(),
      fileColumns: lanes.length,
      fileColumn: widthOf(lanes.find(({ dataset }) => dataset['level'] === '1')),
    };
  },
});
