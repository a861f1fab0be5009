import { isDayKey } from '../../shared/analytics/aggregate/dayKeys.js';
import type { DemoDisplay } from '../../shared/bridge/status.js';
import { dayKeyOf } from '../../shared/i18n/formatters.js';
import type { Language } from '../../shared/i18n/texts.js';
import { invalid, type ValidationResult, valid } from '../../shared/model/validation.js';

export const DEMO_FLAG = '--demo';
export const DEMO_SHOTS_FLAG = '--demo-shots';
export const DEMO_ANCHOR_FLAG = '--demo-anchor';
export const DEMO_LANG_FLAG = '--demo-lang';
export const DEMO_DIR_FLAG = '--demo-dir';
export const DEMO_PRESET_FLAG = '--demo-preset';
export const DEMO_BADGE_FLAG = '--demo-badge';
export const DEMO_BAR_FLAG = '--demo-bar';
const VALUE_FLAGS = [DEMO_ANCHOR_FLAG, DEMO_LANG_FLAG, DEMO_DIR_FLAG, DEMO_PRESET_FLAG, DEMO_BADGE_FLAG, DEMO_BAR_FLAG];

/** The data that the demo shares with the calendar's, relative to the program's folder in a run from the sources. */
export const SOURCE_DEMO_DIR = '../DemoData/novlet';
/** The project's own days, for whoever does not have those. */
export const OWN_DEMO_DIR = 'demo';

export type DemoPreset = 'live' | 'website';

/** On `website` the window looks exactly like the real program's. */
export const DEMO_PRESETS: Readonly<Record<DemoPreset, DemoDisplay>> = {
  live: { badge: true, bar: true },
  website: { badge: false, bar: false },
};
const PRESET_NAMES: readonly DemoPreset[] = ['live', 'website'];

/** What the flags say that the demo shares with the screenshot run. */
export interface DemoOptions {
  readonly anchor: string;
  readonly language: Language | null;
  /** As it was typed. */
  readonly demoDir: string | null;
  readonly display: DemoDisplay;
}

export type DemoLaunch =
  | { readonly demo: false }
  | { readonly demo: 'invalid'; readonly message: string }
  | ({ readonly demo: true } & DemoOptions);

type Argv = readonly string[];

export function parseDemoLaunch(argv: Argv, nowMs: number): DemoLaunch {
  if (argv.includes(DEMO_FLAG)) {
    const options = readDemoOptions(argv, nowMs);
    return options.ok ? { demo: true, ...options.value } : { demo: 'invalid', message: options.error.message };
  }
  // Whoever types a flag of the demo expects one: quietly starting the real tracker would be the worst answer.
  const stray = argv.includes(DEMO_SHOTS_FLAG) ? undefined : VALUE_FLAGS.find((flag) => flagValue(argv, flag));
  return stray === undefined ? { demo: false } : { demo: 'invalid', message: `${stray} needs ${DEMO_FLAG}` };
}

export function readDemoOptions(argv: Argv, nowMs: number): ValidationResult<DemoOptions> {
  const anchor = readDemoAnchor(argv, nowMs);
  if (!anchor.ok) return anchor;
  const language = readDemoLanguage(argv);
  if (!language.ok) return language;
  const demoDir = readDemoDir(argv);
  if (!demoDir.ok) return demoDir;
  const display = readDemoDisplay(argv);
  if (!display.ok) return display;
  return valid({ anchor: anchor.value, language: language.value, demoDir: demoDir.value, display: display.value });
}

/** The value of the flag's first use, as `--flag value` or `--flag=value`; null without the flag. */
export function flagValue(argv: Argv, flag: string): { readonly value: string | undefined } | null {
  for (const [index, argument] of argv.entries()) {
    if (argument.startsWith(`${flag}=`)) return { value: argument.slice(flag.length + 1) };
    const next = argv[index + 1];
    if (argument === flag) return { value: next?.startsWith('--') ? undefined : next };
  }
  return null;
}

function readDemoAnchor(argv: Argv, nowMs: number): ValidationResult<string> {
  const { value } = flagValue(argv, DEMO_ANCHOR_FLAG) ?? { value: dayKeyOf(nowMs) };
  if (value !== undefined && isDayKey(value)) return valid(value);
  return expects(DEMO_ANCHOR_FLAG, `a day as YYYY-MM-DD, got ${quoted(value)}`);
}

function readDemoLanguage(argv: Argv): ValidationResult<Language | null> {
  const { value } = flagValue(argv, DEMO_LANG_FLAG) ?? { value: null };
  if (value === null || value === 'de' || value === 'en') return valid(value);
  return expects(DEMO_LANG_FLAG, `de or en, got ${quoted(value)}`);
}

function readDemoDir(argv: Argv): ValidationResult<string | null> {
  const { value = '' } = flagValue(argv, DEMO_DIR_FLAG) ?? { value: null };
  if (value?.trim() !== '') return valid(value);
  return expects(DEMO_DIR_FLAG, 'the folder of the demo data (world.json, scenarios/)');
}

function readDemoDisplay(argv: Argv): ValidationResult<DemoDisplay> {
  const { value } = flagValue(argv, DEMO_PRESET_FLAG) ?? { value: 'live' };
  const preset = PRESET_NAMES.find((name) => name === value);
  if (preset === undefined) return expects(DEMO_PRESET_FLAG, 'live or website');
  const badge = readSwitch(argv, DEMO_BADGE_FLAG, DEMO_PRESETS[preset].badge);
  if (!badge.ok) return badge;
  const bar = readSwitch(argv, DEMO_BAR_FLAG, DEMO_PRESETS[preset].bar);
  return bar.ok ? valid({ badge: badge.value, bar: bar.value }) : bar;
}

function readSwitch(argv: Argv, flag: string, otherwise: boolean): ValidationResult<boolean> {
  const given = flagValue(argv, flag);
  if (given === null) return valid(otherwise);
  return given.value === 'on' || given.value === 'off' ? valid(given.value === 'on') : expects(flag, 'on or off');
}

function expects(flag: string, what: string): ValidationResult<never> {
  return invalid(flag, `${flag} expects ${what}`);
}

function quoted(value: string | undefined): string {
  return value === undefined ? 'nothing' : `"${value}"`;
}

/** Null for a mix of the presenter's own. */
export function demoPresetOf({ badge, bar }: DemoDisplay): DemoPreset | null {
  return PRESET_NAMES.find((name) => DEMO_PRESETS[name].badge === badge && DEMO_PRESETS[name].bar === bar) ?? null;
}

export interface DemoDirSearch {
  readonly isPackaged: boolean;
  readonly appPath: string;
  readonly cwd: string;
  readonly exists: (folder: string) => boolean;
}

/** Whether a folder that was named holds demo data is for the loader to say. */
export function resolveDemoDir(
  demoDir: string | null,
  { isPackaged, appPath, cwd, exists }: DemoDirSearch,
  resolve: (base: string, folder: string) => string,
): { readonly demoDir: string } | { readonly message: string } {
  if (demoDir !== null) return { demoDir: resolve(cwd, demoDir) };
  if (isPackaged) {
    return {
      message:
        '--demo-dir <folder> is required: the installed novlet ships no demo data. ' +
        'Point it at web/Tools/DemoData/novlet of a Orvane checkout.',
    };
  }
  const shared = resolve(appPath, SOURCE_DEMO_DIR);
  return { demoDir: exists(shared) ? shared : resolve(appPath, OWN_DEMO_DIR) };
}
