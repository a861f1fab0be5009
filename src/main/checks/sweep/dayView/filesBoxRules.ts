import { isDeepStrictEqual as same } from 'node:util';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import type { FilesBoxState } from '../../../../shared/sweep/dayView/filesBox.js';
import { BURSTS_BOX_ROWS, COLUMN_TRACK_MIN_PX, FILES_BOX_ROWS } from '../../../../shared/sweep/dayView/wanted.js';
import type { Rule } from '../sweep.js';
import { FIXTURE_BURST_CREATED, FIXTURE_BURST_TOTAL, FIXTURE_COLOUR_CHECK } from '../syntheticDay/facts.js';
import { json } from '../wording.js';

/** The folder whose block is clicked. */
export const FILE_TREE_FOLDER = FIXTURE_COLOUR_CHECK.aurora.folder;

const SELECTION_LABEL_PATTERN = /^\d\d:\d\d–\d\d:\d\d$/;
const PANEL_ORDER = 'notesbox ai-usage filesbox titlesbox appsbox tagcloud wifibox';
const NAMELESS_BURST_ROWS = ['übrige Änderungen', 'Ordner unbekannt (ältere Sammelzeile)'];

type States<Name extends string> = Readonly<Record<Name, FilesBoxState>>;

/** Null for what could not be done, which has a line already. */
export type AxisGestures = Readonly<Record<'dragged' | 'highlighted' | 'clicked', FilesBoxState | null>>;

export interface FilesBoxReading
  extends States<'plain' | 'afterTrackClick' | 'afterRepeatedTrackClick' | 'afterSecondTrackClick'>,
    States<'folderOpened' | 'folderClosed' | 'fileOpened' | 'fileClosed' | 'burstClosed' | 'burstOpened'>,
    States<'rowHover' | 'rowBand' | 'rowBandOff' | 'keyBand' | 'keyBandOff'>,
    AxisGestures {
  readonly focusedAfterArrow: number;
  /** The labels of the rows that were clicked. */
  readonly folderRow: string;
  readonly fileRow: string;
  readonly burstRow: string;
  /** From the report of the day; -1 where it has none. */
  readonly filesBoxChanges: number;
  readonly burstBoxChanges: number;
  readonly burstBoxRows: number;
  readonly withoutBursts: FilesBoxState | null;
}

export function filesBoxRules(reading: FilesBoxReading): Rule[] {
  const tables = [trackRules, blockClickRules, boxRules, openingRules, bandRules, burstRules, axisRules];
  return tables.flatMap((rulesOf) => rulesOf(reading));
}

function trackRules({ plain }: FilesBoxReading): Rule[] {
  const { fileColumnPx, trackWidth, columns, headTitle, misaligned } = plain;
  const { buttons, closeButtons, headCells, folderBlocks, folderButtons } = plain;
  const fillsTrack = Math.abs(fileColumnPx - trackWidth) <= 1;
  return [
    [
      fileColumnPx >= COLUMN_TRACK_MIN_PX - 0.5 && fillsTrack,
      `the Dateien lane is ${fileColumnPx} px wide in a track of ${trackWidth} px`,
    ],
    [
      columns === 1 && fillsTrack,
      `the Dateien track has ${columns} columns and is ${trackWidth} px wide instead of one column of ${fileColumnPx} px`,
    ],
    [
      buttons === 0 && closeButtons === 0 && headCells > 0 && folderBlocks > 0 && folderButtons === folderBlocks,
      `the Dateien track still offers something to open: ${buttons} bars that are buttons, ${closeButtons} buttons and ${headCells} cells in its head; ${folderButtons} of ${folderBlocks} folder blocks select their span`,
    ],
    [headTitle !== '' && !headTitle.includes('Klick'), `the head of the first Dateien column says "${headTitle}"`],
    [misaligned.length === 0, `header and columns do not line up: ${misaligned.join(', ')}`],
  ];
}

function blockClickRules(reading: FilesBoxReading): Rule[] {
  const { plain, afterTrackClick: first, afterRepeatedTrackClick: second, afterSecondTrackClick: withCtrl } = reading;
  return [
    [
      first.columns === 1 &&
        Math.abs(first.trackWidth - plain.trackWidth) <= 0.5 &&
        first.claudeWidth === plain.claudeWidth,
      `a click on the block "${first.clicked}" changed the track (${plain.columns} -> ${first.columns} columns, ${plain.trackWidth} -> ${first.trackWidth} px)`,
    ],
    [
      first.cloud && namesOneRange(first) && first.clickedRinged && isPartOf(plain, first),
      `a click on the block "${first.clicked}" did not narrow the right panel to its span (cloud ${first.cloud}, Dateien ${first.count}, selection "${first.scope}", ringed ${first.clickedRinged}, the whole day ${plain.count})`,
    ],
    [
      second.scope === first.scope && second.count === first.count && second.clickedRinged,
      `a second plain click on the block changed the selection ("${first.scope}" -> "${second.scope}"); a plain click replaces the selection, it does not toggle it`,
    ],
    [
      withCtrl.scope === '' && !withCtrl.clickedRinged && same(withCtrl.labels, plain.labels),
      `a Ctrl+click on the selected block did not bring the whole day back ("${withCtrl.scope}", ${plain.rows} -> ${withCtrl.rows} rows)`,
    ],
  ];
}

function boxRules({ plain, focusedAfterArrow }: FilesBoxReading): Rule[] {
  const { cloud, box, afterAi, titleRows, appRows, appSwatches, scope, count, hint, draftBottomGap } = plain;
  const { rows, budget, manual, labels } = plain;
  const order = plain.panelOrder.join(' ');
  return [
    [
      cloud && box && afterAi,
      `the right panel shows the tag cloud ${cloud ? '' : 'not '}and the Dateien box ${box ? '' : 'not '}(after the KI section: ${afterAi})`,
    ],
    [order === PANEL_ORDER, `the sections of the right panel stand in the order "${order}"`],
    [
      titleRows >= 2 && appRows >= 2 && appSwatches === appRows,
      `the Fenstertitel box has ${titleRows} rows, the Anwendungen box ${appRows} (${appSwatches} with a colour)`,
    ],
    [
      scope === '' && count === formatCount(plain.changes) && hint === '',
      `the Dateien box is headed "${count} ${scope}" with the hint "${hint}"`,
    ],
    [
      rows >= 2 && plain.fileRows + plain.folderRows === rows && budget === FILES_BOX_ROWS && rows <= budget && !manual,
      `the Dateien box shows ${rows} rows for a budget of ${budget} (manual ${manual}): ${json(labels)}`,
    ],
    [
      labels.some((label) => label.startsWith(FILE_TREE_FOLDER)),
      `the Dateien box has no row of ${FILE_TREE_FOLDER}: ${json(labels)}`,
    ],
    [
      Math.abs(draftBottomGap) <= 2,
      `with the Dateien box the right panel ends ${draftBottomGap} px above the window edge`,
    ],
    [
      focusedAfterArrow === 1,
      `ArrowDown from the first row of the Dateien box focused row ${focusedAfterArrow} instead of 1`,
    ],
  ];
}

function openingRules(reading: FilesBoxReading): Rule[] {
  const { folderRow, folderOpened, folderClosed, fileRow, fileOpened, fileClosed } = reading;
  const before = reading.afterSecondTrackClick.rows;
  return [
    [
      hasToggled(folderOpened, folderOpened.rows - before),
      `a click on the folder row "${folderRow}" left it aria-expanded "${folderOpened.clickedExpanded}" with ${before} -> ${folderOpened.rows} rows`,
    ],
    [
      folderOpened.manual && folderOpened.cloud && folderOpened.columns === 1 && hasNoBand(folderOpened),
      'a click on the chevron of a folder row did more than open or close it',
    ],
    [
      fileOpened.clickedExpanded === 'true' &&
        fileOpened.detailLines >= 1 &&
        fileOpened.hotRows === 1 &&
        fileOpened.hotBars >= 1 &&
        fileOpened.rows === folderOpened.rows,
      `a click on the file row "${fileRow}" left it aria-expanded "${fileOpened.clickedExpanded}", ${fileOpened.detailLines} stretches, ${fileOpened.hotBars} lit bars`,
    ],
    [
      fileClosed.clickedExpanded === 'false' && fileClosed.detailLines === 0 && fileClosed.hotBars === 0,
      `a second click on "${fileRow}" left ${fileClosed.detailLines} stretches and ${fileClosed.hotBars} lit bars`,
    ],
    [
      folderClosed.rows === before && folderClosed.clickedExpanded !== folderOpened.clickedExpanded,
      `a second click on "${folderRow}" left ${folderClosed.rows} rows instead of ${before} (aria-expanded "${folderClosed.clickedExpanded}")`,
    ],
  ];
}

function bandRules({ folderRow, folderClosed, rowHover, rowBand, rowBandOff, ...keys }: FilesBoxReading): Rule[] {
  const { keyBand, keyBandOff } = keys;
  const hasOwnBand = ({ highlight, clickedKey, bandBoxes, clickedSelected }: FilesBoxState) =>
    highlight === `file:files:${clickedKey}` && bandBoxes >= 1 && clickedSelected;
  const isUnmarked = (state: FilesBoxState) => hasNoBand(state) && !state.clickedSelected;
  const keepsRows = ({ rows }: FilesBoxState) => rows === folderClosed.rows;
  const keepsFold = (state: FilesBoxState) =>
    keepsRows(state) && state.clickedExpanded === folderClosed.clickedExpanded;
  const text = ({ highlight, bandBoxes, clickedSelected, clickedExpanded, rows }: FilesBoxState) =>
    `band "${highlight}" with ${bandBoxes} boxes, row marked ${clickedSelected}, aria-expanded "${clickedExpanded}", ${rows} rows`;
  return [
    [
      rowHover.hoverBoxes === 0 && rowHover.hoverHighlight === '' && isUnmarked(rowHover),
      `pointing at and focusing the folder row "${folderRow}" drew ${rowHover.hoverBoxes} boxes ("${rowHover.hoverHighlight}"), then left ${text(rowHover)}; only a click may draw its band`,
    ],
    [
      hasOwnBand(rowBand) && keepsFold(rowBand),
      `a click on the folder row "${folderRow}" beside its chevron left ${text(rowBand)}`,
    ],
    [
      isUnmarked(rowBandOff) && keepsFold(rowBandOff),
      `a second click on the folder row "${folderRow}" left ${text(rowBandOff)}`,
    ],
    [
      hasOwnBand(keyBand) && keepsRows(keyBand),
      `Enter on the row "${keyBand.clicked}" of the Dateien box left ${text(keyBand)}`,
    ],
    [
      hasNoBand(keyBandOff) && keepsRows(keyBandOff),
      `Space on the row "${keyBandOff.clicked}" of the Dateien box left ${text(keyBandOff)}`,
    ],
  ];
}

function burstRules(reading: FilesBoxReading): Rule[] {
  const { plain, filesBoxChanges, burstBoxChanges, burstBoxRows, burstClosed, burstOpened, withoutBursts } = reading;
  const { burstTree, burstCaption, burstRows, burstBudget, burstChanges, burstKindSplit, burstTopCreated } = plain;
  return [
    [
      burstTree &&
        burstCaption === 'Sammeländerungen' &&
        plain.burstCaptionTitle.includes('Build') &&
        burstRows >= 1 &&
        burstBudget === BURSTS_BOX_ROWS,
      `the Dateien box shows no Sammeländerungen as it should: tree ${burstTree}, caption "${burstCaption}", ${burstRows} rows, budget ${burstBudget}`,
    ],
    [
      burstChanges === FIXTURE_BURST_TOTAL && burstBoxChanges === FIXTURE_BURST_TOTAL,
      `the Sammeländerungen count ${burstChanges} changes (counter ${burstBoxChanges}) instead of the ${FIXTURE_BURST_TOTAL} of the collective rows of the fixture`,
    ],
    [
      burstKindSplit > 0 && burstTopCreated === FIXTURE_BURST_CREATED,
      `the Sammeländerungen split their changes by kind wrongly: ${burstKindSplit} top rows split, ${burstTopCreated} new instead of ${FIXTURE_BURST_CREATED}`,
    ],
    [
      burstBoxRows === burstRows,
      `the renderer reported ${burstBoxRows} rows of the Sammeländerungen but drew ${burstRows}`,
    ],
    [
      NAMELESS_BURST_ROWS.every((label) => plain.burstLabels.includes(label)),
      `the Sammeländerungen lack the rows for unnamed changes and older rows: ${plain.burstLabels.length} rows`,
    ],
    [
      plain.changes === filesBoxChanges && plain.changes === plain.fileTopChanges,
      `the head of the Dateien box says ${plain.changes} changes, the counter ${filesBoxChanges} and the rows of the files ${plain.fileTopChanges}: the Sammeländerungen must not count there`,
    ],
    [
      hasToggled(burstClosed, burstClosed.burstRows - burstRows) &&
        burstOpened.clickedExpanded !== burstClosed.clickedExpanded &&
        burstOpened.burstRows === burstRows &&
        burstOpened.rows === plain.rows,
      `two clicks on the row "${reading.burstRow}" of the Sammeländerungen left it aria-expanded "${burstClosed.clickedExpanded}", then "${burstOpened.clickedExpanded}" with ${burstRows} -> ${burstClosed.burstRows} -> ${burstOpened.burstRows} rows`,
    ],
    [
      withoutBursts && namesOneRange(withoutBursts) && !withoutBursts.burstTree && withoutBursts.rows >= 1,
      `a selection without a collective row left the Dateien box "${withoutBursts?.scope ?? ''}" with ${withoutBursts?.rows ?? 0} rows and Sammeländerungen ${withoutBursts?.burstTree ?? 'unknown'}`,
    ],
  ];
}

function axisRules({ plain, dragged, highlighted, clicked }: FilesBoxReading): Rule[] {
  const rules: (Rule | null)[] = [
    [plain.gutterTitle.includes('Klick'), `the gutter says "${plain.gutterTitle}" instead of what a click on it does`],
    dragged && [
      dragged.selected >= 1 && namesOneRange(dragged) && dragged.cloud,
      `a drag on the gutter left ${dragged.selected} selected ranges and the Dateien box "${dragged.scope}"`,
    ],
    dragged && [
      dragged.rows >= 1 && isPartOf(plain, dragged),
      `the Dateien box of the selection shows ${dragged.rows} rows and "${dragged.count}" (the day: "${plain.count}")`,
    ],
    highlighted && [
      highlighted.keyword !== '' && highlighted.keywordLayer,
      `a click on the word "${highlighted.clicked}" highlighted nothing`,
    ],
    clicked && [
      !(clicked.selected || clicked.keyword || clicked.keywordLayer || clicked.markedWords || clicked.scope),
      `a click on the gutter left ${clicked.selected} selected ranges, the highlight "${clicked.keyword}" (${clicked.markedWords} marked words) and the Dateien box "${clicked.scope}"`,
    ],
  ];
  return rules.filter((rule) => rule !== null);
}

function namesOneRange({ scope }: FilesBoxState): boolean {
  return SELECTION_LABEL_PATTERN.test(scope);
}

function isPartOf(day: FilesBoxState, { changes }: FilesBoxState): boolean {
  return changes > 0 && changes < day.changes;
}

function hasNoBand({ highlight, bandBoxes }: FilesBoxState): boolean {
  return highlight === '' && bandBoxes === 0;
}

/** A row that was open at first closes instead. */
function hasToggled({ clickedExpanded }: FilesBoxState, addedRows: number): boolean {
  return addedRows !== 0 && clickedExpanded === String(addedRows > 0);
}
