import {
  type GitMark,
  SHARED_COLOURS_SCRIPTS,
  type SharedColours,
} from '../../../../shared/sweep/dayView/sharedColours.js';
import { focusWindow } from '../input.js';
import { inTurn, type Rule, type Sweep } from '../sweep.js';
import { FIXTURE_COLOUR_CHECK } from '../syntheticDay/facts.js';
import { json } from '../wording.js';

const LABEL_WHITE = 'rgb(255, 255, 255)';

const { aurora, helios, outsideFolders } = FIXTURE_COLOUR_CHECK;

/** One work context has one colour, in every column that shows it. */
export async function probeSharedColours(sweep: Sweep): Promise<SharedColours | null> {
  if (sweep.isGoneBefore('the shared colours were checked')) return null;
  await focusWindow(sweep);
  // On the dark page a label has the colour of the surface, whatever theme the machine is in.
  const answer = await sweep.inTheme('light', () => sweep.scripts(SHARED_COLOURS_SCRIPTS).readColours(helios.worktree));
  const colours = sweep.measured(answer, 'shared colours', 'the renderer did not answer the colour probe');
  if (colours === null) return null;
  sweep.expect([
    auroraRule(colours),
    ...heliosRules(colours),
    ...outsideRules(colours),
    ...inkRules(colours),
    filterRule(colours),
  ]);
  return colours;
}

function auroraRule({ marks, contextColours, claudeColours, folderColours }: SharedColours): Rule {
  const columns = {
    Kontext: contextColours[aurora.context] ?? '',
    Claude: claudeColours[aurora.workTree] ?? '',
    Git: [...new Set(marksIn(marks, aurora.workTree).map(({ colour }) => colour))].join(' '),
    Dateien: folderColours[aurora.folder] ?? '',
  };
  return [
    Object.values(columns).every((colour) => colour !== '' && colour === columns.Kontext),
    `the context Aurora.Web is not one colour in every column: ${json(columns)}`,
  ];
}

function heliosRules({ marks, contextColours, claudeColours }: SharedColours): Rule[] {
  const wanted = contextColours[helios.context] ?? '';
  const [inWorktree, inMain] = [marksIn(marks, helios.worktree), marksIn(marks, helios.main)];
  return [
    [
      wanted !== '' && inWorktree.length > 0 && inMain.length > 0,
      `the fixture's Helios context has no colour or no marks (${inWorktree.length} in the worktree, ${inMain.length} in the main checkout)`,
    ],
    ...[...inWorktree, ...inMain].map(
      ({ workTree, colour, key, context }): Rule => [
        colour === wanted && key === helios.context && context === 'Helios',
        `a Git mark in ${workTree} is coloured "${colour}" with key "${key}" and Kontext "${context}" instead of the Helios colour "${wanted}"`,
      ],
    ),
    [
      claudeColours[helios.worktree] === wanted,
      `the Claude session in the Helios worktree is not in the Helios colour "${wanted}"`,
    ],
    [
      inWorktree.every(({ claudeKey }) => claudeKey === helios.worktree) && inMain.every(({ claudeKey }) => !claudeKey),
      'only the marks of the Helios worktree may belong to its Claude workspace',
    ],
  ];
}

function outsideRules({ contextColours, folderColours }: SharedColours): Rule[] {
  return outsideFolders.map((folder) => {
    const colour = folderColours[folder] ?? '';
    return [
      colour !== '' && !Object.values(contextColours).includes(colour),
      `the folder ${folder}, which belongs to no context, is coloured "${colour}" like a context`,
    ];
  });
}

function inkRules({ labelInks, lightLabel }: SharedColours): Rule[] {
  return [
    ...labelInks.map(
      ({ kind, key, colour, ink }): Rule => [
        ink === LABEL_WHITE,
        `the label of the ${kind} block ${key} ("${colour}") is ${ink}, not white`,
      ],
    ),
    ...inTurn([
      [
        lightLabel.background === computedRgb(lightLabel.colour),
        `the stand-in block on --w1 is not drawn in --w1: ${json(lightLabel)}`,
      ],
      [lightLabel.ink === LABEL_WHITE, `the label on --w1 (${lightLabel.colour}) is ${lightLabel.ink}, not white`],
    ]),
  ];
}

function filterRule({ marks, claudeFilter }: SharedColours): Rule {
  const own = marksIn(marks, helios.worktree).map(() => helios.worktree);
  return [
    claudeFilter?.filtering && claudeFilter.cleared && json(claudeFilter.undimmed) === json(own),
    `the Claude entry of the Helios worktree highlights the Git marks ${json(claudeFilter)} instead of its ${own.length}`,
  ];
}

function marksIn(marks: readonly GitMark[], workTree: string): GitMark[] {
  return marks.filter((mark) => mark.workTree === workTree);
}

/** `#rrggbb` as a page reports it; null for any other text. */
function computedRgb(hex: string): string | null {
  const parts = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(hex)?.slice(1);
  return parts ? `rgb(${parts.map((part) => Number.parseInt(part, 16)).join(', ')})` : null;
}
