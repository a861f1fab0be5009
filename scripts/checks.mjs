// `npm run checks [-- name …]`: runs the program's own checks side by side, each in a session of its own, and fails
// when one of them reports a problem.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { buildIfStale } from './build.mjs';
import { privateSession } from './privateSession.mjs';
import { prepareToTest, ROOT } from './setup.mjs';

/** Each is started with `--<name>`. `prepare` gives its session what the desktop of a user would have. */
const CHECKS = [
  { name: 'spike', prepare: putWindowInFront },
  { name: 'selftest', prepare: putWindowInFront },
  { name: 'uitest' },
];

/** Longer than any check's own watchdog, which cannot end a process that is blocked. */
const LONGEST_RUN_MS = 180_000;

const wanted = process.argv.slice(2);
const unknown = wanted.find((name) => !CHECKS.some((check) => check.name === name));
if (unknown !== undefined) {
  process.stderr.write(`There is no check "${unknown}", only ${CHECKS.map(({ name }) => name).join(', ')}.\n`);
  process.exit(2);
}

await prepareToTest();
await buildIfStale();
const passed = await Promise.all(CHECKS.filter(({ name }) => wanted.length === 0 || wanted.includes(name)).map(run));
process.exit(passed.every(Boolean) ? 0 : 1);

async function run({ name, prepare }) {
  const session = await privateSession(name);
  await prepare?.(session);
  const startedMs = Date.now();
  const options = { cwd: ROOT, env: session.env, timeout: LONGEST_RUN_MS, killSignal: 'SIGKILL' };
  const program = session.own(spawn(process.execPath, ['dist/main/main.js', `--${name}`], options));
  const [output, remarks, [code, signal]] = await Promise.all([
    text(program.stdout),
    text(program.stderr),
    once(program, 'exit'),
  ]);
  const problems = problemsOf(name, output);
  if (code !== 0) problems.push(`it ended with ${signal ?? code}`);
  const seconds = Math.round((Date.now() - startedMs) / 1000);
  const lines = problems.map((problem) => `  ${problem}\n`).join('');
  const verdict =
    problems.length === 0
      ? `--${name} passed in ${seconds} s.\n`
      : `${remarks}${output}--${name} FAILED after ${seconds} s:\n${lines}`;
  // A result can be longer than a pipe holds, and the exit would cut off the problems behind it.
  await new Promise((resolve) => process.stdout.write(verdict, resolve));
  return problems.length === 0;
}

/** Stricter than `ok`, which forgives what a user's machine may lack: here everything is installed. */
function problemsOf(name, output) {
  const tag = `${name.toUpperCase()}_RESULT `;
  const line = output.split('\n').find((each) => each.startsWith(tag));
  if (line === undefined) return ['it printed no result'];
  const result = JSON.parse(line.slice(tag.length));
  const { ok, errors = [], consoleProblems = [], essentials = {}, tempDirRemoved = true } = result;
  return [
    ...(ok === true ? [] : ['its result is not ok']),
    ...[result, ...Object.values(result)].flatMap((part) => part?.error ?? []),
    ...errors,
    ...consoleProblems,
    ...Object.keys(essentials).flatMap((check) => (essentials[check] ? [] : `${check} does not hold`)),
    ...(result.windowRowsHaveProcessName === false ? ['the window in front was not recorded'] : []),
    ...(tempDirRemoved === true ? [] : [`its folder stayed: ${tempDirRemoved}`]),
  ];
}

/** Opens a window of this process and names it the active one, as a window manager would. */
async function putWindowInFront({ env }) {
  const { default: x11 } = await import('x11');
  const { client, screen } = await new Promise((resolve, reject) => {
    x11.createClient({ display: env.DISPLAY }, (error, display) => (error ? reject(error) : resolve(display)));
  });
  // The package keeps one table of atoms for all connections, although each display numbers them itself.
  client.atoms = { ...client.atoms };
  const atom = (name) =>
    new Promise((resolve, reject) =>
      client.InternAtom(false, name, (error, id) => (error ? reject(error) : resolve(id))),
    );
  const setNumber = async (owner, property, type, value) => {
    const bytes = Buffer.from(Uint32Array.of(value).buffer);
    client.ChangeProperty(0, owner, await atom(property), client.atoms[type], 32, bytes);
  };
  const [{ root }] = screen;
  const window = client.AllocID();
  client.CreateWindow(window, root, 0, 0, 200, 100);
  client.MapWindow(window);
  await setNumber(window, '_NET_WM_PID', 'CARDINAL', process.pid);
  await setNumber(root, '_NET_ACTIVE_WINDOW', 'WINDOW', window);
  // The display answers in order: after this it has done all of the above.
  await new Promise((resolve) => client.GetInputFocus(resolve));
}
