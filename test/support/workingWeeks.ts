import { mergeDays } from '../../src/core/analytics/mergeDays.js';
import { computeAgentUsageBy } from '../../src/core/usage/agentUsage.js';
import type { AgentSession, ModelTotals } from '../../src/shared/agents/session.js';
import { dayCount } from '../../src/shared/analytics/aggregate/dayKeys.js';
import { buildDayAnalytics } from '../../src/shared/analytics/day/buildDayAnalytics.js';
import type { DayWindow } from '../../src/shared/analytics/dayAnalytics.js';
import type { DayRange, RangeAnalytics } from '../../src/shared/analytics/rangeAnalytics.js';
import { buildContextCatalog } from '../../src/shared/attribution/contextCatalog.js';
import { HOUR_MS, MINUTE_MS } from '../../src/shared/base/time.js';
import { shiftDayKey } from '../../src/shared/i18n/formatters.js';
import type { AgentKind, SignalData, SignalType, StoredSignal } from '../../src/shared/model/signals.js';
import { dayWindow } from './analyticsDays.js';
import { randomNumbers } from './busyDay.js';
import { agentSession } from './dayRows.js';

const REPOS = 'webshop billing-service mobile-app design-system infra docs search importer crm-sync reports status-page'
  .split(' ')
  .concat('sandbox', 'customer-portal-migration-from-the-old-platform-with-a-name-that-does-not-end')
  .map((name) => ({ workTree: `/work/${name}`, key: `git.example.com/acme/${name}`, isMain: true }));
const APPS = 'firefox slack Outlook gnome-terminal Claude Excel Figma Postman Obsidian Spotify redacted'.split(' ');
const ENDINGS = 'ts ts css json md sql yml tsx html sh png lock toml'.split(' ');
const MODELS: readonly (readonly [AgentKind, string])[] = [
  ['claude-code', 'claude-opus-4-6'],
  ['claude-code', 'claude-sonnet-4-6'],
  ['codex', 'gpt-5.3-codex'],
  ['copilot', 'copilot/gpt-5'],
  ['claude-code', 'claude-haiku-4-5'],
  ['claude-code', 'house-model'],
];

export interface WorkingDay {
  readonly signals: StoredSignal[];
  readonly sessions: AgentSession[];
}

/** The insights of somebody who works on most days since `firstDayKey`. The same range is the same on every run. */
export function workingWeeks({ fromDayKey, toDayKey }: DayRange, firstDayKey = ''): RangeAnalytics {
  const days = Array.from({ length: dayCount(fromDayKey, toDayKey) }, (_, i) => {
    const day = dayWindow(shiftDayKey(fromDayKey, i));
    return { ...day, ...(day.dayKey < firstDayKey ? { signals: [], sessions: [] } : workingDay(day)) };
  });
  const results = days.map((day) => buildDayAnalytics({ ...day, repos: REPOS, nowMs: day.toMs, truncated: false }));
  const { fromMs } = dayWindow(fromDayKey);
  const { toMs } = dayWindow(toDayKey);
  const sessions = days.flatMap((day) => day.sessions);
  const usage = computeAgentUsageBy({
    ranges: [{ beginMs: fromMs, endMs: toMs }],
    sessions,
    usage: sessions.map(({ id, agent, project, source = 'local', tokens, prompts: [atMs = 0] }) => ({
      sourceId: source,
      sessionId: id,
      agent,
      project,
      usage: (beginMs, endMs) => (atMs >= beginMs && atMs < endMs ? tokens : {}),
    })),
    catalog: buildContextCatalog({ signals: [], sessions, repos: REPOS }),
    nowMs: toMs,
  });
  return {
    fromDayKey,
    toDayKey,
    fromMs,
    toMs,
    computedAtMs: toMs - 10 * HOUR_MS,
    ...mergeDays(results, ['build'], () => 'Build server'),
    agentUsageByModel: usage(['model']),
    agentUsageByContext: usage(['context']),
    agentUsageByContextModel: usage(['context', 'model']),
    failedDays: [],
  };
}

/** The rows and sessions of an invented day; most weekend days have none. */
export function workingDay({ dayKey, fromMs }: DayWindow): WorkingDay {
  const random = randomNumbers(Math.imul(Number(dayKey.replaceAll('-', '')), 2_654_435_761));
  const between = (least: number, most: number) => Math.round(least + random() * (most - least));
  // The first entries are the usual ones.
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() ** 2 * items.length)] as Item;
  const day: WorkingDay = { signals: [], sessions: [] };
  const msOf = (minute: number) => fromMs + minute * MINUTE_MS;
  const add = (type: SignalType, minute: number, length: number | null, data: SignalData = {}) => {
    const id = `${dayKey}-${day.signals.length}`;
    day.signals.push({ id, type, beginMs: msOf(minute), endMs: length === null ? null : msOf(minute + length), data });
  };
  const addSession = (project: string, minute: number, length: number) => {
    const [agent, model] = pick(MODELS);
    const prompts = [minute, minute + length / 2].map(msOf);
    day.sessions.push(
      agentSession(project, '', {
        id: `${dayKey}-${day.sessions.length}`,
        agent,
        title: pick([
          'Rework the rounding of invoice totals',
          'Find the flaky checkout test',
          '',
          'Upgrade the router',
        ]),
        blocks: [{ beginMs: msOf(minute), endMs: msOf(minute + length), promptCount: prompts.length }],
        prompts,
        turnEnds: prompts,
        tokens: tokensOf(model, length),
        ...(random() < 0.2 && { source: 'build' }),
      }),
    );
  };

  const isWeekend = new Date(fromMs).getDay() % 6 === 0;
  if (isWeekend && random() < 0.7) return day;
  const begin = isWeekend ? between(600, 900) : between(440, 560);
  const end = begin + (isWeekend ? 90 : between(420, 690));
  let minute = begin;
  while (minute < end) {
    const length = between(12, 80);
    const kind = random();
    const { workTree } = pick(REPOS);
    if (kind < 0.13) {
      add('session.locked', minute, length);
    } else if (kind < 0.28) {
      add('audio.capture', minute, length, { ProcessName: pick(['ms-teams', 'zoom', 'slack']) });
      add('window.active', minute, length, { ProcessName: 'ms-teams', WindowTitle: 'Daily | Microsoft Teams' });
    } else if (kind < 0.48) {
      add('user.active', minute, length);
      for (let i = 0; i < length; i += 2) add('window.active', minute + i, 2, { ProcessName: pick(APPS) });
    } else {
      add('user.active', minute, length);
      const WindowTitle = `index.ts - ${workTree.slice('/work/'.length)} - Visual Studio Code`;
      add('window.active', minute, length, { ProcessName: 'Code', WindowTitle });
      add('file.changed', minute, 5, { FilePath: `${workTree}/index.${pick(ENDINGS)}`, count: between(1, 30) });
      add('git.commit', minute + length - 1, null, { Id: `${dayKey}-${minute}`, ArtifactUri: workTree });
      if (random() < 0.2) add('git.checkout', minute, null, { ArtifactUri: workTree });
      for (let i = between(0, 2); i > 0; i -= 1) addSession(workTree, minute + i, between(10, 110));
    }
    minute += length;
  }
  add('computer.active', begin - 5, minute - begin + between(10, 90));
  add('wifi.connected', begin + 20, minute - begin, { SSID: pick(['Acme Office', 'Home', '']) });
  if (random() < 0.3) add('tracker.error', begin, pick([0.5, 12]), { collector: 'git', code: 'read_failed' });
  if (random() < 0.15) add('tracker.paused', minute, 10);
  day.signals.sort((a, b) => a.beginMs - b.beginMs);
  return day;
}

function tokensOf(model: string, minutes: number): ModelTotals {
  const counts = { input: 900, output: 700, cacheRead: 60_000, cacheCreation5m: 4_000, cacheCreation1h: 0 };
  const totals = Object.fromEntries(Object.entries(counts).map(([kind, count]) => [kind, count * minutes]));
  return { [model]: { ...counts, ...totals, ...(model.startsWith('copilot/') && { nanoAiu: minutes * 5e7 }) } };
}
