// Makes a fresh clone ready: dependencies, runtime and system packages. Uses only what Node.js 20 has
// itself, because it runs before anything is installed.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildMacHelpers } from './macHelpers.mjs';

export const ROOT = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '..');
const MODULES = path.join(ROOT, 'node_modules');
const INSTALLED_STAMP = path.join(MODULES, '.installed');

/** SQLite's binaries crash on a release before this one. */
const OLDEST_FOREIGN_RUNTIME = 22;
/**
 * Every native part comes ready-made in its package, so nothing has to run at the installation. Building needs the
 * packages for development, and the runtime is an optional one: some machines are set up to leave these out.
 */
const INSTALLATION = ['ci', '--include=dev', '--include=optional', '--ignore-scripts', '--loglevel=error'];
const ENDING_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGBREAK'];
const ON_WINDOWS = process.platform === 'win32';

/** Programs the system must bring: any one of the names will do; `debian` is the package that has it. */
const BROWSER = {
  names: [
    process.env.NOVLET_BROWSER || [],
    JSON.parse(readFileSync(path.join(ROOT, 'src', 'shell', 'browser', 'browserNames.json'), 'utf8')),
  ].flat(),
  debian: 'chromium',
};
const TEST_PROGRAMS = [
  BROWSER,
  { names: ['git'], debian: 'git' },
  { names: ['Xvfb'], debian: 'xvfb' },
  { names: ['openbox'], debian: 'openbox' },
  { names: ['dbus-daemon'], debian: 'dbus' },
  { names: ['ssh'], debian: 'openssh-client' },
  { names: ['/usr/sbin/sshd'], debian: 'openssh-server' },
  // The tools of a remote machine that has none of GNU's.
  { names: ['busybox'], debian: 'busybox' },
];

function say(sentence) {
  process.stderr.write(`${sentence}\n`);
}

function onPath(name) {
  return (process.env.PATH ?? '').split(path.delimiter).some((folder) => {
    try {
      accessSync(path.resolve(folder, name), constants.X_OK);
      return folder !== '';
    } catch {
      return false;
    }
  });
}

function run(command, args, advice) {
  const options = { cwd: ROOT, stdio: ['ignore', 2, 2] };
  // On Windows npm is a script, which only a shell can run.
  const result = ON_WINDOWS
    ? spawnSync([command, ...args].join(' '), { ...options, shell: true })
    : spawnSync(command, args, options);
  if (result.error) throw result.error;
  if (result.status !== 0) {
    say(`"${command} ${args.join(' ')}" ended with exit code ${result.status}. ${advice}`.trim());
    process.exit(result.status || 1);
  }
}

function installDependencies() {
  const wanted = createHash('sha256')
    .update(readFileSync(path.join(ROOT, 'package-lock.json')))
    .update([process.platform, process.arch, ...INSTALLATION].join(' '))
    .digest('hex');
  if (existsSync(INSTALLED_STAMP) && readFileSync(INSTALLED_STAMP, 'utf8') === wanted) return;
  say('Installing the locked dependencies; this takes some seconds.');
  leaveModules();
  const advice = ON_WINDOWS ? 'If the program is running, quit it first: Windows does not replace files in use.' : '';
  run('npm', INSTALLATION, advice);
  writeFileSync(INSTALLED_STAMP, wanted);
}

/** The installation empties the folder of the modules, and with it the runtime that may be running this script. */
function leaveModules() {
  // On Windows the same folder comes in several spellings.
  const isOutside = (file) =>
    !path
      .resolve(file)
      .toLowerCase()
      .startsWith((MODULES + path.sep).toLowerCase());
  process.env.PATH = (process.env.PATH ?? '').split(path.delimiter).filter(isOutside).join(path.delimiter);
  if (!ON_WINDOWS || isOutside(process.execPath)) return;
  // Windows cannot delete a running program, but it can move one.
  mkdirSync(path.join(ROOT, '.build'), { recursive: true });
  renameSync(process.execPath, path.join(ROOT, '.build', 'former-node.exe'));
}

/** The Node.js that came with the dependencies: of its packages, npm installs the one for this machine. */
function ownRuntime() {
  const { optionalDependencies } = JSON.parse(readFileSync(path.join(ROOT, 'package.json'), 'utf8'));
  const program = ON_WINDOWS ? 'node.exe' : 'node';
  return Object.entries(optionalDependencies)
    .filter(([name]) => name.startsWith('node-'))
    .map(([name, version]) => ({ file: path.join(MODULES, name, 'bin', program), version }))
    .find(({ file }) => existsSync(file));
}

/** Where another Node.js began this script, runs it again on our own and ends with it. */
async function changeToOwnRuntime() {
  const runtime = ownRuntime();
  if (runtime === undefined) {
    if (Number.parseInt(process.versions.node, 10) >= OLDEST_FOREIGN_RUNTIME) return;
    // npm leaves an optional package out without a word when its download fails: the next start tries again.
    rmSync(INSTALLED_STAMP);
    say(
      `No Node.js could be installed for this machine. Try again, or start with release ${OLDEST_FOREIGN_RUNTIME} or later.`,
    );
    process.exit(1);
  }
  if (runtime.version === process.versions.node) return;
  process.exit(await runNode([...process.execArgv, ...process.argv.slice(1)], runtime.file));
}

/** Runs Node.js in the foreground, hands on the wish to end, and answers its exit code. */
export function runNode(args, program = process.execPath) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: 'inherit' });
    // On Windows the console tells the child itself, and a signal from here would end it without its shutdown.
    const handOn = (signal) => ON_WINDOWS || child.kill(signal);
    for (const signal of ENDING_SIGNALS) process.on(signal, handOn);
    child.on('error', reject);
    child.on('exit', (code) => {
      for (const signal of ENDING_SIGNALS) process.off(signal, handOn);
      resolve(code ?? 1);
    });
  });
}

/** One run of Node.js after the other, past those that fail but not past a wish to end. 0 only when all passed. */
export async function runEach(runs) {
  let hasFailed = false;
  let isInterrupted = false;
  const interrupt = () => {
    isInterrupted = true;
  };
  for (const signal of ENDING_SIGNALS) process.on(signal, interrupt);
  for (const args of runs) if (isInterrupted || (await runNode(args)) !== 0) hasFailed = true;
  for (const signal of ENDING_SIGNALS) process.off(signal, interrupt);
  return hasFailed ? 1 : 0;
}

function missingPackages(programs) {
  if (process.platform !== 'linux') return [];
  return programs.filter((program) => !program.names.some(onPath)).map((program) => program.debian);
}

function apt(...args) {
  return spawnSync('apt-get', args, { stdio: ['ignore', 2, 2] }).status === 0;
}

/** Only root can. Answers whether they are there now. */
function installPackages(packages) {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return false;
  say(`Installing the missing system packages: ${packages.join(', ')}.`);
  process.env.DEBIAN_FRONTEND = 'noninteractive';
  return apt('update', '-qq') && apt('install', '-y', '-qq', '--no-install-recommends', ...packages);
}

/** Without a browser only the window is missing: the tracker records all the same. */
function provideBrowser() {
  const missing = missingPackages([BROWSER]);
  if (missing.length === 0 || installPackages(missing)) return;
  const hasPackage = spawnSync('apt-get', ['install', '--simulate', ...missing]).status === 0;
  const way = hasPackage ? `with: sudo apt-get install ${missing}` : 'by installing Chrome or Edge.';
  say(`No browser was found for the window; the program records without it. Get one ${way}`);
}

/** Everything that building and running need. */
export async function prepareToRun() {
  installDependencies();
  await changeToOwnRuntime();
  provideBrowser();
  if (process.platform === 'darwin') buildMacHelpers(ROOT, say);
}

/** Everything the tests and benchmarks need, and these programs too. */
export async function prepareToTest(morePrograms = []) {
  installDependencies();
  await changeToOwnRuntime();
  const missing = missingPackages([...TEST_PROGRAMS, ...morePrograms]);
  if (missing.length === 0) return;
  if (missing.includes('openssh-server')) {
    say('Debian switches the SSH server on with its package; off again with: systemctl disable --now ssh');
  }
  if (installPackages(missing)) return;
  say(`Missing system packages; install them with: sudo apt-get install ${missing.join(' ')}`);
  process.exit(1);
}
