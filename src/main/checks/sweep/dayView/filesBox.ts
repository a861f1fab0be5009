import {
  FILES_BOX_SCRIPTS,
  type FilesBoxAction,
  type FilesBoxState,
} from '../../../../shared/sweep/dayView/filesBox.js';
import { DAY_GESTURES } from '../../../../shared/sweep/dayView/gestures.js';
import type { PageAnswer } from '../../../../shared/sweep/scriptGroup.js';
import { SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES } from '../constants.js';
import { click, drag, focusWindow, parkPointer } from '../input.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { type AxisGestures, FILE_TREE_FOLDER, type FilesBoxReading, filesBoxRules } from './filesBoxRules.js';

/** 08:00 to 09:30 holds changes of single files, and no collective row. */
const NO_BURST_FROM_MINUTES = 480;
const NO_BURST_TO_MINUTES = 570;
const SHORTEST_DRAG_PX = 20;

/** A gesture and what it left; null after a line that names it. */
type Step = (what: string, action: FilesBoxAction) => Promise<FilesBoxState | null>;

/** Clicks through the Dateien track and box. Each gesture builds on the last, so one that cannot be made is the end. */
export async function probeFilesBox(sweep: Sweep): Promise<FilesBoxReading | null> {
  await sweep.openTab('heute');
  await focusWindow(sweep);
  const step = stepsUntilOneFails(sweep);
  const plain = await step('measure', { kind: 'measure' });
  const { filesBoxChanges = -1, burstBoxChanges = -1, burstBoxRows = -1 } = sweep.counts();
  const track = await clickBlock(step);
  const tree = await openAndClose(sweep, step);
  const bands = tree && (await drawBands(sweep, step, tree.folderOpened.clickedKey));
  const bursts = await toggleBurstRow(step);
  if (!plain || !track || !tree || !bands || !bursts) return null;
  const withoutBursts = await selectWithoutBursts(sweep);
  const axis = await useGutter(sweep);
  const counts = { filesBoxChanges, burstBoxChanges, burstBoxRows };
  const reading = { plain, ...track, ...tree, ...bands, ...axis, ...counts, ...bursts, withoutBursts };
  sweep.expect(filesBoxRules(reading));
  return reading;
}

async function clickBlock(step: Step) {
  const block = { kind: 'track-click', name: FILE_TREE_FOLDER } as const;
  const afterTrackClick = await step('click a folder block', block);
  const afterRepeatedTrackClick = await step('click the folder block again', block);
  const afterSecondTrackClick = await step('Ctrl+click the folder block', { ...block, ctrl: true });
  if (!afterTrackClick || !afterRepeatedTrackClick || !afterSecondTrackClick) return null;
  return { afterTrackClick, afterRepeatedTrackClick, afterSecondTrackClick };
}

async function openAndClose(sweep: Sweep, step: Step) {
  const again = ({ clickedKey: key }: FilesBoxState) => ({ kind: 'row-click', which: 'key', key }) as const;
  const arrow = await step('ArrowDown', { kind: 'row-key', key: 'ArrowDown' });
  const folderOpened = await step('click a folder row', { kind: 'row-click', which: 'closed-folder' });
  const fileOpened = await step('click a file row', { kind: 'row-click', which: 'file' });
  if (!arrow || !folderOpened || !fileOpened) return null;
  // The tooltip of the file would lie over its stretches.
  await sweep.page.blur();
  await sweep.capture('heute-dateien-baum', 'heuteDateienBaum');
  await sweep.captureIn('dark', 'heute-dateien-baum-dunkel', 'heuteDateienBaumDunkel');
  const fileClosed = await step('close the file row', again(fileOpened));
  const folderClosed = await step('close the folder row', again(folderOpened));
  if (!fileClosed || !folderClosed) return null;
  return {
    focusedAfterArrow: arrow.focusedIndex,
    folderRow: folderOpened.clicked,
    folderOpened,
    folderClosed,
    fileRow: fileOpened.clicked,
    fileOpened,
    fileClosed,
  };
}

async function drawBands(sweep: Sweep, step: Step, key: string) {
  const rowHover = await step('point at and focus a folder row', { kind: 'row-hover', key });
  const rowBand = await step('click a folder row beside its chevron', { kind: 'row-band', key });
  if (!rowHover || !rowBand) return null;
  await sweep.capture('heute-zeilen-band', 'heuteZeilenBand');
  const rowBandOff = await step('click the folder row again', { kind: 'row-band', key });
  const keyBand = await step('Enter', { kind: 'row-key', key: 'Enter' });
  const keyBandOff = await step('Space', { kind: 'row-key', key: ' ' });
  return rowBandOff && keyBand && keyBandOff && { rowHover, rowBand, rowBandOff, keyBand, keyBandOff };
}

async function toggleBurstRow(step: Step) {
  const burstClosed = await step('click a row of the Sammeländerungen', { kind: 'burst-click' });
  if (!burstClosed) return null;
  const key = burstClosed.clickedKey;
  const burstOpened = await step('click the row of the Sammeländerungen again', { kind: 'burst-click', key });
  return burstOpened && { burstRow: burstClosed.clicked, burstClosed, burstOpened };
}

async function selectWithoutBursts(sweep: Sweep): Promise<FilesBoxState | null> {
  const range = { kind: 'select-minutes', from: NO_BURST_FROM_MINUTES, to: NO_BURST_TO_MINUTES } as const;
  try {
    return await runStep(sweep, 'select a range without a collective row', range);
  } finally {
    await sweep.scripts(DAY_GESTURES).clearSelection();
  }
}

/** With the real pointer: a drag selects, and a click takes the selection and the band of a word away. */
async function useGutter(sweep: Sweep): Promise<AxisGestures> {
  const points = await sweep.scripts(FILES_BOX_SCRIPTS).gutterPoints(SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES);
  if (points === null || points.to - points.from < SHORTEST_DRAG_PX) {
    sweep.fail(`Dateien box: no room on the gutter for a drag (${json(points)})`);
    return { dragged: null, highlighted: null, clicked: null };
  }
  const { x, from, to } = points;
  try {
    await drag(sweep, x, from, to);
    const dragged = await runStep(sweep, 'drag on the gutter', { kind: 'measure' });
    const highlighted = await runStep(sweep, 'click a word', { kind: 'word-click' });
    await click(sweep, x, Math.round((from + to) / 2));
    return { dragged, highlighted, clicked: await runStep(sweep, 'click on the gutter', { kind: 'measure' }) };
  } finally {
    await parkPointer(sweep);
    await sweep.scripts(DAY_GESTURES).clearSelection();
    const left = await act(sweep, { kind: 'measure' });
    if (left.ok && left.keyword !== '') await act(sweep, { kind: 'word-click' });
  }
}

function stepsUntilOneFails(sweep: Sweep): Step {
  let hasFailed = false;
  return async (what, action) => {
    const state = hasFailed ? null : await runStep(sweep, what, action);
    hasFailed = state === null;
    return state;
  };
}

async function runStep(sweep: Sweep, what: string, action: FilesBoxAction): Promise<FilesBoxState | null> {
  return sweep.measured(await act(sweep, action), `Dateien box (${what})`, 'the renderer did not answer');
}

async function act(sweep: Sweep, action: FilesBoxAction): Promise<PageAnswer<FilesBoxState>> {
  return (await sweep.scripts(FILES_BOX_SCRIPTS).act(action)) ?? { ok: false, reason: 'the window disappeared' };
}
