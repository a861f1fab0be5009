import { MINUTE_MS } from '../../../../shared/base/time.js';
import type { StoredSignal, WindowActiveData } from '../../../../shared/model/signals.js';
import { REDACTED_PROCESS_NAME } from '../../../../shared/model/signals.js';
import { type At, type Dice, intervalRow } from './dayGrid.js';
import { FIXTURE_HUDDLE_CHAT_TITLE } from './facts.js';

/** What was in front all day: each phase switches between its windows, and the huddle lies on top. */
export function windowRows(at: At, dice: Dice): StoredSignal[] {
  const huddleChatMs = at('16:39') + 30_000;
  const huddle = (beginMs: number, endMs: number, title: string) =>
    intervalRow('window.active', beginMs, endMs, { ProcessId: 4900, ...chat(title), redacted: false });
  return [
    huddle(at('16:39'), huddleChatMs, 'Transparent Window'),
    huddle(huddleChatMs, at('16:46'), FIXTURE_HUDDLE_CHAT_TITLE),
  ].reduce(overlayWindow, phaseRows(at, dice));
}

type Front = Pick<WindowActiveData, 'ProcessName' | 'WindowTitle' | 'FileName'>;

const application =
  (ProcessName: string, FileName: string, titleEnd = '') =>
  (title: string): Front => ({ ProcessName, WindowTitle: title + titleEnd, FileName });

// Half of the process names are the friendly ones that Windows reports, half those of the executables.
const USER_PROGRAMS = 'C:\\Users\\demo\\AppData\\Local';
const PROGRAMS = 'C:\\Program Files';
const code = application('Code', `${USER_PROGRAMS}\\Programs\\Microsoft VS Code\\Code.exe`, ' - Visual Studio Code');
const studio = application(
  'Microsoft Visual Studio',
  `${PROGRAMS}\\Microsoft Visual Studio\\2026\\Enterprise\\Common7\\IDE\\devenv.exe`,
  ' - Microsoft Visual Studio',
);
const browser = application(
  'Google Chrome',
  `${PROGRAMS}\\Google\\Chrome\\Application\\chrome.exe`,
  ' - Google Chrome',
);
const terminal = application('WindowsTerminal', `${PROGRAMS}\\WindowsApps\\WindowsTerminal.exe`);
const mail = application(
  'Microsoft Outlook',
  `${PROGRAMS}\\Microsoft Office\\root\\Office16\\OUTLOOK.EXE`,
  ' - Outlook',
);
const teams = application('ms-teams', `${PROGRAMS}\\WindowsApps\\MSTeams\\ms-teams.exe`, ' | Microsoft Teams');
const explorer = application('explorer', 'C:\\Windows\\explorer.exe');
const agentApp = application('claude', `${USER_PROGRAMS}\\Programs\\claude\\claude.exe`);
const chat = application('Slack', `${USER_PROGRAMS}\\slack\\slack.exe`);

const CUSTOMER = [code('kunde.ts - Aurora.Web'), studio('Kunde.cs - Aurora.Web')] as const;
const DUNNING = [code('mahnlauf.ts - Aurora.Web'), studio('Skontoberechnung.cs - Aurora.Web')];
const SIGN_IN = [code('anmeldung.ts - Aurora.Web'), studio('Merkmalpruefung.cs - Aurora.Web')];
const PHRASE_SPELLINGS = [
  code('Skonto-Berechnung.md - Aurora.Web'),
  studio('SkontoBerechnung.cs - Aurora.Web'),
  browser('Skonto Berechnung · Aurora.Web'),
];
const OVERVIEW = browser('Aurora.Web · Übersicht');
const GIT_LOG = terminal('git log --oneline');
const INBOX = mail('Posteingang - demo@example.invalid');
const REPLY = mail('AW: Zeitplan');
const MEETING = teams('Wochenplanung');
const AGENT = agentApp('Claude');

/** A window that is listed twice is twice as likely. */
const PHASES: readonly (readonly [from: string, to: string, picks: readonly Front[]])[] = [
  ['07:12', '08:30', [CUSTOMER[0], code('liste.html - Aurora.Web'), CUSTOMER[1], OVERVIEW, explorer('Aurora.Web')]],
  ['08:30', '09:00', [INBOX, REPLY]],
  ['09:00', '09:45', [MEETING, MEETING, MEETING, INBOX]],
  // One block in one workspace, with two topics.
  ['09:45', '10:50', [...DUNNING, ...DUNNING, OVERVIEW, GIT_LOG, ...PHRASE_SPELLINGS]],
  ['10:50', '12:00', [...SIGN_IN, ...SIGN_IN, OVERVIEW, GIT_LOG]],
  // Only the two Claude sessions say what this time was about.
  ['13:08', '14:58', [AGENT, terminal('PowerShell'), AGENT, browser('Wetterbericht'), GIT_LOG]],
  ['15:25', '16:30', [...CUSTOMER, OVERVIEW, chat('#allgemein – Beispielteam')]],
  ['16:30', '17:00', [REPLY, chat('#hilfe – Beispielteam'), browser('Handbuch')]],
  [
    '17:00',
    '18:32',
    [
      code('notiz.md - Helios'),
      code('zeitplan.ts - Helios'),
      terminal('npm run build – Helios'),
      browser('Änderung 12 - Helios'),
      studio('Zeitplan.cs - Helios'),
    ],
  ],
];

const REDACTED_SEGMENT = 42;
const REDACTED: WindowActiveData = {
  ProcessId: null,
  ProcessName: REDACTED_PROCESS_NAME,
  WindowTitle: '',
  FileName: '',
  redacted: true,
};
/** Twelve switches of five seconds each, the hard case for the columns of the track. */
const FLURRY = { first: 60, last: 71, lengthMs: 5000 };

function phaseRows(at: At, dice: Dice): StoredSignal[] {
  const rows: StoredSignal[] = [];
  for (const [from, to, picks] of PHASES) {
    for (let beginMs = at(from); beginMs < at(to); ) {
      const segment = rows.length;
      const data = { ProcessId: 4000 + segment, ...dice.pick(picks), redacted: false };
      const endMs = Math.min(beginMs + lengthMsOf(segment, dice), at(to));
      rows.push(intervalRow('window.active', beginMs, endMs, segment === REDACTED_SEGMENT ? REDACTED : data));
      beginMs = endMs + (dice.next() < 0.15 ? MINUTE_MS : 0);
    }
  }
  return rows;
}

function lengthMsOf(segment: number, dice: Dice): number {
  if (segment >= FLURRY.first && segment <= FLURRY.last) return FLURRY.lengthMs;
  return dice.next() < 0.2 ? 4000 + dice.draw(20_000) : (1 + dice.draw(7)) * MINUTE_MS;
}

/** Of the rows under the overlay, what lies before and after it stays. */
function overlayWindow(rows: readonly StoredSignal[], overlay: StoredSignal): StoredSignal[] {
  const [fromMs, toMs] = [overlay.beginMs, overlay.endMs ?? overlay.beginMs];
  const rest = rows.flatMap(({ type, beginMs, endMs, data }) =>
    [
      intervalRow(type, beginMs, Math.min(endMs ?? beginMs, fromMs), data),
      intervalRow(type, Math.max(beginMs, toMs), endMs, data),
    ].filter((piece) => piece.beginMs < (piece.endMs ?? 0)),
  );
  return [...rest, overlay];
}
