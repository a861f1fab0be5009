import { z } from 'zod';
import { t } from '../i18n/texts.js';
import { LOCAL_SOURCE, SOURCE_ID_PATTERN } from '../model/signals.js';
import { sshAliasProblem } from '../remote/sshAlias.js';
import { folderOrNull, off, on, textList, whole } from './fields.js';

/** Folder names that the search for repositories never enters, here and on remote hosts. */
export const DEFAULT_GIT_IGNORE_DIRS: readonly string[] = ['node_modules', '.angular', 'bin', 'obj', 'dist'];

/** The file that `sed -i` writes beside the one it edits. A class, since `?` would also match the dot of `sedfoo.txt`. */
export const SED_TEMP_FILE_GLOB = `**/sed${'[a-zA-Z0-9]'.repeat(6)}`;

export const FILE_EXCLUDE_GLOBS_BEFORE_TEMP_FILES: readonly string[] = [
  '**/node_modules/**',
  '**/.git/**',
  '**/bin/**',
  '**/obj/**',
  '**/dist/**',
  '**/.angular/**',
  '**/.vs/**',
  '**/*.tmp',
  '**/~$*',
];

/** Files that editors write and remove again by themselves. */
export const TEMP_FILE_EXCLUDE_GLOBS: readonly string[] = [
  SED_TEMP_FILE_GLOB,
  '**/*.TMP',
  '**/*~',
  '**/*.swp',
  '**/*.swo',
  '**/.#*',
  // Vim creates and deletes this file to test whether it may write into a folder.
  '**/4913',
  '**/.~lock.*#',
];

export const DEFAULT_FILE_EXCLUDE_GLOBS: readonly string[] = [
  ...FILE_EXCLUDE_GLOBS_BEFORE_TEMP_FILES,
  ...TEMP_FILE_EXCLUDE_GLOBS,
];

export const FILE_EXCLUDE_GLOBS_BEFORE_VS: readonly string[] = FILE_EXCLUDE_GLOBS_BEFORE_TEMP_FILES.filter(
  (glob) => glob !== '**/.vs/**',
);

export const PREVIOUS_FILE_EXCLUDE_GLOB_DEFAULTS: readonly (readonly string[])[] = [
  FILE_EXCLUDE_GLOBS_BEFORE_VS,
  FILE_EXCLUDE_GLOBS_BEFORE_TEMP_FILES,
];

const ID_FORMAT = {
  de: 'id: a-z, 0-9 und „-“, höchstens 32 Zeichen',
  en: 'id: a-z, 0-9 and “-”, at most 32 characters',
};
const ID_RESERVED = { de: 'id: „local“ ist reserviert', en: 'id: “local” is reserved' };

/** One Linux machine that is read over SSH. Its paths are paths over there; a leading `~` is its home folder. */
export const RemoteHostSchema = z.object({
  /** Set once from the alias and never changed: the host's signals and stored state hang on it. */
  id: z
    .string()
    .regex(SOURCE_ID_PATTERN, { error: () => t(ID_FORMAT) })
    .refine((id) => id !== LOCAL_SOURCE, { error: () => t(ID_RESERVED) }),
  /** A `Host` of the user's SSH configuration, or `user@host`. */
  sshAlias: z.string().refine((alias) => sshAliasProblem(alias) === null, {
    error: (issue) => sshAliasProblem(issue.input) ?? undefined,
  }),
  label: z.string().trim().min(1),
  enabled: on,
  git: z
    .object({
      enabled: on,
      roots: textList(),
      ignoreDirs: textList(DEFAULT_GIT_IGNORE_DIRS),
      authorEmails: textList(),
      pollSec: whole(60, { min: 1 }),
    })
    .prefault({}),
  claude: z.object({ enabled: on, projectsDir: folderOrNull }).prefault({}),
  codex: z.object({ enabled: on, sessionsDir: folderOrNull }).prefault({}),
  copilot: z.object({ enabled: on, sessionStateDir: folderOrNull }).prefault({}),
  files: z
    .object({
      /** Off until asked for: polling a whole tree costs the host something. */
      enabled: off,
      includeFolders: textList(),
      excludeGlobs: textList(DEFAULT_FILE_EXCLUDE_GLOBS),
      pollSec: whole(60, { min: 1 }),
    })
    .prefault({}),
  sessions: z.object({ enabled: on, pollSec: whole(300, { min: 1 }) }).prefault({}),
  /** Whether the host's history is read at its very first start. */
  importHistory: on,
});

export type RemoteHost = z.output<typeof RemoteHostSchema>;

const MAX_ID_LENGTH = 32;

/** The permanent id of a new host: a readable slug of its alias that no other host bears. */
export function slugFromAlias(alias: string, existingIds: readonly string[] = []): string {
  const taken = new Set([LOCAL_SOURCE, ...existingIds.map((id) => id.toLowerCase())]);
  const slug = alias
    .slice(alias.lastIndexOf('@') + 1)
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '');
  const base = cutSlug(slug, MAX_ID_LENGTH) || 'host';
  let candidate = base;
  for (let n = 2; taken.has(candidate); n++) {
    const suffix = `-${n}`;
    candidate = cutSlug(base, MAX_ID_LENGTH - suffix.length) + suffix;
  }
  return candidate;
}

function cutSlug(slug: string, length: number): string {
  return slug.slice(0, length).replace(/-+$/, '');
}
