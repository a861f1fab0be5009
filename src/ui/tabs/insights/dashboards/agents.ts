import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { concurrencyTotals, hasAgentData, sumHours } from '../../../../shared/analytics/aggregate/totals.js';
import { rankRecord, ratio, sum, sumRecords } from '../../../../shared/analytics/amounts.js';
import type { RangeAnalytics } from '../../../../shared/analytics/rangeAnalytics.js';
import type { Span } from '../../../../shared/attribution/spans.js';
import { colourToken } from '../../../../shared/colours/palette.js';
import { localSourceLabel } from '../../../../shared/day/daySources.js';
import { WINDOW_COLOR_COUNT } from '../../../../shared/day/timeline.js';
import { formatDateTime } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import {
  AGENT_NAMES,
  type AgentKind,
  asAgentKind,
  LOCAL_SOURCE,
  sourceIdOf,
} from '../../../../shared/model/signals.js';
import { append, el } from '../../../shared/elements.js';
import { chartCard } from '../charts/chartCard.js';
import { dataTable, numberColumn } from '../charts/dataTable.js';
import { rankingBars } from '../charts/rankingBars.js';
import { contextNaming, count, duration, emptyState, grid, note, rankedItems, totalOf, twoLines } from './blocks.js';
import { costsByModelCard, costsByWorkspaceCard } from './costCards.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import { dayChart, hourChart } from './timeCharts.js';

const TOP_WORKSPACES = 10;

const AGENT_COLOURS: Readonly<Record<AgentKind, string>> = {
  'claude-code': 'var(--w6)',
  codex: 'var(--w9)',
  copilot: 'var(--w3)',
};

const AGENT_HOURS: BilingualText = { de: 'Agent-Stunden', en: 'Agent hours' };

export const agents: Dashboard = {
  id: 'agenten',
  title: { de: 'KI-Agenten', en: 'AI agents' },
  question: {
    de: 'Wie viel arbeiten KI-Agenten neben mir, und lohnt sich das?',
    en: 'How much do AI agents work next to me, and is it worth it?',
  },
  method: [
    {
      de: 'Grundlage sind die Sitzungen von Claude Code, Codex und Copilot auf diesem Rechner und auf den gekoppelten entfernten Rechnern. Ein Agent „arbeitet“ von einem Prompt bis zu seiner letzten Antwort darauf; das sind die Blöcke der Tagesansicht.',
      en: 'The basis are the sessions of Claude Code, Codex and Copilot on this computer and on the paired remote machines. An agent “works” from a prompt to its last answer to it; these are the blocks of the day view.',
    },
    {
      de: 'Agent-Stunden sind die Summe über alle Sitzungen: Zwei Agenten, die eine Stunde parallel laufen, ergeben zwei Agent-Stunden. Die Laufzeit zählt nur, ob überhaupt ein Agent lief.',
      en: 'Agent hours are the sum over all sessions: two agents running in parallel for an hour make two agent hours. The run time only counts whether any agent was running at all.',
    },
    {
      de: '„Während du weg warst“ ist Laufzeit, in der du nicht aktiv warst: Pause, gesperrter Bildschirm, keine Eingaben. Das gilt auch in einem Call, denn dann arbeitest du nicht mit dem Agenten.',
      en: '“While you were away” is run time in which you were not active: a break, a locked screen, no input. That also holds during a call, because then you are not working with the agent.',
    },
    {
      de: 'Die Kosten sind eine Schätzung nach den Listenpreisen der Modelle zum genannten Stand; ein Abo ist nicht abgezogen. Eine Sitzung über Mitternacht zählt an jedem ihrer Tage als Sitzung.',
      en: 'Costs are an estimate from the list prices of the models as of the given date; a subscription is not deducted. A session across midnight counts as a session on each of its days.',
    },
  ],
  hasData: ({ days }) => hasAgentData(days),
  build(context) {
    if (!hasAgentData(context.current.days)) return [noSessions()];
    return [
      keyFigures(context),
      perDayCard(context),
      grid(concurrencyCard(context), byWorkspaceCard(context)),
      grid(promptsCard(context), whereCard(context)),
      costsByModelCard(context),
      costsByWorkspaceCard(context),
      longestSessionsCard(context),
    ];
  },
};

function noSessions(): HTMLElement {
  return emptyState(
    t({ de: 'Keine Agent-Sitzungen im Zeitraum', en: 'No agent sessions in this period' }),
    t({
      de: 'Hier steht, wie viel Claude Code, Codex oder Copilot neben dir gearbeitet haben: Agent-Stunden, parallele Agenten, Prompts nach Tageszeit, Arbeitsbereiche, Token und geschätzte Kosten. Dafür muss einer von ihnen auf diesem oder einem gekoppelten entfernten Rechner laufen und in den Einstellungen eingeschaltet sein.',
      en: 'This is where you see how much Claude Code, Codex or Copilot worked next to you: agent hours, parallel agents, prompts by time of day, workspaces, tokens and estimated costs. For that, one of them has to run on this computer or on a paired remote machine and be turned on in the settings.',
    }),
  );
}

function keyFigures(context: DashboardContext): HTMLElement {
  const { agentWhileAwayMs, agentWallMs } = context.current.totals;
  const awayShare = formatFinePercent(ratio(agentWhileAwayMs, agentWallMs));
  return context.kpiRow(
    { label: t(AGENT_HOURS), value: ({ totals }) => totals.agentHoursMs, format: duration },
    {
      label: t({ de: 'Sitzungen', en: 'Sessions' }),
      value: ({ totals }) => totals.agentSessions,
      format: count,
      hint: t({
        de: 'Summe der Sitzungen je Tag; eine Sitzung über Mitternacht zählt an beiden Tagen',
        en: 'Sum of the sessions per day; a session across midnight counts on both days',
      }),
    },
    { label: 'Prompts', value: ({ totals }) => totals.prompts, format: count },
    {
      label: t({ de: '≥ 2 Agenten parallel', en: '≥ 2 agents in parallel' }),
      value: ({ days }) => sum(concurrencyTotals(days).slice(2)),
      format: duration,
    },
    {
      label: t({ de: 'Während du weg warst', en: 'While you were away' }),
      value: ({ totals }) => totals.agentWhileAwayMs,
      format: duration,
      sub: t({ de: `${awayShare} der Laufzeit`, en: `${awayShare} of the run time` }),
    },
  );
}

function perDayCard(context: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Du und die Agenten je Tag', en: 'You and the agents per day' }),
    t({
      de: 'Deine aktive Zeit, die Laufzeit der Agenten und die Agent-Stunden',
      en: 'Your active time, the run time of the agents and the agent hours',
    }),
    dayChart(context, {
      ariaLabel: t({
        de: 'Eigene aktive Zeit, Agent-Laufzeit und Agent-Stunden je Tag',
        en: 'Own active time, agent run time and agent hours per day',
      }),
      unit: 'ms',
      mode: 'grouped',
      series: [
        { label: t({ de: 'du aktiv', en: 'you active' }), colour: 'var(--ok)' },
        { label: t({ de: 'Agent-Laufzeit', en: 'Agent run time' }), colour: 'var(--w5)' },
        { label: t(AGENT_HOURS), colour: 'var(--w2)' },
      ],
      values: context.current.shown.map((day) => [day.userActiveMs, day.agents.wallMs, day.agents.agentHoursMs]),
      footnotes: ({ agents: { sessions, prompts } }) => {
        const counts = t({
          de: `${sessions} ${sessions === 1 ? 'Sitzung' : 'Sitzungen'}, ${prompts} ${prompts === 1 ? 'Prompt' : 'Prompts'}`,
          en: `${sessions} ${sessions === 1 ? 'session' : 'sessions'}, ${prompts} ${prompts === 1 ? 'prompt' : 'prompts'}`,
        });
        return sessions > 0 ? [counts] : [];
      },
    }),
  );
}

function concurrencyCard({ current }: DashboardContext): HTMLElement {
  const times = concurrencyTotals(current.days);
  const items = [
    { label: t({ de: '1 Agent', en: '1 agent' }), colour: 'var(--w5)' },
    { label: t({ de: '2 Agenten', en: '2 agents' }), colour: 'var(--w2)' },
    { label: t({ de: '3 Agenten', en: '3 agents' }), colour: 'var(--w8)' },
    { label: t({ de: '4 und mehr', en: '4 or more' }), colour: 'var(--w7)' },
  ].map((item, i) => ({ ...item, value: times[i + 1] ?? 0 }));
  return chartCard(
    t({ de: 'Wie viele Agenten gleichzeitig?', en: 'How many agents at once?' }),
    t({
      de: 'Laufzeit nach Zahl der gleichzeitig arbeitenden Agenten',
      en: 'Run time by the number of agents working at the same time',
    }),
    rankingBars(items, {
      ariaLabel: t({ de: 'Laufzeit nach Zahl paralleler Agenten', en: 'Run time by number of parallel agents' }),
      format: duration,
      total: sum(times),
    }),
  );
}

function byWorkspaceCard(context: DashboardContext): HTMLElement {
  const title = t({ de: 'Agent-Stunden nach Arbeitsbereich', en: 'Agent hours by workspace' });
  const times = sumRecords(context.current.days, (day) => day.agents.byContextMs);
  const items = rankedItems(times, contextNaming(context));
  return chartCard(
    title,
    t({ de: 'Nach dem Arbeitsordner der Sitzung', en: 'By the working folder of the session' }),
    rankingBars(items.slice(0, TOP_WORKSPACES), { ariaLabel: title, format: duration, total: totalOf(times) }),
    items.length > TOP_WORKSPACES &&
      note(
        t({
          de: `Die ${TOP_WORKSPACES} größten von ${items.length} Arbeitsbereichen.`,
          en: `The ${TOP_WORKSPACES} largest of ${items.length} workspaces.`,
        }),
      ),
  );
}

function promptsCard(context: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Prompts nach Tageszeit', en: 'Prompts by time of day' }),
    t({ de: 'Wann du den Agenten Aufträge gibst', en: 'When you give the agents tasks' }),
    hourChart(context, {
      ariaLabel: t({ de: 'Prompts nach Stunde des Tages', en: 'Prompts by hour of the day' }),
      unit: 'count',
      series: { label: 'Prompts', colour: 'var(--w5)' },
      values: sumHours(context.current.shown, (day) => day.agents.promptsByHour),
    }),
  );
}

function whereCard({ current: { days, range } }: DashboardContext): HTMLElement {
  const bySource = sumRecords(days, (day) => day.agents.bySourceMs);
  const byAgent = sumRecords(days, (day) => day.agents.byAgentMs);
  const machines = rankRecord(bySource).map(([id, value], rank) => ({
    label: sourceLabel(range, id),
    value,
    // Neighbours in the palette look alike.
    colour: colourToken((3 * rank) % WINDOW_COLOR_COUNT),
  }));
  const kinds = rankedItems(byAgent, { label: agentLabel, colour: (id) => AGENT_COLOURS[asAgentKind(id)] });
  const options = { format: duration, total: totalOf(bySource) };
  return chartCard(
    t({ de: 'Wo und welche Agenten', en: 'Where and which agents' }),
    t({ de: 'Agent-Stunden nach Rechner und nach Agent', en: 'Agent hours by machine and by agent' }),
    rankingBars(machines, {
      ...options,
      ariaLabel: t({ de: 'Agent-Stunden nach Rechner', en: 'Agent hours by machine' }),
    }),
    rankingBars(kinds, { ...options, ariaLabel: t({ de: 'Agent-Stunden nach Agent', en: 'Agent hours by agent' }) }),
  );
}

function longestSessionsCard(context: DashboardContext): HTMLElement {
  const { range } = context.current;
  const columns = [
    { label: t({ de: 'Sitzung', en: 'Session' }) },
    { label: t({ de: 'Arbeitsbereich', en: 'Workspace' }) },
    { label: t({ de: 'Rechner', en: 'Machine' }) },
    { label: t({ de: 'Zeitraum', en: 'Period' }) },
    numberColumn(t({ de: 'Agent-Zeit', en: 'Agent time' })),
    numberColumn('Prompts'),
  ];
  const rows = range.topSessions.map((session) => [
    twoLines(session.title || t({ de: '(ohne Titel)', en: '(no title)' }), agentLabel(session.agent)),
    context.label(session.contextKey),
    sourceLabel(range, sourceIdOf(session)),
    periodCell(session),
    duration(session.agentMs),
    count(session.prompts),
  ]);
  return chartCard(
    t({ de: 'Die längsten Sitzungen', en: 'The longest sessions' }),
    t({ de: 'Nach Agent-Zeit innerhalb des Zeitraums', en: 'By agent time within the period' }),
    rows.length === 0 ? note(t({ de: 'Keine Sitzungen.', en: 'No sessions.' })) : dataTable(columns, rows),
  );
}

/** Wraps between its two ends only. */
function periodCell({ beginMs, endMs }: Span): HTMLElement {
  const [begin, end] = [`${formatDateTime(beginMs)} –`, formatDateTime(endMs)].map((text) =>
    el('span', 'ins-whole', text),
  );
  return append(el('span'), begin, ' ', end);
}

function agentLabel(id: string): string {
  return asAgentKind(id) === id ? AGENT_NAMES[asAgentKind(id)] : id;
}

function sourceLabel({ sourceLabels }: RangeAnalytics, id: string): string {
  if (id === LOCAL_SOURCE) return localSourceLabel();
  return (Object.hasOwn(sourceLabels, id) && sourceLabels[id]) || id;
}
