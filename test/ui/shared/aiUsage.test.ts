import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AgentUsageGroup, AgentUsageReport } from '../../../src/shared/agents/usage.js';
import { HOUR_MS } from '../../../src/shared/base/time.js';
import type { AgentKind } from '../../../src/shared/model/signals.js';
import { buildWorkspaceTooltip } from '../../../src/ui/shared/agentSessionTooltip.js';
import { workspaceUsage } from '../../../src/ui/shared/agentSessionUsage.js';
import { aiHeadFigure, aiHeadline, usagesCostText } from '../../../src/ui/shared/agentUsageTexts.js';
import { aiCostBars } from '../../../src/ui/shared/aiCostBars.js';
import { aiTotalsTooltip, aiUsageRows } from '../../../src/ui/shared/aiUsageRows.js';
import { tooltipText } from '../../../src/ui/shared/tooltipContent.js';

const NONE = { input: 0, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };
const CLAUDE = { 'claude-opus-5': { ...NONE, input: 1_600_000 } };
const COPILOT = { 'copilot/gpt-5': { ...NONE, input: 1000, nanoAiu: 3_000_000_000 } };
const UNPRICED = { homemade: { ...NONE, input: 1000 } };

function group(key: AgentUsageGroup['key'], fields: Partial<AgentUsageGroup> = {}): AgentUsageGroup {
  return {
    key,
    sessions: 1,
    prompts: 1,
    userActiveMs: HOUR_MS,
    agentSoloMs: 0,
    idleMs: 0,
    wallMs: HOUR_MS,
    agentHoursMs: 0,
    agentBusyMs: 0,
    tokens: CLAUDE,
    costUsd: 8,
    costByKindUsd: null,
    costEffectiveUsd: 2,
    effectiveProvisional: true,
    unknownModels: [],
    ...fields,
  };
}

function report(groups: AgentUsageGroup[], plans: AgentKind[] = [], totals = group({})): AgentUsageReport {
  const subscriptions = plans.map((agent) => ({ agent, label: 'Max', monthlyUsd: 100 }));
  return { fromMs: 0, toMs: 0, groupBy: [], pricingAsOf: { claude: '', openai: '' }, subscriptions, totals, groups };
}

test('the cost of a day reads by subscription, price and credits', () => {
  const both = { tokens: { ...CLAUDE, ...COPILOT } };
  const unvalued = { costUsd: null, costEffectiveUsd: null };
  const cases: [AgentKind[], Partial<AgentUsageGroup>, headline: string, figure: string][] = [
    [[], both, '≈ 8,00 € · 3 Credits (API)', '≈ 8,00 € · 3 Credits'],
    [[], { tokens: COPILOT, ...unvalued }, '3 Credits', '3 Credits'],
    [[], { tokens: UNPRICED, ...unvalued }, 'unbekannt', 'unbekannt'],
    [[], { tokens: {}, costUsd: 0 }, '– (API)', '–'],
    [['claude-code'], { tokens: {} }, '–', '–'],
    [['claude-code'], { tokens: COPILOT, ...unvalued }, '3 Credits', '3 Credits'],
    [['claude-code'], both, '2,00 € vorläufig · 3 Credits', '2,00 € · 3 Credits'],
    [['claude-code', 'copilot'], both, '2,00 € vorläufig', '2,00 €'],
  ];
  for (const [plans, totals, headline, figure] of cases) {
    const day = report([], plans, group({}, totals));
    assert.equal(aiHeadline(day).find(({ label }) => label === 'Kosten')?.value, headline);
    assert.equal(aiHeadFigure(day), figure);
  }
});

test('an agent that worked in a part of an hour has an unknown number of tokens, not none', () => {
  const tokens = (agentBusyMs: number) => aiHeadline(report([], [], group({}, { tokens: {}, agentBusyMs })))[2]?.value;
  assert.deepEqual([tokens(HOUR_MS / 2), tokens(0)], ['–', '0']);
});

test('one usage that cannot be valued makes the sum of a search unknown', () => {
  const shown = (tokens: AgentUsageGroup['tokens']) => [
    { usage: group({}), agent: 'claude-code' as const },
    { usage: group({}, { tokens, costUsd: null, costEffectiveUsd: null }), agent: 'copilot' as const },
  ];
  assert.equal(usagesCostText(shown(COPILOT), report([], ['claude-code'])), '2,00 € · 3 Credits');
  assert.equal(usagesCostText(shown({}), report([])), '≈ 8,00 €');
  assert.equal(usagesCostText(shown(UNPRICED), report([])), 'unbekannt');
});

test('a row says what the subscription did, beyond 100 % too', () => {
  const groups = [
    group({ context: 'a' }),
    group({ context: 'b' }, { costUsd: 4, costEffectiveUsd: 12 }),
    group({ context: 'c' }, { costUsd: 0 }),
    group({ context: 'd', agent: 'codex' }),
  ];
  assert.deepEqual(
    aiUsageRows(report(groups, ['claude-code'])).map(({ subscriptionText }) => subscriptionText.replace(/\s/g, ' ')),
    ['Abo spart 75 %', 'Abo kostet 200 % mehr', '', 'ohne Abo'],
  );
});

test('credits without a subscription stand beside the effective amount, and inside it with one', () => {
  const totalsText = (plans: AgentKind[], copilotUsd: number | null) => {
    const copilot = group({ agent: 'copilot' }, { tokens: COPILOT, costUsd: null, costEffectiveUsd: copilotUsd });
    const totals = group({}, { tokens: { ...CLAUDE, ...COPILOT }, costEffectiveUsd: 2 + (copilotUsd ?? 0) });
    return tooltipText(aiTotalsTooltip(report([group({}), copilot], plans, totals), 'day'));
  };
  const outside = totalsText(['claude-code'], null);
  assert.match(outside, /2,00 € · 3 Credits effektiv mit Abo Claude Max, Copilot ohne Abo/);
  assert.deepEqual(outside.match(/eff\. \S+/g), ['eff. 2,00']);
  const inside = totalsText(['claude-code', 'copilot'], 5);
  assert.match(inside, /7,00 € effektiv mit Abo/);
  assert.deepEqual(inside.match(/eff\. \S+/g), ['eff. 2,00', 'eff. 5,00']);
});

test('a workspace counts parallel sessions once, unless it shares their context', () => {
  const byContext = report([group({ context: 'a' })]);
  const byContextSession = report(['1', '2', '3'].map((sessionId) => group({ context: 'a', sessionId })));
  const usageOf = (...ids: string[]) =>
    workspaceUsage(
      { byContext, byContextSession, byAgent: byContext },
      ids.map((id) => ({ id, sourceId: 'local' })),
    );
  assert.deepEqual([usageOf('1', '2', '3')?.layers?.userMs, usageOf('1', '2', '3')?.summed], [HOUR_MS, false]);
  assert.deepEqual([usageOf('1', '2')?.layers?.userMs, usageOf('1', '2')?.summed], [2 * HOUR_MS, true]);
  assert.equal(usageOf('4'), undefined);

  const tooltip = buildWorkspaceTooltip({
    label: 'billing',
    workspacePath: 'billing',
    sessions: [{ usageByModel: CLAUDE, subagentUsageByModel: {}, prompts: [9, 10, 19, 20] }],
    range: { fromMs: 10, toMs: 20 },
    layers: usageOf('1', '2')?.layers ?? null,
    effective: null,
    colour: '',
    summedLayers: true,
  });
  assert.match(tooltipText(tooltip), /^billing\n1 Session · 2 Eingaben\nDu mit KI.*einzeln gezählt/s);
});

test('bars go by money, sessions against those of all blocks, and a row without a price comes last', () => {
  const rows = aiUsageRows(
    report([
      group({ context: 'long' }, { costUsd: null, wallMs: 9 * HOUR_MS }),
      group(
        { context: 'half' },
        { costUsd: 4, costByKindUsd: { input: 0, output: 1, cacheWrite: 0.8, cacheRead: 2.2 } },
      ),
      group({ context: 'most' }),
    ]),
    report([
      group({ context: 'half', sessionId: '1' }, { costUsd: 4 }),
      group({ context: 'most', sessionId: '2' }, { costUsd: 2 }),
      group({ context: 'gone', sessionId: '3' }, { costUsd: 99 }),
    ]),
  );
  const { blocks, split } = aiCostBars(rows);
  assert.deepEqual(
    blocks.map(({ row, bar, sessions }) => [row.label, bar?.length, sessions[0]?.bar?.length]),
    [
      ['most', 1, 0.5],
      ['half', 0.5, 1],
      ['long', undefined, undefined],
    ],
  );
  assert.deepEqual(
    blocks[1]?.bar?.parts.map(({ kind, labelled }) => `${kind} ${labelled}`),
    ['output true', 'cacheWrite false', 'cacheRead true'],
  );
  assert.ok(split);
  assert.equal(aiCostBars(rows.slice(0, 1)).blocks[0]?.bar?.parts[0]?.amount, null);
});
