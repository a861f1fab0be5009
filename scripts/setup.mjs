// Makes a fresh clone ready: dependencies, system packages and the build. Uses only Node's own modules,
// because it runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const ROOT = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '..');

/** Programs the system must bring: any one of the names will do; `debian` is the package that has it. */
const BROWSER = {
  names: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'],
  debian: 'chromium',
};
const TEST_PROGRAMS = [
  BROWSER,
  { names: ['git'], debian: 'git' },
  { names: ['Xvfb'], debian: 'xvfb' },
  { names: ['dbus-daemon'], debian: 'dbus' },
];

function say(sentence) {
  process.stderr.write(`${sentence}\n`);
}

function onPath(name) {
  return (process.env.PATH ?? '').split(path.delimiter).some((folder) => {
    try {
      accessSync(path.join(folder, name), constants.X_OK);
      return folder !== '';
    } catch {
      return false;
    }
  });
}

function run(command, args) {
  const result = spawnSync(command, args, {
    cwd: ROOT,
    stdio: ['ignore', 2, 2],
    shell: process.platform === 'win32',
  });
  if (result.error) throw result.error;
  if (result.status !== 0) {
    say(`"${command} ${args.join(' ')}" ended with exit code ${result.status}.`);
    process.exit(result.status || 1);
  }
}

function installDependencies() {
  const stamp = path.join(ROOT, 'node_modules', '.installed');
  const wanted = createHash('sha256')
    .update(readFileSync(path.join(ROOT, 'package-lock.json')))
    .update(`${process.version} ${process.platform} ${process.arch}`)
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  say('Installing the locked dependencies; the first time this takes a minute or two.');
  const prefix = path.resolve(path.dirname(process.execPath), '..');
  // Native parts are compiled where no ready ones can be had; headers that came with Node.js spare their download.
  if (existsSync(path.join(prefix, 'include', 'node', 'node.h'))) process.env.npm_config_nodedir ??= prefix;
  run('npm', ['ci', '--loglevel=error']);
  writeFileSync(stamp, wanted);
}

function installPrograms(programs, required) {
  if (process.platform !== 'linux') return;
  const missing = programs.filter((program) => !program.names.some(onPath)).map((program) => program.debian);
  if (missing.length === 0) return;
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    say(`Installing the missing system packages: ${missing.join(', ')}.`);
    process.env.DEBIAN_FRONTEND = 'noninteractive';
    run('apt-get', ['update', '-qq']);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing]);
    return;
  }
  say(`Missing system packages; install them with: sudo apt-get install ${missing.join(' ')}`);
  if (required) process.exit(1);
}

/** Everything `npm start` needs. A missing browser only costs the windows: the tracker records without one. */
export async function prepareToRun() {
  installDependencies();
  installPrograms([BROWSER], false);
  const { buildIfStale } = await import('./build.mjs');
  if (await buildIfStale()) say('Built the program.');
}

/** Everything the tests and benchmarks need. */
export function prepareToTest() {
  installDependencies();
  installPrograms(TEST_PROGRAMS, true);
}
