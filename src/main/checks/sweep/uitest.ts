import { lstatSync, mkdirSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { say } from '../../../core/log/say.js';
import { UI_TABS } from '../../../shared/bridge/status.js';
import type { DesktopShell } from '../../../shell/contract.js';
import { BUILT } from '../../builtFiles.js';
import type { AtEnd } from '../checkMode.js';
import { savePicture } from '../pictures.js';
import { finalRules } from './finalChecks.js';
import { MAIN_WINDOW_STEPS, NOTE_WINDOW_STEPS } from './phases.js';
import { openStage, timed } from './stage.js';
import { noReadings, runSteps } from './steps.js';
import { Sweep } from './sweep.js';
import { json } from './wording.js';

/** Begins like the folders of the runs, so that the next run clears it away. */
const PACKAGED_SCREENSHOT_DIR_NAME = 'ov-signal-uitest-shots';

/**
 * Uses every page on an invented day as a user would. Rejects only when the program cannot be set up; whatever fails
 * later is a line of the result.
 */
export async function runUitest(shell: DesktopShell, userDataPath: string, atEnd: AtEnd) {
  const beginMs = performance.now();
  // An installed build cannot write into its own folder.
  const pictureFolder = shell.app.packaged ? ownFolder(path.join(os.tmpdir(), PACKAGED_SCREENSHOT_DIR_NAME)) : BUILT;
  const stage = await openStage(shell, userDataPath, atEnd);
  const { reports, errors, consoleProblems, durations } = stage;
  const sweep = new Sweep(stage, (window, fileName) => savePicture(window, path.join(pictureFolder, fileName)));
  const readings = noReadings();
  atEnd(() => {
    // The result of a run that was cut short says neither where its time went nor what it had found.
    if (!durations.has('totalMs'))
      say(`the sweep came as far as ${json({ ...Object.fromEntries(durations), errors })}`);
  });
  await runSteps(sweep, MAIN_WINDOW_STEPS, readings);
  await runSteps(sweep, NOTE_WINDOW_STEPS, readings);
  for (const { collector, code } of stage.host.status().errors) sweep.fail(`collector ${collector}: ${code}`);
  await timed(durations, 'stopMs', stage.close);
  durations.set('totalMs', Math.round(performance.now() - beginMs));

  for (const line of reports.problems) sweep.fail(line);
  sweep.expect(finalRules(sweep.counts('heute'), sweep.counts('auswertungen')));
  const mainPicture = sweep.pictures.get('heute');
  const drewAll = UI_TABS.every((tab) => reports.last.has(tab));
  return {
    ok: drewAll && consoleProblems.length === 0 && errors.length === 0 && mainPicture !== undefined,
    seeded: stage.seeded,
    tabs: Object.fromEntries(reports.last),
    consoleProblems,
    ...readings,
    screenshot: mainPicture?.filePath ?? null,
    screenshotBytes: mainPicture?.bytes ?? 0,
    screenshots: Object.fromEntries([...sweep.pictures].map(([key, { bytes }]) => [key, bytes])),
    durations: Object.fromEntries(durations),
    errors,
  };
}

/** A fixed name in a folder of all users: somebody else may have put a link or a folder of theirs there. */
export function ownFolder(folder: string): string {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const stat = lstatSync(folder);
  const isForeign = process.getuid !== undefined && stat.uid !== process.getuid();
  if (!stat.isDirectory() || isForeign) throw new Error(`${folder} is not a folder of this user`);
  return folder;
}
