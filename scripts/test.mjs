// `npm test [-- folder-or-file …]`: format, lint, types, then the tests. With a filter only the matching tests run.
// `--bench` runs the benchmarks instead, and fails for a figure over its bound. Each run translates into a folder of
// its own, so runs side by side do not disturb each other.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { prepareToTest, ROOT, runEach } from './setup.mjs';

/** These run the program against deadlines of its own, which it may miss while all other tests share the machine. */
const RUN_AFTERWARDS = ['runSelftest.test.js', 'demoShots.test.js'];

const filters = process.argv.slice(2).filter((each) => !each.startsWith('--'));
const bench = process.argv.includes('--bench');

await prepareToTest();
process.chdir(ROOT);

function step(name, args) {
  const result = spawnSync(process.execPath, args, { stdio: 'inherit' });
  if (result.status === 0) return;
  process.stderr.write(`${name} failed.\n`);
  process.exit(1);
}

if (!bench && filters.length === 0) {
  step('Format and lint', ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.']);
  step('The type check', ['node_modules/typescript/bin/tsc', '-p', 'tsconfig.json']);
  step('The type check of the pages', ['node_modules/typescript/bin/tsc', '-p', 'src/ui/tsconfig.json']);
  step('The type check of their tests', ['node_modules/typescript/bin/tsc', '-p', 'test/ui/tsconfig.json']);
}

const { buildInto } = await import('./build.mjs');
mkdirSync(path.join(ROOT, '.build'), { recursive: true });
const out = mkdtempSync(path.join(ROOT, '.build', 'run-'));
let exitCode = 1;
try {
  await buildInto(path.join(out, 'src'), out);
  const folder = path.join(out, bench ? 'bench' : 'test');
  const suffix = bench ? '.bench.js' : '.test.js';
  const files = readdirSync(folder, { recursive: true })
    .map((file) => path.join(folder, file))
    .filter((file) => file.endsWith(suffix))
    .filter((file) => {
      const source = `${path.relative(out, file).slice(0, -3)}.ts`.replaceAll(path.sep, '/');
      return filters.length === 0 || filters.some((filter) => source.includes(filter.replace(/^\.\//, '')));
    })
    .sort();
  if (files.length === 0) {
    process.stderr.write('No file matches.\n');
  } else if (bench) {
    const overFile = path.join(out, 'over.txt');
    process.env.BENCH_OVER_FILE = overFile;
    // One after the other: two benchmarks at once would measure each other.
    exitCode = await runEach(files.map((file) => ['--expose-gc', '--enable-source-maps', file]));
    if (existsSync(overFile)) {
      process.stdout.write(`\nOver their bounds:\n${readFileSync(overFile, 'utf8')}`);
      exitCode = 1;
    }
  } else {
    const isLast = (file) => RUN_AFTERWARDS.includes(path.basename(file));
    const flags = ['--enable-source-maps', '--test', '--test-reporter=spec', '--test-timeout=300000'];
    const groups = [files.filter((file) => !isLast(file)), files.filter(isLast)].filter((group) => group.length > 0);
    exitCode = await runEach(groups.map((group) => [...flags, ...group]));
  }
} finally {
  rmSync(out, { recursive: true, force: true });
}
process.exit(exitCode);
