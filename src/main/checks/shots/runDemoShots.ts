import { mkdirSync } from 'node:fs';
import path from 'node:path';
import type { DesktopShell } from '../../../shell/contract.js';
import { type AtEnd, type CheckResult, failureText } from '../checkMode.js';
import { savePicture } from '../pictures.js';
import { DEMO_SHOTS, type DemoShot } from './plan.js';
import { Presenter, WINDOW_GONE } from './presenter.js';
import { type DemoShotIndexEntry, demoShotFileName, updateShotIndex } from './shotIndex.js';
import { type DemoShotsOptions, openStage, type Stage } from './stage.js';

/** Where the pointer opens no tooltip. */
const POINTER_REST = [2, 2] as const;

export interface DemoShotsResult extends CheckResult {
  readonly anchor: string;
  readonly outDir: string;
  /** The size in bytes of each file that was written. */
  readonly shots: Readonly<Record<string, number>>;
  readonly durationMs: number;
  readonly errors: readonly string[];
}

interface Taken {
  readonly entry: DemoShotIndexEntry;
  readonly bytes: number;
}

/** Takes the pictures of the plan. Rejects only when there is no demo to take them of; every later failure is a line. */
export async function runDemoShots(
  shell: DesktopShell,
  options: DemoShotsOptions,
  atEnd: AtEnd,
): Promise<DemoShotsResult> {
  const { anchor, language, only, outDir } = options;
  const beginMs = performance.now();
  const stage = await openStage(shell, options, atEnd);
  const { errors } = stage;
  const presenter = new Presenter({ ...stage, language });
  const taken: Taken[] = [];
  try {
    mkdirSync(outDir, { recursive: true });
    await presenter.open();
    for (const shot of DEMO_SHOTS.filter(({ name }) => only?.includes(name) ?? true)) {
      const picture = await take(shot, presenter, stage, options);
      if (picture !== null) taken.push(picture);
    }
    const entries = taken.map(({ entry }) => entry);
    if (entries.length > 0) updateShotIndex(outDir, entries);
  } catch (error) {
    errors.push(failureText(error));
  }
  const shots = Object.fromEntries(taken.map(({ entry, bytes }) => [entry.file, bytes]));
  const durationMs = Math.round(performance.now() - beginMs);
  // A copy: what the page says while it is torn down is no failure of the run.
  return { ok: errors.length === 0, anchor, outDir, shots, durationMs, errors: [...errors] };
}

async function take(
  shot: DemoShot,
  presenter: Presenter,
  { mainWindow, errors }: Stage,
  { language, outDir }: DemoShotsOptions,
): Promise<Taken | null> {
  const file = demoShotFileName(shot, language);
  const failed = (why: string) => {
    errors.push(`${file}: ${why}`);
    return null;
  };
  try {
    const box = await presenter.show(shot);
    if (box === null) return null;
    const { window } = mainWindow;
    if (window === null || window.destroyed) return failed(WINDOW_GONE);
    await window.check.pointer('move', ...POINTER_REST);
    const picture = await savePicture(window, path.join(outDir, file), box);
    if (picture === null) return failed('the picture came back empty');
    const { width, height, bytes } = picture;
    const takenAt = new Date().toISOString();
    return { entry: { name: shot.name, lang: language, purpose: shot.purpose, file, width, height, takenAt }, bytes };
  } catch (error) {
    return failed(failureText(error));
  }
}
