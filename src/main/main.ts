import { say } from '../core/log/say.js';
import { createShell } from '../shell/createShell.js';
import { firstDemoFlag, NO_DEV_PROFILE, parseDevProfile } from './commandLine.js';
import { startTrayMode } from './trayMode.js';
import { applyAppIdentity } from './userDataFolder.js';

/** Run modes that this build does not have: none of them may end up as a real tracker. */
const ABSENT_MODES = ['--spike', '--selftest', '--uitest', '--demo-shots', '--demo'];

const argv = process.argv.slice(2);
const shell = createShell();
const profile = shell.app.packaged ? NO_DEV_PROFILE : parseDevProfile(argv);
const absentMode = ABSENT_MODES.find((flag) => argv.includes(flag));
const demoFlag = firstDemoFlag(argv);
applyAppIdentity(shell.app, profile);

if (profile.kind === 'invalid') {
  say(profile.message);
  shell.app.exit(2);
} else if (absentMode !== undefined) {
  say(`${absentMode} is not part of this build. Nothing was started.`);
  shell.app.exit(2);
} else if (demoFlag !== undefined) {
  say(`${demoFlag} needs --demo`);
  shell.app.exit(2);
} else {
  startTrayMode(shell);
}
