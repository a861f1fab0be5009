import { isDeepStrictEqual as same } from 'node:util';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { formatDuration } from '../../../../shared/i18n/formatters.js';
import {
  type AgentHeadLines,
  AI_SECTION_SCRIPTS,
  type AiFold,
  type AiSection,
  type CodexBlock,
  type CodexLayers,
} from '../../../../shared/sweep/dayView/aiSection.js';
import { focusWindow } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { FIXTURE_CODEX_SPLIT, FIXTURE_COLOUR_CHECK } from '../syntheticDay/facts.js';
import { json } from '../wording.js';

const COMPACT_PARTS = ['Du mit KI', 'Agent allein', 'Kosten'];
const DETAILED_PARTS = ['Du mit KI', 'Agent allein', 'Tokens', 'Kosten'];
const TOKEN_KINDS = ['Input', 'Output', 'Cache geschrieben', 'Cache gelesen'];
/** Has the Codex session and two of Claude. */
const WORKSPACE = FIXTURE_COLOUR_CHECK.aurora.folder;
const { userMinutes, agentMinutes, idleMinutes } = FIXTURE_CODEX_SPLIT;
/** What 07:00 to 08:00 holds of that split. */
const SELECTED_SPLIT = '6/29/5';

/** The KI section as a fresh profile has it. Its details stay open from here on. */
export async function probeAiCompact(sweep: Sweep): Promise<void> {
  if (sweep.isGoneBefore('the compact KI section was checked')) return;
  await focusWindow(sweep);
  await sweep.page.blur();
  const page = sweep.scripts(AI_SECTION_SCRIPTS);
  const compact = sweep.measured(await page.readCompact(), 'ki compact', 'the renderer did not answer');
  if (compact === null) return;
  const { parts, blocks, timeBars, detailNodes, toggle } = compact;
  await sweep.capture('heute-ki-kompakt');
  const opened = (await page.openDetails()) ?? '';
  sweep.expect([
    [
      same(parts, COMPACT_PARTS),
      `ki compact: the head line names ${json(parts)} instead of ${COMPACT_PARTS.join(', ')}`,
    ],
    [
      blocks > 0 && timeBars === blocks && detailNodes === 0,
      `ki compact: ${timeBars} time bars for ${blocks} blocks and ${detailNodes} detail elements (tokens, token kinds, cost bars, facts) shown`,
    ],
    [toggle === 'Details zeigen|false', `ki compact: the switch at the foot reads "${toggle}"`],
    [opened === 'true|true', `ki compact: the switch did not open the details and keep its focus ("${opened}")`],
  ]);
}

/** The KI section with its details, for the day and for a selection, and the usage in the heads of the tracks. */
export async function probeAiUsage(sweep: Sweep) {
  if (sweep.isGoneBefore('the KI section was checked')) return null;
  const page = sweep.scripts(AI_SECTION_SCRIPTS);
  const usage = sweep.measured(await page.readUsage(), 'ki', 'the renderer did not answer the KI probe');
  if (usage === null) return null;
  await sweep.capture('heute-ki', 'heuteKi');
  await page.scrollPanelTo('titles');
  await sweep.capture('heute-fenstertitel', 'heuteKi');
  await page.scrollPanelTo('top');
  sweep.expect([
    ...sectionRules(usage),
    ...blockRules(usage),
    foldRule(usage),
    ...rowRules(usage),
    ...codexRules(usage),
    ...headRules(usage),
  ]);
  const { tooltipFields: _, ...reading } = usage;
  return { ...reading, selected: await selectedSplit(sweep) };
}

async function selectedSplit(sweep: Sweep): Promise<number[] | null> {
  const selected = await sweep.scripts(AI_SECTION_SCRIPTS).readSelection(7 * 60, 8 * 60);
  if (!selected?.ready) {
    const { scope = '', text = '' } = selected ?? {};
    return sweep.fail(`the KI section did not show the selection: scope "${scope}", "${text.slice(0, 120)}"`);
  }
  const split = minutesOf(selected);
  sweep.expect([
    [
      split.join('/') === SELECTED_SPLIT,
      `the KI section of the selection 07:00-08:00 shows the Codex row as ${split.join('/')} min instead of ${SELECTED_SPLIT}`,
    ],
  ]);
  return split;
}

function minutesOf({ codexUserMs, codexAgentMs, codexIdleMs }: CodexLayers): number[] {
  return [codexUserMs, codexAgentMs, codexIdleMs].map((ms) => ms / MINUTE_MS);
}

function sectionRules({ cutCells, sectionScrolls, title, scope, first, legend }: AiSection): Rule[] {
  return [
    [
      cutCells === 0 && !sectionScrolls,
      `the KI section cuts ${cutCells} amounts off${sectionScrolls ? ' and scrolls inside itself' : ''}`,
    ],
    [
      title === 'KI' && scope === 'day' && first,
      `the KI section is "${title}" (scope ${scope}), ${first ? '' : 'not '}the first of the panel`,
    ],
    [same(legend, TOKEN_KINDS), `the legend of the KI section is "${legend.join(' | ')}"`],
  ];
}

function blockRules({ tree, subscriptions }: AiSection): Rule[] {
  const [dearest] = tree;
  const ofClaude = tree.find(({ label, agent }) => label === WORKSPACE && agent === 'claude-code')?.sessions ?? 0;
  return [
    [
      dearest && Math.abs(dearest.barWidth - 100) <= 0.01 && dearest.kinds.length && !dearest.kinds.includes('total'),
      `the first KI block has no full bar split by token kind: ${json(dearest)}`,
    ],
    ...tree.map(
      ({ label, agent, amount, facts }): Rule => [
        /^Tokens\s*\S/.test(facts) && facts.includes('API') && amount !== '',
        `the KI block "${label}" (${agent}) says "${amount}" / "${facts}"`,
      ],
    ),
    [subscriptions === 0, `the KI section speaks of a subscription ${subscriptions} times, the fixture has none`],
    ...tree.map((block): Rule => {
      const { label, agent, count, sessions, following, visible, expanded } = block;
      return [
        [count, following, visible].every((rows) => rows === sessions) && (sessions === 0 || expanded === 'true'),
        `the KI block "${label}" (${agent}) has the session rows ${json(block)}`,
      ];
    }),
    [ofClaude === 2, `the Claude block of ${WORKSPACE} lists ${ofClaude} sessions instead of the fixture's two`],
  ];
}

function foldRule({ foldChildren, foldedHidden, foldedExpanded, reopened }: AiFold): Rule {
  return [
    foldChildren > 0 && foldedHidden === foldChildren && foldedExpanded === 'false' && reopened === foldChildren,
    `folding a KI block hid ${foldedHidden} of its ${foldChildren} session rows (aria-expanded "${foldedExpanded}"), opening it again showed ${reopened}`,
  ];
}

function rowRules({ sessionRows, sessionComplete, sessionExtras, parts, line, rows, logos }: AiSection): Rule[] {
  return [
    [
      sessionComplete === sessionRows && sessionExtras === 0,
      `${sessionRows - sessionComplete} KI session rows lack their name, tokens or cost, and they show ${sessionExtras} logos or colour dots`,
    ],
    ...DETAILED_PARTS.map(
      (part): Rule => [parts.includes(part), `the head line of the KI section has no "${part}": "${line}"`],
    ),
    [
      line.includes('(API)') && !line.includes('effektiv'),
      `the KI head line has to show the API cost and, without a subscription, no effective cost: "${line}"`,
    ],
    [rows >= 2 && logos === rows, `the KI section has ${rows} blocks and ${logos} agent logos`],
  ];
}

function codexRules(codex: CodexBlock): Rule[] {
  const { codexLabel, tooltipTitle, tooltipTable, tooltipFields } = codex;
  const [split, expected] = [minutesOf(codex), [userMinutes, agentMinutes, idleMinutes]].map((each) => each.join('/'));
  return [
    [
      split === expected,
      `the Codex block of the KI section is ${split} min (Du/Agent/Leerlauf) instead of ${expected}`,
    ],
    [codexLabel === WORKSPACE, `the Codex block of the KI section is labelled "${codexLabel}", not "${WORKSPACE}"`],
    [
      tooltipTitle.startsWith(WORKSPACE) && tooltipTable,
      `the Codex block of the KI section opens no cost tooltip ("${tooltipTitle}")`,
    ],
    [
      [userMinutes, agentMinutes].every((minutes) => tooltipFields.includes(formatDuration(minutes * MINUTE_MS))),
      `the tooltip of the Codex block has not its time: "${tooltipFields}"`,
    ],
  ];
}

function headRules(lines: AgentHeadLines): Rule[] {
  const { codexHeadLabel, codexHeadText, claudeHeadLabel, claudeHeadText, headLineTitles } = lines;
  const [user, agent] = [`0:${userMinutes}`, `0:${agentMinutes}`];
  // The longest that fits the column, or none.
  const wordings = [`${user} du · ${agent} Agent`, `${user} · ${agent}`, `${user}·${agent}`, ''];
  return [
    [
      codexHeadLabel === `Du mit KI ${user} · Agent allein ${agent}` && wordings.includes(codexHeadText),
      `the head of the Codex track says "${codexHeadText}" ("${codexHeadLabel}")`,
    ],
    [
      /^Du mit KI \d+:\d\d · Agent allein \d+:\d\d$/.test(claudeHeadLabel) && claudeHeadText !== '',
      `the head of the Claude track says "${claudeHeadText}" ("${claudeHeadLabel}")`,
    ],
    [headLineTitles === 0, `${headLineTitles} usage lines of the agent heads carry a tooltip; they have none`],
  ];
}
