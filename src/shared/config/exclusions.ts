import { z } from 'zod';
import { REDACTED_PROCESS_NAME } from '../model/signals.js';

/** What a rule looks at; every key present has to match. */
export const ExclusionMatchSchema = z
  .object({
    name: z.string().min(1).exactOptional(),
    pathGlob: z.string().min(1).exactOptional(),
    bundleId: z.string().min(1).exactOptional(),
    titleRegex: z
      .string()
      .min(1)
      .refine((pattern) => titlePattern(pattern) !== null, 'titleRegex must be a valid regular expression')
      .exactOptional(),
  })
  .refine((match) => Object.keys(match).length > 0, 'match needs at least one of name, pathGlob, bundleId, titleRegex');

/** A rule for windows in which sensitive things happen. */
export const ExclusionRuleSchema = z.object({
  match: ExclusionMatchSchema,
  /** `drop` records nothing, not even the time; `redact` keeps the time but no identity. */
  mode: z.enum(['drop', 'redact']),
  label: z.string().exactOptional(),
});

export type ExclusionRule = z.output<typeof ExclusionRuleSchema>;

export const PASSWORD_MANAGER_PROCESS_NAMES = [
  '1Password',
  'KeePass',
  'KeePassXC',
  'Bitwarden',
  'LastPass',
  'Dashlane',
  'Enpass',
] as const;

/** The English and German titles of private browser windows. */
export const PRIVATE_WINDOW_TITLE_REGEX = 'InPrivate|Incognito|Inkognito|Private Browsing|Privates Fenster';

/**
 * The program's own windows, under this name and its two former ones. It matches the title because the process name
 * differs between a development run and an installed build.
 */
export const TRACKER_WINDOW_EXCLUSION: ExclusionRule = {
  match: { titleRegex: '^Orvane (Novlet|Pendrel|Zemrik)' },
  mode: 'drop',
  label: 'Tracker window (this program)',
};

/** The patterns of that rule from before the changes of name. */
export const LEGACY_TRACKER_TITLE_REGEXES: readonly string[] = ['^Orvane Zemrik', '^Orvane (Pendrel|Zemrik)'];

/** The default rules from before the tracker's own window was left out. */
export const PREVIOUS_EXCLUSIONS: readonly ExclusionRule[] = [
  ...PASSWORD_MANAGER_PROCESS_NAMES.map(
    (name): ExclusionRule => ({ match: { name }, mode: 'redact', label: `Password manager (${name})` }),
  ),
  { match: { titleRegex: PRIVATE_WINDOW_TITLE_REGEX }, mode: 'redact', label: 'Private browsing window' },
];

export const DEFAULT_EXCLUSIONS: readonly ExclusionRule[] = [...PREVIOUS_EXCLUSIONS, TRACKER_WINDOW_EXCLUSION];

/** What the rules read of a window sample. */
export interface WindowIdentity {
  readonly processName?: string;
  /** The path of the executable. */
  readonly path?: string;
  readonly title?: string;
  readonly bundleId?: string;
}

export interface ExclusionDecision {
  readonly action: 'keep' | 'drop' | 'redact';
  /** The rule that decided. */
  readonly rule?: ExclusionRule;
}

interface CompiledGlob {
  readonly source: string;
  readonly caseSensitive: RegExp;
  readonly caseInsensitive: RegExp;
  readonly windowsStyle: boolean;
}

interface CompiledRule {
  readonly rule: ExclusionRule;
  readonly name?: string;
  readonly pathGlob?: CompiledGlob;
  readonly bundleId?: string;
  readonly titleRegex?: RegExp;
}

export interface CompiledExclusions {
  readonly rules: readonly CompiledRule[];
}

export const NO_EXCLUSIONS: CompiledExclusions = { rules: [] };

/** Prepares a rule list. An unusable rule is skipped: it must never keep the tracker from recording. */
export function compileExclusions(rules: readonly unknown[]): CompiledExclusions {
  const compiled: CompiledRule[] = [];
  for (const entry of rules) {
    const parsed = ExclusionRuleSchema.safeParse(entry);
    if (parsed.success) {
      compiled.push(compileRule(parsed.data));
    }
  }
  return { rules: compiled };
}

/** What to do with a window sample: the first rule that matches decides. Without a sample there is nothing to keep. */
export function applyExclusions(win: WindowIdentity | null, compiled: CompiledExclusions): ExclusionDecision {
  if (win === null) {
    return { action: 'drop' };
  }
  const decisive = compiled.rules.find((entry) => matches(entry, win));
  return decisive === undefined ? { action: 'keep' } : { action: decisive.rule.mode, rule: decisive.rule };
}

/** What is kept of a redacted window. All of them are equal, so that consecutive ones become one segment. */
export function redactWindow(): { processId: null; processName: string; path: ''; title: '' } {
  return { processId: null, processName: REDACTED_PROCESS_NAME, path: '', title: '' };
}

export function stripTitle<Win extends WindowIdentity>(win: Win): Win {
  return win.title === '' ? win : { ...win, title: '' };
}

/** One form of a process name, whatever its case and with or without `.exe`. */
export function normalizeProcessName(name: string | undefined): string {
  return (name ?? '')
    .trim()
    .toLowerCase()
    .replace(/\.exe$/, '');
}

/** True for a path with a drive letter or a network share, which is compared without regard to case. */
export function looksLikeWindowsPath(text: string): boolean {
  return /^([a-z]:[\\/]|\\\\)/i.test(text);
}

/** The anchored pattern of a glob with `**`, `*` and `?`, in which either slash stands for both. */
export function globToRegExp(glob: string, caseInsensitive = false): RegExp {
  const pattern = glob.replace(/\*{2,}[\\/]?|./gs, (token) => {
    if (token.startsWith('**')) {
      return /[\\/]$/.test(token) ? '(?:.*[\\\\/])?' : '.*';
    }
    switch (token) {
      case '*':
        return '[^\\\\/]*';
      case '?':
        return '[^\\\\/]';
      case '/':
      case '\\':
        return '[\\\\/]';
      default:
        return /[.+^${}()|[\]]/.test(token) ? `\\${token}` : token;
    }
  });
  return new RegExp(`^${pattern}$`, caseInsensitive ? 'is' : 's');
}

function compileRule(rule: ExclusionRule): CompiledRule {
  const { name, pathGlob, bundleId, titleRegex } = rule.match;
  const title = titleRegex === undefined ? null : titlePattern(titleRegex);
  return {
    rule,
    ...(name !== undefined && { name: normalizeProcessName(name) }),
    ...(pathGlob !== undefined && { pathGlob: compileGlob(pathGlob) }),
    ...(bundleId !== undefined && { bundleId: normalizeBundleId(bundleId) }),
    ...(title !== null && { titleRegex: title }),
  };
}

function compileGlob(source: string): CompiledGlob {
  return {
    source,
    caseSensitive: globToRegExp(source),
    caseInsensitive: globToRegExp(source, true),
    windowsStyle: looksLikeWindowsPath(source) || source.includes('\\'),
  };
}

function matches(entry: CompiledRule, win: WindowIdentity): boolean {
  return (
    (entry.name === undefined || entry.name === normalizeProcessName(win.processName)) &&
    (entry.pathGlob === undefined || matchesPath(entry.pathGlob, win.path ?? '')) &&
    (entry.bundleId === undefined || entry.bundleId === normalizeBundleId(win.bundleId ?? '')) &&
    (entry.titleRegex === undefined || entry.titleRegex.test(win.title ?? ''))
  );
}

function matchesPath(glob: CompiledGlob, path: string): boolean {
  const ignoresCase = glob.windowsStyle || looksLikeWindowsPath(path);
  return (ignoresCase ? glob.caseInsensitive : glob.caseSensitive).test(path);
}

function normalizeBundleId(bundleId: string): string {
  return bundleId.trim().toLowerCase();
}

function titlePattern(source: string): RegExp | null {
  try {
    return new RegExp(source, 'i');
  } catch {
    // The user's pattern is no regular expression.
    return null;
  }
}
