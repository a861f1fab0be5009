// A user's session that nobody else sees, for scripts that run the real program.
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

/**
 * Makes a home, a display and a session bus, and answers the environment that leads to them. They end with this
 * process, and so does every child that is given to `own`.
 */
export async function privateSession(name) {
  const home = mkdtempSync(path.join(os.tmpdir(), `novlet-${name}-`));
  const children = [];
  const own = (child) => {
    children.push(child);
    return child;
  };
  process.on('exit', () => {
    for (const child of children) child.kill('SIGKILL');
    rmSync(home, { recursive: true, force: true, maxRetries: 3 });
  });

  const start = (command, ...args) => addressOf(own(spawn(command, args, { stdio: ['ignore', 'pipe', 'ignore'] })));
  const display = await start('Xvfb', '-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp');
  const bus = await start('dbus-daemon', '--session', '--nofork', '--print-address');
  const env = {
    ...process.env,
    HOME: home,
    XDG_CONFIG_HOME: path.join(home, 'config'),
    XDG_DATA_HOME: path.join(home, 'data'),
    DISPLAY: `:${display}`,
    DBUS_SESSION_BUS_ADDRESS: bus,
  };
  delete env.WAYLAND_DISPLAY;
  return { home, env, own };
}

/** The one line that a service prints when it is ready. */
function addressOf(service) {
  return new Promise((resolve, reject) => {
    service.stdout.once('data', (line) => resolve(String(line).trim()));
    service.once('error', reject);
    service.once('exit', () => reject(new Error(`${service.spawnfile} ended at once`)));
  });
}
