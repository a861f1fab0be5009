import type { RepoInfo } from '../../../../shared/model/repo.js';
import type { GitEventKind } from '../../../../shared/model/signals.js';

// What the synthetic day holds, for the checks to compare with. Every name is invented, because the pictures of a run
// are passed around; and none has an umlaut or a German word unless a list below names it, because the English window
// is searched for German.

export const REPO_A = 'C:\\arbeit\\Aurora.Web';
const REPO_B = 'C:\\arbeit\\Helios';
export const REPO_B_WORKTREE = 'C:\\arbeit\\Helios-feat-zeitplan';
/** A tracked folder that holds two repositories. */
export const REPOS_FOLDER = 'C:\\arbeit\\repos';
export const REMOTE_REPO = '/home/demo/src/Aurora.Api';
const FIXTURE_IDLE_REPO_LABEL = 'Polarstern.Archiv';
export const FIXTURE_COMMITTER = 'Demo Person <demo@example.invalid>';

const REPO_A_KEY = 'git.example.invalid/demo/aurora-web';
const REPO_B_KEY = 'git.example.invalid/demo/helios';

/** In place of what the git collector would have found. Nothing of the day touches the last one. */
export const FIXTURE_REPOS: readonly RepoInfo[] = [
  { workTree: REPO_A, key: REPO_A_KEY, isMain: true },
  { workTree: REPO_B, key: REPO_B_KEY, isMain: true },
  { workTree: REPO_B_WORKTREE, key: REPO_B_KEY, isMain: false },
  {
    workTree: `C:\\arbeit\\${FIXTURE_IDLE_REPO_LABEL}`,
    key: 'git.example.invalid/demo/polarstern-archiv',
    isMain: true,
  },
];

/** Stands in three window titles of the morning; its second word never stands alone. */
export const FIXTURE_PHRASE = { key: 'skonto berechnung', display: 'Skonto Berechnung', lonely: 'berechnung' } as const;

const HUDDLE_PARTNER = 'Mira Talberg';
export const FIXTURE_HUDDLE_CHAT_TITLE = `${HUDDLE_PARTNER} - Beispielteam - Slack`;
export const FIXTURE_HUDDLE_LABEL = `Huddle: ${HUDDLE_PARTNER}`;
export const FIXTURE_HUDDLE_HINT = 'Name aus dem geöffneten Chat, nicht aus dem Huddle';

// The calls, in minutes after midnight.
export const CALL_FROM_MINUTES = 16 * 60 + 34;
export const CALL_TO_MINUTES = 16 * 60 + 46;
export const TITLED_CALL_FROM_MINUTES = 9 * 60 + 4;
export const TITLED_CALL_TO_MINUTES = 9 * 60 + 30;
export const TITLED_CALL_LABEL = 'Besprechung: Wochenplanung';
/** Five seconds of this minute, which are too few for a meeting. */
export const BRIEF_CAPTURE_MINUTES = 14 * 60 + 13;
export const BRIEF_HEAD = 'Mikrofon aktiv';
export const BRIEF_LABEL = 'Besprechung (Teams)';

export const FIXTURE_WIFI = {
  /** Longest connected first. */
  connected: ['Buero-Gast', 'Heimnetz-5G', 'Cafe-Eck'],
  intervals: 4,
  /** The hidden one counts. */
  networks: 12,
  selection: { from: [13, 0], to: [14, 0] },
  selectionRows: ['Cafe-Eck', 'Buero-Gast', 'Stadtwerke-Free'],
} as const;

export const FIXTURE_LEVEL_ONE_REPOS = ['Kundenportal.Abrechnung', 'Lager-Import'] as const;
/** Holds all changes of the second of them. */
export const FIXTURE_COMMON_FOLDER = 'src/rechnung/export';
/** Lies beside them, above the level of their folder. */
export const FIXTURE_LEVEL_ONE_FILE = 'notizen.md';
export const FIXTURE_INCLUDE_FOLDERS = [REPO_A, REPO_B_WORKTREE, REPOS_FOLDER] as const;
export const FIXTURE_FOLDER_LEVELS: Readonly<Record<string, number>> = { [REPO_A]: 0, [REPOS_FOLDER]: 1 };
export const FIXTURE_FIRST_COLUMN_FOLDERS: readonly string[] = [
  REPO_A,
  REPO_B_WORKTREE,
  ...FIXTURE_LEVEL_ONE_REPOS.map((name) => `${REPOS_FOLDER}\\${name}`),
];

export const FIXTURE_COLOUR_CHECK = {
  aurora: { context: `repo:${REPO_A_KEY}`, workTree: REPO_A, folder: 'Aurora.Web' },
  /** Only the worktree has a Claude session. */
  helios: { context: `repo:${REPO_B_KEY}`, worktree: REPO_B_WORKTREE, main: REPO_B },
  /** They belong to no context. */
  outsideFolders: FIXTURE_LEVEL_ONE_REPOS,
} as const;

/** What the collective row of 10:00 recorded; both folders are new as a whole. */
export const FIXTURE_BURST_FOLDERS = [
  { relative: 'release/win-unpacked/resources', count: 1520 },
  { relative: 'release/win-unpacked/locales', count: 640 },
] as const;
export const FIXTURE_BURST_COMMON_FOLDER = 'release/win-unpacked';
export const FIXTURE_BURST_CREATED = FIXTURE_BURST_FOLDERS[0].count + FIXTURE_BURST_FOLDERS[1].count;
export const FIXTURE_BURST_COUNT = 2431;
/** The collective row of 16:00, written as they were before they named folders. */
export const FIXTURE_OLD_BURST_COUNT = 380;
export const FIXTURE_BURST_TOTAL = FIXTURE_BURST_COUNT + FIXTURE_OLD_BURST_COUNT;

export const BRANCH_A = 'feat/4711-kundenliste';
export const BRANCH_B = 'feat/6021-zeitplan';

export const FIXTURE_COMMITS = (
  [
    ['08:31', REPO_A, 'Aurora.Web: Kundenliste sortiert', 4, 1],
    ['09:26', REPO_A, 'Aurora.Web: Mahnlauf berechnet das Skonto', 120, 30],
    ['10:47', REPO_A, 'Aurora.Web: Mahnlauf schreibt die Skontozeile', 8, 2],
    ['11:36', REPO_A, 'Aurora.Web: Anmeldung prüft das Merkmal', 260, 40],
    ['13:58', REPO_B_WORKTREE, 'Helios: Rundung auf Viertelstunden', 15, 3],
    ['14:42', REPO_B_WORKTREE, 'Aufräumen: ungenutzte Hilfsklassen entfernt', 2, 1],
    ['16:51', REPO_A, 'Doku: Anleitung für die Auswertung', 60, 12],
    ['18:12', REPO_B, 'Helios: Protokollzeilen gekürzt', 30, 0],
  ] as const
).map(([time, repo, subject, insertions, deletions]) => ({ time, repo, subject, insertions, deletions }));
export const FIXTURE_COMMIT_SUBJECTS: readonly string[] = FIXTURE_COMMITS.map(({ subject }) => subject);

export const FIXTURE_GIT_EVENTS: readonly {
  readonly hour: number;
  readonly minute: number;
  readonly repo: string;
  readonly kind: GitEventKind;
  readonly ref: string;
  readonly detail: string;
}[] = [
  { hour: 8, minute: 2, repo: REPO_A, kind: 'pull', ref: 'origin', detail: 'Fast-forward' },
  { hour: 12, minute: 55, repo: REPO_B_WORKTREE, kind: 'stash', ref: BRANCH_B, detail: 'halb fertig' },
  { hour: 14, minute: 40, repo: REPO_B_WORKTREE, kind: 'rebase', ref: BRANCH_B, detail: '' },
  { hour: 17, minute: 22, repo: REPO_A, kind: 'merge', ref: BRANCH_A, detail: 'Fast-forward' },
  { hour: 17, minute: 25, repo: REPO_A, kind: 'push', ref: 'origin/main', detail: '' },
];

const FIXTURE_SHORT_SESSION_TITLE = 'Aurora.Web: Saldenliste';
/** What the three Claude sessions of this machine are called now. */
export const FIXTURE_SESSION_TITLES = [
  'Kundenliste: Filter über mehrere Spalten',
  'Zeitplan: Rundung auf Viertelstunden (WI 6021)',
  FIXTURE_SHORT_SESSION_TITLE,
] as const;
/** What the second one was called at first. */
export const FIXTURE_FORMER_SESSION_TITLE = 'Zeitplan: Feiertage übernehmen';
export const FIXTURE_FIRST_PROMPTS = [
  'Bitte sortiere die Kundenliste nach dem letzten Kontakt',
  'Warum rundet der Zeitplan die Pausen falsch?',
  'In welcher Reihenfolge stehen die Zeilen der Saldenliste?',
] as const;
export const MAIN_MODEL = 'claude-opus-5';
export const SUBAGENT_MODEL = 'claude-haiku-4-5';
export const USAGE_PER_PROMPT = {
  input: 900,
  output: 4200,
  cacheRead: 88_000,
  cacheCreation5m: 6400,
  cacheCreation1h: 1200,
} as const;
/** Every third prompt of a session sends a subagent off. */
export const SUBAGENT_USAGE = {
  input: 1800,
  output: 700,
  cacheRead: 12_000,
  cacheCreation5m: 0,
  cacheCreation1h: 0,
} as const;

/** Its first prompt: Codex writes no title. */
export const FIXTURE_CODEX_SESSION_TITLE = 'Ladezeiten der Kundenliste messen';
export const FIXTURE_CODEX_SPLIT = { userMinutes: 20, agentMinutes: 45, idleMinutes: 10 } as const;
/** Has no list price. */
export const CODEX_MODEL = 'gpt-test-1';

export const FIXTURE_REMOTE_SOURCE = { id: 'devbox', label: 'Dev-Box' } as const;
export const FIXTURE_REMOTE_SESSION_TITLE = 'Aurora.Api: Healthcheck';
export const FIXTURE_REMOTE_FIRST_PROMPT = 'Healthcheck-Endpunkt ergänzen';
export const FIXTURE_SSH_SESSION = { tty: 'pts/1', from: '192.0.2.17' } as const;

/** The morning note, the two lines of the review, the evening note, and what a check rewrites that one to. */
export const FIXTURE_NOTE_TEXTS = [
  'Tagesplanung, Mails zum Aurora-Release gesichtet',
  'Review Zeitplan-Rundung mit Jonas',
  'Viertelstunden passen, Rundung bleibt kaufmännisch',
  'Abrechnungslauf hängt bei Skonto, morgen weiter',
  'Abrechnungslauf: Skonto-Fehler gefunden',
] as const;
