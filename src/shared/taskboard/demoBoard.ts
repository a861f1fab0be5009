import { DAY_MS, HOUR_MS, MINUTE_MS } from '../base/time.js';
import { type BilingualText, t } from '../i18n/texts.js';
import {
  type BoardProvider,
  type BoardSnapshot,
  type BoardTaskDetail,
  type BoardToolCall,
  LOOKBACK_DAYS,
  summaryOf,
  type ToolLine,
} from './board.js';

// Invented sessions, one of every kind. Pictures of the demo are published: nothing of this machine may be in them.

const MODELS: Readonly<Record<BoardProvider, string>> = { claude: 'claude-sonnet-5-5', codex: 'gpt-5.2-codex' };

export function demoBoardSnapshot(nowMs: number): BoardSnapshot {
  return {
    nowMs,
    tasks: demoBoardTasks(nowMs).map(summaryOf),
    sources: [
      { provider: 'claude', state: 'ok' },
      { provider: 'codex', state: 'ok' },
    ],
    lookbackDays: LOOKBACK_DAYS,
    loading: null,
    unreadable: [],
    hasGaps: false,
  };
}

/** Laid out around `nowMs`, so that the board looks alive whenever it is shown. */
export function demoBoardTasks(nowMs: number): BoardTaskDetail[] {
  return [...sessionsAtWork(nowMs), ...endedSessions(nowMs)];
}

function sessionsAtWork(nowMs: number): BoardTaskDetail[] {
  const turn = (id: string, minutesAgo: number, calls: readonly [secondsAgo: number, ToolLine][]) => ({
    startedAt: nowMs - minutesAgo * MINUTE_MS,
    lastUserAt: nowMs - minutesAgo * MINUTE_MS,
    toolCalls: calls.map(
      ([secondsAgo, line], index): BoardToolCall => ({
        ...line,
        id: `${id}:c${index}`,
        at: nowMs - secondsAgo * 1000,
        done: index < calls.length - 1,
      }),
    ),
  });
  return [
    {
      ...session('demo:1', 'claude', 'Abrechnung', nowMs - 25_000, {
        de: 'Exportformat der Abrechnung klären',
        en: 'Clarify the billing export format',
      }),
      ...turn('demo:1', 11, [
        [190, { verb: 'read', target: 'Abrechnung/ExportService.cs' }],
        [95, { verb: 'search', target: '“Storno” · src/Abrechnung' }],
      ]),
      status: 'attention',
      now: { label: 'ask', text: '' },
      question: t({
        de: 'Soll der Export auch stornierte Rechnungen enthalten?',
        en: 'Should the export also include cancelled invoices?',
      }),
    },
    {
      ...session('demo:2', 'codex', 'Suche', nowMs - 2000, {
        de: 'Lasttest für die Suche ergänzen',
        en: 'Add a load test for the search',
      }),
      ...turn('demo:2', 42, [
        [79, { verb: 'read', target: 'tests/load/search.js' }],
        [33, { verb: 'edit', target: 'src/Suche/QueryPlanner.cs', diff: { added: 42, removed: 7 } }],
        [18, { verb: 'edit', target: 'tests/load/thresholds.json', diff: { added: 6, removed: 2 } }],
        [2, { verb: 'run', target: 'npm run test:load -- --vus 50' }],
      ]),
      status: 'running',
      now: { label: 'command', text: '' },
    },
    {
      ...session('demo:3', 'claude', 'Doku', nowMs - 3000, {
        de: 'Release Notes für 4.2 entwerfen',
        en: 'Draft the release notes for 4.2',
      }),
      ...turn('demo:3', 4, [
        [191, { verb: 'read', target: 'docs/release-notes/4.1.md' }],
        [100, { verb: 'search', target: '“breaking change” · docs' }],
        [3, { verb: 'write', target: 'docs/release-notes/4.2.md', diff: { added: 58, removed: 0 } }],
      ]),
      status: 'running',
      now: { label: 'edit', text: '' },
      background: [
        {
          id: 'demo-bg-1',
          kind: 'agent',
          description: t({ de: 'Breaking Changes seit 4.1 sammeln', en: 'Collect the breaking changes since 4.1' }),
          startedAt: nowMs - 3 * MINUTE_MS,
        },
      ],
    },
  ];
}

function endedSessions(nowMs: number): BoardTaskDetail[] {
  return [
    finished(
      session('demo:4', 'codex', 'Web', nowMs - 19 * MINUTE_MS, {
        de: 'Einstellungsseite merkt sich das Farbschema',
        en: 'Settings page remembers the colour scheme',
      }),
      {
        de: 'Erledigt. Die Einstellungsseite merkt sich jetzt das gewählte Farbschema. Tests und Dokumentation sind angepasst.',
        en: 'Done. The settings page now remembers the chosen colour scheme. Tests and documentation are updated.',
      },
    ),
    {
      ...finished(
        session('demo:5', 'claude', 'Suche', nowMs - HOUR_MS, {
          de: 'Suchfilter prüfen',
          en: 'Validate the search filters',
        }),
        {
          de: 'Die Suche unterstützt Filtern, Sortieren und die Bedienung per Tastatur. Alle Prüfungen sind bestanden.',
          en: 'The search supports filtering, sorting and keyboard use. All checks passed.',
        },
      ),
      background: [
        {
          id: 'demo-bg-2',
          kind: 'command',
          description: t({
            de: 'Entwicklungsserver der Suche auf Port 5173',
            en: 'Dev server of the search on port 5173',
          }),
          startedAt: nowMs - 70 * MINUTE_MS,
        },
      ],
    },
    {
      ...session('demo:6', 'claude', 'Abrechnung', nowMs - 3 * HOUR_MS, {
        de: 'Migration der Mandantentabelle',
        en: 'Migration of the tenant table',
      }),
      outcome: 'interrupted',
      now: { label: 'interrupted', text: '' },
    },
    finished(
      session('demo:7', 'codex', 'Doku', nowMs - 2 * DAY_MS, {
        de: 'Installationsanleitung aktualisieren',
        en: 'Update the installation guide',
      }),
      {
        de: 'Die Anleitung beschreibt jetzt die Installation unter Windows und macOS.',
        en: 'The guide now covers the installation on Windows and macOS.',
      },
    ),
    finished(
      session('demo:8', 'claude', 'Web', nowMs - 9 * DAY_MS, {
        de: 'Abhängigkeiten aktualisieren',
        en: 'Update the dependencies',
      }),
      {
        de: 'Alle Pakete sind aktuell, Build und Tests laufen durch.',
        en: 'Every package is current, and the build and the tests pass.',
      },
    ),
  ];
}

function session(id: string, provider: BoardProvider, part: string, at: number, title: BilingualText): BoardTaskDetail {
  const project = `Kundenportal.${part}`;
  return {
    id,
    provider,
    title: t(title),
    project,
    cwd: `C:\\work\\${project}`,
    model: MODELS[provider],
    status: 'idle',
    lastMessage: '',
    now: { label: 'finished', text: '' },
    updatedAt: at,
    lastActivityAt: at,
    lastUserAt: at - 6 * MINUTE_MS,
    startedAt: at - 6 * MINUTE_MS,
    completionId: null,
    completedAt: 0,
    completionPreview: '',
    completionMessage: '',
    completionTruncated: false,
    outcome: null,
    waiting: null,
    question: '',
    toolCalls: [],
    background: [],
    activity: [],
    canOpen: true,
    lastKnown: false,
  };
}

function finished(task: BoardTaskDetail, result: BilingualText): BoardTaskDetail {
  const { id, updatedAt: at } = task;
  const text = t(result);
  return {
    ...task,
    outcome: 'completed',
    completionId: `${id}:result`,
    completedAt: at,
    completionPreview: text,
    completionMessage: text,
    lastMessage: text,
    activity: [
      { id: `${id}:a1`, kind: 'tool', label: 'read', text: '', at: at - 5 * MINUTE_MS },
      { id: `${id}:a2`, kind: 'tool', label: 'edit', text: '', at: at - 3 * MINUTE_MS },
      { id: `${id}:a3`, kind: 'tool', label: 'command', text: '', at: at - MINUTE_MS },
      { id: `${id}:result`, kind: 'result', label: null, text, at },
    ],
  };
}
