import { COLUMN_TRACK_MIN_PX, FENSTER_COLUMN_PX } from '../../../../shared/sweep/dayView/wanted.js';
import { FIXED_TRACKS, WIDE_SCRIPTS, type WideLayout } from '../../../../shared/sweep/dayView/wide.js';
import { WIDE_WINDOW } from '../constants.js';
import { atSize, parkPointer } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';

const WIDTH_SLACK_PX = 20;
const MIN_DRAFT_WIDTH_PX = 360;
const MAX_DRAFT_WIDTH_PX = 520;
const SILENCE = 'the renderer did not answer';

/** In a wide window the timeline takes all the room that the right panel leaves, and no track grows. */
export async function probeWide(sweep: Sweep) {
  const page = sweep.scripts(WIDE_SCRIPTS);
  const before = sweep.measured(await page.layout(), 'wide', SILENCE);
  if (before === null) return null;
  await parkPointer(sweep);
  const answer = await atSize(sweep, WIDE_WINDOW, async () => {
    const layout = await page.layout();
    await sweep.captureIn('light', 'heute-breit', 'heuteBreit');
    return layout;
  });
  const wide = sweep.measured(answer, 'wide', SILENCE);
  if (wide === null) return null;
  sweep.expect([...roomRules(before, wide), ...trackRules(before, wide, sweep.stage.seeded['claude.sessions'] ?? 0)]);
  return {
    width: wide.width,
    widthBefore: before.width,
    timelineBefore: before.timelineWidth,
    timelineWide: wide.timelineWidth,
    draftBefore: before.draftWidth,
    draftWide: wide.draftWidth,
    timelineEdgeDelta: wide.timelineEdgeDelta,
    rowRightGap: wide.rowRightGap,
    tracksBefore: before.tracks,
    tracksWide: wide.tracks,
    misaligned: wide.misaligned,
    fileColumns: wide.fileColumns,
    draftBottomGap: Math.abs(wide.draftBottomGap),
    fileColumnBefore: before.fileColumn,
    fileColumnWide: wide.fileColumn,
  };
}

function roomRules(before: WideLayout, wide: WideLayout): Rule[] {
  const { width, rowRightGap, draftWidth, timelineEdgeDelta } = wide;
  const gained = width - before.width;
  const growth = wide.timelineWidth - before.timelineWidth;
  const expected = gained - (draftWidth - before.draftWidth);
  return [
    [
      width >= WIDE_WINDOW.width - WIDTH_SLACK_PX,
      `the window could only be widened to ${width} px instead of ${WIDE_WINDOW.width} px`,
    ],
    [Math.abs(rowRightGap) <= 2, `in a ${width} px window the day view ends ${rowRightGap} px left of the panel edge`],
    [
      draftWidth >= MIN_DRAFT_WIDTH_PX && draftWidth <= MAX_DRAFT_WIDTH_PX + 0.5,
      `in a ${width} px window the right panel is ${draftWidth} px wide`,
    ],
    [
      Math.abs(timelineEdgeDelta) <= 2,
      `the timeline ends ${timelineEdgeDelta} px off the grid gap before the right panel`,
    ],
    [
      Math.abs(growth - expected) <= 3,
      `the timeline grew by ${Math.round(growth)} px in a window ${gained} px wider, instead of by ${Math.round(expected)} px`,
    ],
  ];
}

function trackRules(before: WideLayout, wide: WideLayout, claudeSessions: number): Rule[] {
  const { tracks, fileColumn, fileColumns, misaligned } = wide;
  const { claude, codex, dateien } = tracks;
  const bottomGap = Math.abs(wide.draftBottomGap);
  const where = `in a ${wide.width} px window`;
  return [
    ...FIXED_TRACKS.map(
      (track): Rule => [
        Math.abs(tracks[track] - before.tracks[track]) <= 0.5,
        `the fixed track ${track} changed from ${before.tracks[track]} to ${tracks[track]} px`,
      ],
    ),
    [
      Math.abs(fileColumn - before.fileColumn) <= 0.5 && Math.abs(dateien - fileColumn) <= 1,
      `${where} the Dateien lane is ${fileColumn} px wide (before ${before.fileColumn} px, the track ${dateien} px)`,
    ],
    [
      claude === Math.max(COLUMN_TRACK_MIN_PX, claudeSessions * FENSTER_COLUMN_PX + 2),
      `${where} the Claude track is ${claude} px wide (Codex ${codex} px)`,
    ],
    [
      codex === COLUMN_TRACK_MIN_PX && codex <= claude,
      `${where} the Codex track is ${codex} px wide (Claude ${claude} px)`,
    ],
    [misaligned.length === 0, `${where} header and columns do not line up: ${misaligned.join(', ')}`],
    [fileColumns === 1, `${where} the Dateien track has ${fileColumns} columns instead of 1`],
    [bottomGap <= 2, `${where} the right panel ends ${bottomGap} px above the window edge`],
  ];
}
