import { z } from 'zod';
import { inQuotes } from '../base/text.js';
import { t, tf } from '../i18n/texts.js';
import { sameJson } from '../model/sameJson.js';
import { AGENT_KINDS } from '../model/signals.js';
import { isPlainObject } from '../model/validation.js';
import { DEFAULT_NOTE_SHORTCUT, MAX_ACCELERATOR_LENGTH, normalizeAccelerator } from '../notes/accelerator.js';
import { DEFAULT_EXCLUSIONS, ExclusionRuleSchema } from './exclusions.js';
import { folderOrNull, off, on, textList, whole } from './fields.js';
import { DEFAULT_ALLOWED_ORIGINS } from './origins.js';
import { DEFAULT_FILE_EXCLUDE_GLOBS, DEFAULT_GIT_IGNORE_DIRS, RemoteHostSchema } from './remoteHosts.js';

export const COST_CURRENCIES = ['EUR', 'USD'] as const;
export const UI_LANGUAGES = ['system', 'de', 'en'] as const;
export const UI_THEMES = ['system', 'light', 'dark'] as const;

/** Where a session title comes from: the agent's own title, the first prompt, or only the name of the workspace. */
export const TITLE_MODES = ['summary', 'firstPrompt', 'workspaceOnly'] as const;

/** The former name of `workspaceOnly`. */
export const LEGACY_WORKSPACE_ONLY_TITLE_MODE = 'projectOnly';

export const MAX_FOLDER_LEVEL = 4;

/** While it is taken, the next nine are tried. */
export const DEFAULT_API_PORT = 41_337;

/** A slot of the palette or a free colour. */
export const COLOUR_CHOICE_PATTERN = /^(w[0-9]|#[0-9a-f]{6})$/;

export type UiLanguage = (typeof UI_LANGUAGES)[number];
export type UiTheme = (typeof UI_THEMES)[number];
export type TitleMode = (typeof TITLE_MODES)[number];

const COLOUR_FORMAT = { de: 'Farbe: w0 … w9 oder #rrggbb', en: 'Colour: w0 … w9 or #rrggbb' };
const SHORTCUT_FORMAT = {
  de: 'Keine gültige Tastenkombination: sie braucht Strg, Alt oder Win und genau eine Taste.',
  en: 'Not a valid key combination: it needs Ctrl, Alt or Win and exactly one key.',
};
const DOUBLE_HOST_ID = {
  de: (id: string) => `id „${id}“ ist doppelt vergeben`,
  en: (id: string) => `id “${id}” is used twice`,
};

/** The colours that the user pinned to work contexts, by context key. */
export const ColourSettingsSchema = z
  .object({
    byContext: z
      .record(
        z.string().trim().min(1).max(500),
        z.object({
          colour: z
            .string()
            .trim()
            .toLowerCase()
            .regex(COLOUR_CHOICE_PATTERN, { error: () => t(COLOUR_FORMAT) }),
          /** Shown in the settings for a context that is not part of the day on screen. */
          label: z.string().max(200).prefault(''),
        }),
      )
      .prefault({}),
  })
  .prefault({});

/** What an agent really costs per month, in the currency of `usage.currency`. */
const SubscriptionSchema = z.object({
  agent: z.enum(AGENT_KINDS),
  label: z.string().trim().max(80).prefault(''),
  monthlyUsd: z.number().min(0).max(100_000),
});

const ShortcutSchema = z
  .string()
  .max(MAX_ACCELERATOR_LENGTH)
  .transform((text, ctx) => {
    const accelerator = normalizeAccelerator(text);
    if (accelerator === null) {
      ctx.addIssue({ code: 'custom', message: t(SHORTCUT_FORMAT) });
      return z.NEVER;
    }
    return accelerator;
  })
  .prefault(DEFAULT_NOTE_SHORTCUT);

const TitleModeSchema = z
  .preprocess((mode) => (mode === LEGACY_WORKSPACE_ONLY_TITLE_MODE ? 'workspaceOnly' : mode), z.enum(TITLE_MODES))
  .prefault('summary');

const HostListSchema = z.array(RemoteHostSchema).superRefine(
  (hosts: readonly unknown[], ctx) => {
    const seen = new Set<string>();
    for (const [index, host] of hosts.entries()) {
      const id = isPlainObject(host) ? host['id'] : undefined;
      if (typeof id !== 'string') {
        continue;
      }
      if (seen.has(id)) {
        ctx.addIssue({ code: 'custom', path: [index, 'id'], message: tf(DOUBLE_HOST_ID, id) });
      }
      seen.add(id);
    }
  },
  // Without this, any other issue in the list would hide the repeated ids.
  { when: (payload) => Array.isArray(payload.value) },
);

/** The whole configuration: every key has a default, so that the empty object is complete. */
export const TrackerConfigSchema = z.object({
  userActive: z
    .object({
      idleThresholdSec: whole(300, { min: 1 }),
      pollSec: whole(5, { min: 1 }),
    })
    .prefault({}),
  computerActive: z.object({ heartbeatSec: whole(30, { min: 1 }) }).prefault({}),
  windows: z
    .object({
      enabled: on,
      pollSec: whole(2, { min: 1 }),
      minSegmentSec: whole(30, { min: 1 }),
      mergeGapSec: whole(5, { min: 0 }),
      recordTitles: on,
      exclusions: z.array(ExclusionRuleSchema).prefault([...DEFAULT_EXCLUSIONS]),
    })
    .prefault({}),
  files: z
    .object({
      enabled: off,
      includeFolders: textList(),
      folderLevels: z.record(z.string().min(1), z.int().min(0).max(MAX_FOLDER_LEVEL)).prefault({}),
      excludeGlobs: textList(DEFAULT_FILE_EXCLUDE_GLOBS),
      bucketMinutes: whole(5, { min: 1 }),
      burstThreshold: whole(200, { min: 1 }),
    })
    .prefault({}),
  git: z
    .object({
      enabled: on,
      roots: textList(),
      maxDepth: whole(4, { min: 1 }),
      authorEmails: textList(),
      pollSec: whole(60, { min: 1 }),
      backfillDays: whole(90, { min: 0 }),
      ignoreDirs: textList(DEFAULT_GIT_IGNORE_DIRS),
    })
    .prefault({}),
  claude: z
    .object({
      enabled: on,
      projectsDir: folderOrNull,
      scanSec: whole(60, { min: 1 }),
      blockGapMinutes: whole(30, { min: 1 }),
      /** Title and prompt text of all three agents. */
      titles: TitleModeSchema,
      recordPromptText: off,
    })
    .prefault({}),
  codex: z
    .object({
      enabled: on,
      sessionsDir: folderOrNull,
      scanSec: whole(60, { min: 1 }),
      blockGapMinutes: whole(30, { min: 1 }),
    })
    .prefault({}),
  copilot: z
    .object({
      enabled: on,
      sessionStateDir: folderOrNull,
      scanSec: whole(60, { min: 1 }),
      blockGapMinutes: whole(30, { min: 1 }),
    })
    .prefault({}),
  microphone: z.object({ enabled: on, pollIntervalMs: whole(5000, { min: 500, max: 600_000 }) }).prefault({}),
  wifi: z
    .object({
      enabled: on,
      recordNearby: on,
      pollSec: whole(60, { min: 5, max: 3600 }),
      scanSec: whole(300, { min: 30, max: 86_400 }),
    })
    .prefault({}),
  api: z
    .object({
      enabled: on,
      port: whole(DEFAULT_API_PORT, { min: 1, max: 65_535 }),
      allowedOrigins: textList(DEFAULT_ALLOWED_ORIGINS),
      /** From then on a list without the test environment is the user's decision. */
      testEnvironmentOffered: on,
    })
    .prefault({}),
  remote: z.object({ hosts: HostListSchema.prefault([]) }).prefault({}),
  colours: ColourSettingsSchema,
  usage: z
    .object({
      /** The sign every cost is shown with; no amount is converted. */
      currency: z.enum(COST_CURRENCIES).prefault('EUR'),
      subscriptions: z.array(SubscriptionSchema).max(10).prefault([]),
    })
    .prefault({}),
  ui: z
    .object({
      language: z.enum(UI_LANGUAGES).prefault('system'),
      theme: z.enum(UI_THEMES).prefault('system'),
    })
    .prefault({}),
  notes: z.object({ shortcut: ShortcutSchema }).prefault({}),
  topics: z.object({ identityWords: z.array(z.string().trim().min(1).max(200)).max(100).prefault([]) }).prefault({}),
  retentionDays: whole(90, { min: 1 }),
  telemetry: z.object({ enabled: off, asked: off }).prefault({}),
});

export type TrackerConfig = z.output<typeof TrackerConfigSchema>;
export type ColourSettings = z.output<typeof ColourSettingsSchema>;
export type Subscription = z.output<typeof SubscriptionSchema>;

/** Completes a configuration with its defaults. Throws an error that lists every issue of an invalid one. */
export function parseConfig(input: unknown): TrackerConfig {
  const result = TrackerConfigSchema.safeParse(input ?? {});
  if (!result.success) {
    const issues = result.error.issues.map(({ path, message }) => `${placeOf(path) || 'the whole file'}: ${message}`);
    throw new Error(`Invalid tracker configuration:\n${issues.join('\n')}`);
  }
  return result.data;
}

/** A key that is no plain word is a folder, or names what a colour belongs to: that may be the title of a window. */
function placeOf([section, field, key, ...rest]: readonly PropertyKey[]): string {
  const isColour = section === 'colours' && field === 'byContext';
  return [section, field, isColour ? undefined : key, ...rest]
    .filter((part) => part !== undefined)
    .map((part) => (/^\w+$/.test(String(part)) ? String(part) : inQuotes(String(part))))
    .join('.');
}

/** True when two configurations differ in nothing that a collector reads, so that none has to restart. */
export function onlyDisplayChanged(before: TrackerConfig, after: TrackerConfig): boolean {
  return sameJson(collectorView(before), collectorView(after));
}

function collectorView(config: TrackerConfig): unknown {
  return {
    ...config,
    colours: null,
    usage: null,
    ui: null,
    notes: null,
    topics: null,
    telemetry: null,
    remote: { hosts: config.remote.hosts.map((host) => ({ ...host, label: null })) },
  };
}
