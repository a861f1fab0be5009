import {
  type AgentHeads,
  type CodexBars,
  SESSION_TITLES_SCRIPTS,
  type SessionBars,
  type SessionColumns,
  WHOLE_BRACKET,
  type WorkspaceFold,
} from '../../../../shared/sweep/dayView/sessionTitles.js';
import { FENSTER_COLUMN_PX } from '../../../../shared/sweep/dayView/wanted.js';
import { focusWindow } from '../input.js';
import { inTurn, type Rule, type Sweep } from '../sweep.js';
import { FIXTURE_CODEX_SESSION_TITLE, FIXTURE_FIRST_PROMPTS, FIXTURE_SESSION_TITLES } from '../syntheticDay/facts.js';
import { json } from '../wording.js';

const LOGO_IN_INK = /^currentColor [1-9]\d*x[1-9]\d*$/;

/** The agent tracks: what their bars are called, their columns and heads, and the fold of a workspace. */
export async function probeSessionTitles(sweep: Sweep) {
  if (sweep.isGoneBefore('the session bar tooltips were checked')) return null;
  await focusWindow(sweep);
  const answer = await sweep.scripts(SESSION_TITLES_SCRIPTS).readTracks();
  const tracks = sweep.measured(answer, 'session titles', 'the renderer did not answer the session bar probe');
  if (tracks === null) return null;
  const { fold } = tracks;
  sweep.expect([
    ...columnRules(tracks, fold),
    foldRule(fold),
    bracketRule(fold),
    ...barRules(tracks),
    ...codexRules(tracks),
    ...trackHeadRules(tracks),
    ...tracks.heads.flatMap(tooltipHeadRules),
  ]);
  return tracks;
}

function columnRules(columns: SessionColumns, { titlesFolded }: WorkspaceFold): Rule[] {
  const { laneFolders, scatteredFolders, stackedColumns, folderBands, bandsOffLanes, badgesOff } = columns;
  const { sessionBands, sessionBandsOff, panelTitles, headTitles } = columns;
  const total = laneFolders.reduce((sum, run) => sum + run, 0);
  const ofSeveral = total - laneFolders.filter((run) => run === 1).length;
  return [
    [
      scatteredFolders === 0 && stackedColumns === 0,
      `the Claude sessions are not one column each under their workspace: ${json(laneFolders)} (${scatteredFolders} scattered, ${stackedColumns} columns with two sessions)`,
    ],
    [
      columns.multiLaneFolders >= 1,
      'the fixture has no Claude workspace with two sessions, so the fold of its columns is not checked',
    ],
    [
      folderBands === total && bandsOffLanes === 0,
      `${folderBands} bands for ${total} columns of ${laneFolders.length} workspaces, ${bandsOffLanes} of them not over exactly their workspace's columns`,
    ],
    [
      sessionBands === ofSeveral && sessionBandsOff === 0,
      `${sessionBands} session bands for the ${ofSeveral} session columns of unfolded workspaces, ${sessionBandsOff} of them not ${FENSTER_COLUMN_PX} px over their session's bars and under its head cell, without a name, with a badge, or under a head cell with a tooltip`,
    ],
    [
      panelTitles === 0,
      `${panelTitles} elements of the day view carry a native title, e.g. ${json(columns.panelTitleSamples)}; every explanation belongs in the shared tooltip or a hint`,
    ],
    [
      headTitles === 0 && titlesFolded === 0,
      `the heads of the Claude and Codex tracks carry ${headTitles} tooltips (${titlesFolded} with a workspace folded); they have none`,
    ],
    [
      badgesOff === 0,
      `${badgesOff} of ${folderBands} Claude bands show a wrong session count, or one for a single session`,
    ],
  ];
}

function foldRule(fold: WorkspaceFold): Rule {
  const { before, leftsBefore: columns } = fold;
  const narrowed = before - (columns - 1) * FENSTER_COLUMN_PX;
  const conditions = [
    fold.cells > 0 && fold.bandFoldable,
    fold.expandedBefore === 'true' && fold.expandedFolded === 'false',
    columns >= 2 && fold.leftsFolded === 1,
    fold.bandsBefore === columns && fold.bandsFolded === 1,
    [fold.folded, fold.cellDouble, fold.bandFolded].every((width) => width === narrowed),
    [fold.restored, fold.bandRestored].every((width) => width === before),
    [fold.badgeFolded, fold.badgeByCell].every((badge) => badge === String(columns)),
  ];
  return [
    conditions.every(Boolean),
    `folding the sessions of ${fold.key || 'a workspace'} into one column: ${json(fold)}`,
  ];
}

function bracketRule(fold: WorkspaceFold): Rule {
  const { group, groupCells, leftsBefore: columns, groupSessions, groupCellWidths, cellsOffBars } = fold;
  const { bracket, bracketColour, foldedIsCell, foldedBracket, foldedGroups } = fold;
  const cells = { group, groupCells, columns, groupSessions, groupCellWidths, cellsOffBars };
  const brackets = { bracket, bracketColour, foldedIsCell, foldedBracket, foldedGroups };
  const heights = { head: [fold.headBefore, fold.headFolded], row: [fold.rowBefore, fold.rowFolded] } as const;
  const conditions = [
    group && groupCells === columns && groupSessions === columns,
    groupCellWidths === String(FENSTER_COLUMN_PX) && cellsOffBars === 0,
    WHOLE_BRACKET.test(bracket) && bracketColour,
    foldedIsCell && foldedBracket && foldedGroups === 0,
    Object.values(heights).every(([open, folded]) => open > 0 && open === folded),
  ];
  return [
    conditions.every(Boolean),
    `the heads of the sessions of ${fold.key || 'a workspace'} are not one cell per column under a bracket: ${json({ ...cells, ...brackets, ...heights })}`,
  ];
}

function barRules({ bars, opened, nativeTitles, heads, userBars, ...user }: SessionBars): Rule[] {
  return [
    [userBars > 0, 'the Claude lane drew no user bar'],
    [
      user.userOffset === 0,
      `${user.userOffset} of ${userBars} user bars are not exactly on top of their session block`,
    ],
    [
      user.userForeignTooltip === 0,
      `${user.userForeignTooltip} of ${userBars} user bars show another tooltip than their session block`,
    ],
    [opened === bars, `${opened} of ${bars} session bars opened a tooltip when focused; every one has to`],
    [nativeTitles === 0, `${nativeTitles} session bars carry a native title, which hides the shared tooltip`],
    ...FIXTURE_SESSION_TITLES.map(
      (title): Rule => [heads.includes(title), `no session bar is headed by the title "${title}": ${json(heads)}`],
    ),
  ];
}

function codexRules(codex: CodexBars): Rule[] {
  const { codexBars, codexUserBars, codexInClaude, foreignInCodex, legacyMarked, sharedColours } = codex;
  const [head = ''] = codex.codexHeads;
  return [
    ...inTurn([
      [
        codexBars === 1 && codexUserBars >= 1 && codexInClaude === 0 && foreignInCodex === 0,
        `the Codex session is not drawn in its own track: ${codexBars} block(s) and ${codexUserBars} strong bar(s) in the Codex track, ${codexInClaude} Codex bar(s) in the Claude track, ${foreignInCodex} other bar(s) in the Codex track`,
      ],
      [head === FIXTURE_CODEX_SESSION_TITLE, `the Codex session bar is headed "${head}", not by its first prompt`],
    ]),
    [legacyMarked === 0, `${legacyMarked} bars still wear the Codex marking of the shared track`],
    [
      sharedColours === codexBars,
      `${codexBars - sharedColours} Codex bar(s) differ in colour from the Claude bars of their workspace`,
    ],
  ];
}

function trackHeadRules({ claudeHead, codexHead, claudeIcon, codexIcon, distinctLogos }: AgentHeads): Rule[] {
  return [
    [
      claudeHead === 'Claude' && codexHead === 'Codex',
      `the agent tracks are headed "${claudeHead}" and "${codexHead}", not "Claude" and "Codex"`,
    ],
    [LOGO_IN_INK.test(claudeIcon), `the Claude track head shows no Claude logo in currentColor: "${claudeIcon}"`],
    [LOGO_IN_INK.test(codexIcon), `the Codex track head shows no OpenAI logo in currentColor: "${codexIcon}"`],
    [claudeIcon === codexIcon, `the logos of the agent heads differ in fill or size: "${claudeIcon}", "${codexIcon}"`],
    [distinctLogos, 'the Claude and the Codex track head do not show two different logos'],
  ];
}

function tooltipHeadRules(head: string): Rule[] {
  return [
    [!head.startsWith('Claude:'), `a session bar tooltip still carries the "Claude:" prefix: "${head}"`],
    [
      !FIXTURE_FIRST_PROMPTS.some((prompt) => head.includes(prompt)),
      `a session bar tooltip is headed by the first prompt instead of the session title: "${head}"`,
    ],
    [head !== '', 'a session bar tooltip has no head at all'],
  ];
}
