import path from 'node:path';
import { isDeepStrictEqual as same } from 'node:util';
import { formatCount, formatPercent } from '../../../../shared/i18n/formatters.js';
import {
  type BurstBlock,
  FILES_SCRIPTS,
  type FilesColumns,
  type FilesLegend,
  type FolderTooltip,
} from '../../../../shared/sweep/dayView/files.js';
import { focusWindow } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import {
  FIXTURE_BURST_COMMON_FOLDER,
  FIXTURE_BURST_COUNT,
  FIXTURE_BURST_FOLDERS,
  FIXTURE_COLOUR_CHECK,
  FIXTURE_COMMON_FOLDER,
  FIXTURE_FIRST_COLUMN_FOLDERS,
  FIXTURE_LEVEL_ONE_FILE,
  FIXTURE_LEVEL_ONE_REPOS,
  FIXTURE_REMOTE_SOURCE,
} from '../syntheticDay/facts.js';
import { json } from '../wording.js';

const OTHERS = 'andere';
/** Stands in place of a path under the name of a remote host. */
const REMOTE_FOLDERS_TITLE = 'auf einem entfernten Rechner';
const LOCAL_FOLDERS = FIXTURE_FIRST_COLUMN_FOLDERS.map((folder) => path.win32.basename(folder)).sort();
/** As the columns stand: the folders of this machine by name, the remote host, the rest. */
const COLUMN_ORDER: readonly string[] = [...LOCAL_FOLDERS, FIXTURE_REMOTE_SOURCE.label, OTHERS];
const TRACKED = COLUMN_ORDER.slice(0, -1).sort();

/** The Dateien track: its folders at their levels, the collective block, its heads and its tooltips. */
export async function probeFiles(sweep: Sweep) {
  if (sweep.isGoneBefore('the Dateien track was checked')) return null;
  await focusWindow(sweep);
  const answer = await sweep.scripts(FILES_SCRIPTS).readTrack();
  const files = sweep.measured(answer, 'the Dateien probe found nothing to read', 'unknown');
  if (files === null) return null;
  const { ticks, bands, nativeTitles } = files;
  sweep.expect([
    ...columnRules(files),
    ...burstRules(files),
    ...commonFolderRules(files),
    [ticks === 0, `the Dateien track still draws ${ticks} ticks of the changes at its right edge`],
    [isInOrder(bands), `the Dateien columns are not alphabetical with "${OTHERS}" last: ${json(bands)}`],
    ...legendRules(files),
    [nativeTitles === 0, `${nativeTitles} folder blocks carry a native title, which hides the shared tooltip`],
    ...tooltipRules(files),
  ]);
  return files;
}

function columnRules({ folders, folderNames, fileBarNames, labelled, bands }: FilesColumns): Rule[] {
  return [
    [
      folders === TRACKED.length && same(folderNames, TRACKED),
      `the Dateien column draws ${folders} folders ${json(folderNames)} instead of exactly the folders at the configured levels ${json(TRACKED)}`,
    ],
    [
      same(fileBarNames, [FIXTURE_LEVEL_ONE_FILE]),
      `the Dateien column shows the file bars ${json(fileBarNames)} instead of the one file above the level, "${FIXTURE_LEVEL_ONE_FILE}"`,
    ],
    [labelled === 0, `${labelled} folder blocks carry a label, although their column names the folder`],
    [
      bands.at(-1) === OTHERS && same(bands.slice(0, -1).sort(), TRACKED),
      `the Dateien track names the bands ${json(bands)} instead of ${json(TRACKED)} and "${OTHERS}"`,
    ],
  ];
}

/** A band that is missing or too many has a line of its own. */
function isInOrder(bands: readonly string[]): boolean {
  return same(
    bands.filter((band) => COLUMN_ORDER.includes(band)),
    COLUMN_ORDER.filter((band) => bands.includes(band)),
  );
}

function burstRules({ burstBlocks, burstTitle, burstFolderRows }: BurstBlock): Rule[] {
  if (burstBlocks === 0) return [[false, 'the collective row of the fixture (10:00) is drawn as no block']];
  const folder = `${FIXTURE_COLOUR_CHECK.aurora.folder}/${FIXTURE_BURST_COMMON_FOLDER}`;
  const rows = FIXTURE_BURST_FOLDERS.map(({ relative, count }) =>
    [relative, formatCount(count), formatPercent(count / FIXTURE_BURST_COUNT)].join('|'),
  );
  return [
    [
      burstTitle.includes(`viele Änderungen in ${folder}`),
      `the tooltip of the collective block is headed "${burstTitle}" instead of naming the folder its row recorded, ${folder}`,
    ],
    [
      same(burstFolderRows, rows),
      `the tooltip of the collective block lists the folders ${json(burstFolderRows)} instead of ${json(rows)}`,
    ],
  ];
}

function commonFolderRules({ commonFolders }: FilesColumns): Rule[] {
  const rule = (folder: string, expected: string, line: (blocks: string) => string): Rule => {
    const blocks = commonFolders.filter(({ name }) => name === folder);
    const holds = blocks.length > 0 && blocks.every((block) => block.field === expected && block.line === '');
    return [holds, line(json(blocks))];
  };
  const [spread, deep] = FIXTURE_LEVEL_ONE_REPOS;
  return [
    rule(
      deep,
      FIXTURE_COMMON_FOLDER,
      (blocks) => `the block of the deep folder shows ${blocks} instead of "${FIXTURE_COMMON_FOLDER}"`,
    ),
    rule(spread, '', (blocks) => `the block of a spread folder claims a common folder: ${blocks}`),
  ];
}

function legendRules(legend: FilesLegend): Rule[] {
  const { legendEntries, distinctColors, paths, unknownKeys, colourMismatches } = legend;
  const { highlighted, expectedHighlighted, wronglyUndimmed } = legend;
  return [
    [
      legendEntries === TRACKED.length,
      `the Dateien legend names ${legendEntries} folders instead of the ${TRACKED.length} of the first column`,
    ],
    [
      distinctColors === legendEntries,
      `the ${legendEntries} folders of the legend share colours (${distinctColors} distinct)`,
    ],
    [
      same(new Set(paths), new Set([...FIXTURE_FIRST_COLUMN_FOLDERS, REMOTE_FOLDERS_TITLE])),
      `the Dateien legend names the paths ${json(paths)}, not the folders of the first column`,
    ],
    [unknownKeys === 0, `${unknownKeys} folder blocks carry a key that no legend entry has`],
    [colourMismatches === 0, `${colourMismatches} folder blocks are drawn in another colour than their head`],
    [legend.filtering, 'focusing a Dateien legend entry did not mark the column as filtering'],
    [
      highlighted > 0 && highlighted === expectedHighlighted && wronglyUndimmed === 0,
      `the Dateien highlight left ${highlighted} blocks undimmed, ${wronglyUndimmed} of another folder, instead of the ${expectedHighlighted} blocks of the focused one`,
    ],
    [legend.clearedAfterBlur, 'the Dateien highlight stayed on after the legend entry lost the focus'],
  ];
}

function tooltipRules({ tooltipFileRows, tooltipColumns, tooltipFootHeaders, tooltipNote }: FolderTooltip): Rule[] {
  return [
    [tooltipFileRows >= 2, `the richest folder tooltip lists ${tooltipFileRows} files instead of at least two`],
    [
      same(tooltipColumns, ['Datei', 'Änderungen', 'von–bis']),
      `the folder tooltip has the columns ${json(tooltipColumns)}`,
    ],
    [
      tooltipFootHeaders.some((header) => header.startsWith('Summe')),
      `the folder tooltip has no total: ${json(tooltipFootHeaders)}`,
    ],
    [
      FIXTURE_FIRST_COLUMN_FOLDERS.includes(tooltipNote),
      `the folder tooltip names "${tooltipNote}" instead of the full path of its folder`,
    ],
  ];
}
