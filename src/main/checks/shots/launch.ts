import { DEMO_SHOTS_FLAG, type DemoOptions, readDemoOptions } from '../../../core/demo/launch.js';
import type { Language } from '../../../shared/i18n/texts.js';
import { DEMO_SHOTS } from './plan.js';

export const DEFAULT_DEMO_SHOTS_DIR = 'docs/demo-handbook/out';

export interface DemoShotsRequest extends DemoOptions {
  /** A relative one counts from the program's folder. */
  readonly outDir: string;
  readonly language: Language;
  /** Names of pictures; null for the whole plan. */
  readonly only: readonly string[] | null;
}

export type DemoShotsLaunch =
  | { readonly shots: false }
  | { readonly shots: 'invalid'; readonly message: string }
  | ({ readonly shots: true } & DemoShotsRequest);

export function parseDemoShots(argv: readonly string[], nowMs: number, env: NodeJS.ProcessEnv): DemoShotsLaunch {
  const at = argv.indexOf(DEMO_SHOTS_FLAG);
  if (at === -1) return { shots: false };
  const next = argv[at + 1];
  const named = next?.startsWith('--') ? undefined : next;
  const outDir = named ?? (env['SHOT_OUT_DIR']?.trim() || DEFAULT_DEMO_SHOTS_DIR);

  const only = (env['SHOT_ONLY'] ?? '').split(',').flatMap((name) => name.trim() || []);
  const unknown = only.filter((name) => !DEMO_SHOTS.some((entry) => entry.name === name));
  if (unknown.length > 0) return { shots: 'invalid', message: `SHOT_ONLY names unknown shots: ${unknown.join(', ')}` };

  const options = readDemoOptions(argv, nowMs);
  if (!options.ok) return { shots: 'invalid', message: options.error.message };
  const language = options.value.language ?? 'de';
  return { shots: true, ...options.value, language, outDir, only: only.length > 0 ? only : null };
}
