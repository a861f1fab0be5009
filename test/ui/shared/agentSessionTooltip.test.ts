import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AgentUsageGroup, AgentUsageReport } from '../../../src/shared/agents/usage.js';
import type { AgentKind } from '../../../src/shared/model/signals.js';
import { buildSessionTooltip } from '../../../src/ui/shared/agentSessionTooltip.js';
import { sessionUsage } from '../../../src/ui/shared/agentSessionUsage.js';
import { agentSubscriptionNote, formatHm } from '../../../src/ui/shared/agentUsageTexts.js';
import { tooltipText } from '../../../src/ui/shared/tooltipContent.js';

const MINUTE_MS = 60_000;
const tokens = (fields = {}) => {
  return { input: 0, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0, ...fields };
};

function report(agent: AgentKind, groups: readonly Partial<AgentUsageGroup>[], hasPlan: boolean): AgentUsageReport {
  const numbers = {
    sessions: 1,
    prompts: 1,
    userActiveMs: 10 * MINUTE_MS,
    agentSoloMs: 20 * MINUTE_MS,
    idleMs: 0,
    wallMs: 30 * MINUTE_MS,
    agentHoursMs: 0,
    agentBusyMs: 0,
    tokens: {},
    costUsd: 8,
    costByKindUsd: null,
    costEffectiveUsd: 2,
    effectiveProvisional: true,
    unknownModels: [],
  };
  return {
    fromMs: 0,
    toMs: 0,
    groupBy: ['context', 'agent', 'session'],
    pricingAsOf: { claude: '', openai: '' },
    subscriptions: hasPlan ? [{ agent, label: 'Max', monthlyUsd: 100 }] : [],
    totals: numbers,
    groups: groups.map((group) => ({ ...numbers, key: { agent, sessionId: 's1' }, ...group })),
  };
}

function explain(agent: AgentKind, usage: Record<string, ReturnType<typeof tokens>>, hasPlan: boolean) {
  // The session ran in two contexts, each with its own part of the usage.
  const used = report(agent, [{ tokens: usage }, { tokens: {} }], hasPlan);
  return buildSessionTooltip({
    session: {
      id: 's1',
      agent,
      project: '/home/mara/work/billing',
      title: '',
      firstPrompt: 'Round the invoices',
      usageByModel: usage,
      subagentUsageByModel: {},
    },
    range: '08:05–09:20',
    prompts: 1,
    usage: sessionUsage(used, 's1', 'local'),
    colour: 'var(--w0)',
    effectiveNote: agentSubscriptionNote(used, agent),
  });
}

test('a session under a subscription shows what it cost and what it would have cost', () => {
  const content = explain('claude-code', { 'claude-opus-5': tokens({ input: 1_000_000, output: 200_000 }) }, true);
  const text = tooltipText(content);
  assert.match(text, /^Claude-Session · billing\n08:05–09:20 · 1 Eingabe\n/);
  assert.match(text, /Erster Prompt: Round the invoices/);
  assert.match(text, /Du mit KI 20 min · Agent allein 40 min/);
  assert.match(text, /≈ 10,00 € API · 2,50 € effektiv mit Abo Max \(vorläufig\)/);
  assert.match(text, /Effektiv: das Abo \(Claude \(Max\): 100,00 € im Monat\)/);
  assert.match(text, /Session s1$/);
  // A kind of token that nobody used has no column.
  assert.deepEqual(
    content.agentSession?.columns.map(({ label }) => label),
    ['Input', 'Output'],
  );
});

test('usage that is billed in credits is shown in credits', () => {
  const usage = { 'copilot/gpt-5': tokens({ input: 1000, nanoAiu: 3_000_000_000 }) };
  const free = tooltipText(explain('copilot', usage, false));
  assert.match(free, /\n3 Credits Credits\n/);
  assert.doesNotMatch(free, /effektiv|unbekannt/);
  assert.match(tooltipText(explain('copilot', usage, true)), /3 Credits Credits · 4,00 € effektiv mit Abo Max/);
});

test('a session without token data says so and keeps its times', () => {
  const content = explain('codex', {}, true);
  assert.deepEqual(content.agentSession?.models, []);
  assert.match(tooltipText(content), /Tokens: für diesen Tag liegen keine Token-Angaben vor\nDu mit KI 20 min/);
  assert.equal(content.footnotes?.length, 1);
});

test('times read as hours and minutes', () => {
  const cases: [number | null, string][] = [
    [29_999, '0:00'],
    [30_000, '0:01'],
    [26 * 60 * MINUTE_MS, '26:00'],
    [-5, '0:00'],
    [null, '–'],
  ];
  for (const [ms, text] of cases) assert.equal(formatHm(ms), text);
});
