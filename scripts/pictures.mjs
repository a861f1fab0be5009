// `node scripts/pictures.mjs [--out folder] [part of a name …]`: takes pictures of the pages in both themes and both
// languages at three widths, to look at. The states that are worth a picture stand in `test/ui/pictures/scenes.ts`.
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import path from 'node:path';
import { buildInto } from './build.mjs';
import { prepareToTest, ROOT } from './setup.mjs';

const args = process.argv.slice(2);
const out = args.indexOf('--out');
const folder = out === -1 ? path.join(ROOT, '.build', 'pictures') : path.resolve(args.splice(out, 2)[1] ?? '.');

await prepareToTest();
mkdirSync(path.join(ROOT, '.build'), { recursive: true });
const build = mkdtempSync(path.join(ROOT, '.build', 'run-'));
try {
  await buildInto(path.join(build, 'src'), build);
  const script = path.join(build, 'test', 'ui', 'pictures', 'takePictures.js');
  const { status } = spawnSync(process.execPath, ['--enable-source-maps', script, folder, ...args], {
    stdio: 'inherit',
    // The same pictures on every machine, in a zone whose clocks change.
    env: { ...process.env, TZ: 'Europe/Vienna' },
  });
  process.exitCode = status ?? 1;
} finally {
  rmSync(build, { recursive: true, force: true });
}
