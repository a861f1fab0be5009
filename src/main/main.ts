import { say } from '../core/log/say.js';
import { createShell } from '../shell/createShell.js';
import { runCheckMode } from './checkMode.js';
import { requestedCheck } from './checks/checkModes.js';
import { firstDemoFlag, NO_DEV_PROFILE, parseDevProfile, resultFilePath } from './commandLine.js';
import { startTrayMode } from './trayMode.js';
import { applyAppIdentity } from './userDataFolder.js';

/** Run modes that this build does not have: none of them may end up as a real tracker. */
const ABSENT_MODES = ['--selftest', '--uitest', '--demo-shots', '--demo'];

const argv = process.argv.slice(2);
const shell = createShell();
const profile = shell.app.packaged ? NO_DEV_PROFILE : parseDevProfile(argv);
const check = requestedCheck(argv);
const absentMode = ABSENT_MODES.find((flag) => argv.includes(flag));
const demoFlag = firstDemoFlag(argv);
applyAppIdentity(shell.app, profile);

if (profile.kind === 'invalid') {
  say(profile.message);
  shell.app.exit(2);
} else if (check !== undefined) {
  void runCheckMode(shell.app, check(shell, argv), { resultFile: resultFilePath(argv) });
} else if (absentMode !== undefined) {
  say(`${absentMode} is not part of this build. Nothing was started.`);
  shell.app.exit(2);
} else if (demoFlag !== undefined) {
  say(`${demoFlag} needs --demo`);
  shell.app.exit(2);
} else {
  startTrayMode(shell);
}
