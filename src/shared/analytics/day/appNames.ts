import { type AppFamily, appFamily, executableName, normalizeAppName } from '../../attribution/appFamily.js';
import { type AttrSignal, isRedacted, textField } from '../../attribution/attrSignal.js';
import { MORE_BROWSERS, meetingFamily } from '../../attribution/callNames.js';
import { TERMINAL_NAMES } from '../../attribution/carriers.js';
import { REDACTED_PROCESS_NAME } from '../../model/signals.js';
import { REDACTED_APP, UNKNOWN_APP } from '../constants.js';
import type { AppCategory } from '../dayAnalytics.js';

const CATEGORY_BY_FAMILY: Readonly<Record<AppFamily, AppCategory | null>> = {
  browser: 'browser',
  vs: 'ide',
  vscode: 'ide',
  teams: 'communication',
  outlook: 'communication',
  agent: 'agent',
  other: null,
};

/** What the families do not know. A machine records either the product's name or the executable's, so both stand here. */
const CATEGORY_BY_NAME: ReadonlyMap<string, AppCategory> = new Map([
  ...named('browser', MORE_BROWSERS),
  ...named('ide', [
    'rider',
    'rider64',
    'idea',
    'idea64',
    'intellij idea',
    'webstorm',
    'webstorm64',
    'pycharm',
    'pycharm64',
    'goland',
    'clion',
    'datagrip',
    'android studio',
    'studio64',
    'xcode',
    'cursor',
    'windsurf',
    'zed',
    'sublime_text',
    'sublime text',
    'notepad++',
    'git extensions',
    'gitextensions',
    'sourcetree',
    'github desktop',
    'githubdesktop',
    'fork',
    'winmerge',
    'winmergeu',
    'ssms',
    'sql server management studio',
    'azure data studio',
    ...TERMINAL_NAMES,
    // Only here: as carriers they would change the contexts of recorded days.
    'gnome-terminal-server',
    'kgx',
    'ptyxis',
    'konsole',
    'xfce4-terminal',
    'xterm',
  ]),
  ...named('communication', [
    'slack',
    'zoom',
    'webex',
    'discord',
    'skype',
    'telegram',
    'signal',
    'whatsapp',
    'whatsapp.root',
    'thunderbird',
    'thunderbird-bin',
    'mail',
    'hxoutlook',
    'windows mail',
  ]),
  ...named('office', [
    'winword',
    'microsoft word',
    'excel',
    'microsoft excel',
    'powerpnt',
    'microsoft powerpoint',
    'onenote',
    'microsoft onenote',
    'visio',
    'microsoft visio',
    'msaccess',
    'microsoft access',
    'soffice',
    'soffice.bin',
    'libreoffice',
    'pages',
    'numbers',
    'keynote',
    'acrobat',
    'acrord32',
    'adobe acrobat',
    'adobe acrobat reader',
  ]),
  ...named('agent', ['claude', 'chatgpt', 'chatgpt classic', 'codex', 'codex desktop', 'copilot', 'microsoft copilot']),
]);

/** For names that carry a version or an edition. */
const CATEGORY_BY_PREFIX: readonly (readonly [prefix: string, category: AppCategory])[] = [
  ['chatgpt', 'agent'],
  ['whatsapp', 'communication'],
  ['microsoft teams', 'communication'],
  ['jetbrains', 'ide'],
];

/** The publisher id in front of a package family name. */
const PUBLISHER_ID = /^[0-9a-f]{4,}\.(?=.)/i;

/** The name under which a window in front counts. */
export function windowAppName(row: AttrSignal): string {
  const processName = textField(row, 'ProcessName');
  if (isRedacted(row) || processName === REDACTED_PROCESS_NAME) return REDACTED_APP;
  return processName || UNKNOWN_APP;
}

/** The name under which a holder of the microphone counts. */
export function microphoneAppName(appLabel: string, processName: string): string {
  if (processName === REDACTED_PROCESS_NAME) return REDACTED_APP;
  if (appLabel !== '' && appLabel !== processName) return appLabel;
  return processName.trim().replace(PUBLISHER_ID, '') || UNKNOWN_APP;
}

export function appCategory(processName: string, fileName = ''): AppCategory {
  if (processName === REDACTED_PROCESS_NAME) return 'other';
  const ofFamily = CATEGORY_BY_FAMILY[appFamily(processName, fileName)];
  if (ofFamily !== null) return ofFamily;
  if (meetingFamily(processName, fileName) !== '') return 'communication';
  const names = [normalizeAppName(processName), executableName(fileName)];
  const found = [
    ...names.map((name) => CATEGORY_BY_NAME.get(name)),
    ...names.map((name) => CATEGORY_BY_PREFIX.find(([prefix]) => name.startsWith(prefix))?.[1]),
  ];
  return found.find((category) => category !== undefined) ?? 'other';
}

function named(category: AppCategory, names: readonly string[]): [string, AppCategory][] {
  return names.map((name) => [name, category]);
}
