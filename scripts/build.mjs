// Translates the sources. The main process stays one module per file, so that worker threads and stack traces
// point at what was written; each page becomes a few bundled modules, because a window must open fast.
import { cpSync, existsSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { thirdPartyNotices } from './notices.mjs';
import { ROOT } from './setup.mjs';

const DIST = path.join(ROOT, 'dist');
/** Beside it, for the source maps. */
const NEXT = path.join(ROOT, 'dist.next');
const PAGE_SCRIPTS = ['boot.ts', 'note/noteBoot.ts', 'pairing/promptBoot.ts'];
const STYLES = ['app.css', 'note.css', 'pairing-prompt.css', 'tokens.css'];

function* filesBelow(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const file = path.join(folder, entry.name);
    if (entry.isDirectory()) yield* filesBelow(file);
    else yield file;
  }
}

function newestChange(folder) {
  let newest = statSync(folder).mtimeMs;
  for (const file of filesBelow(folder)) newest = Math.max(newest, statSync(file).mtimeMs);
  return newest;
}

/** Builds `src` into `out`; with a folder for tests also `test` and `bench` beside it. */
export async function buildInto(out, testOut) {
  const esbuild = await import('esbuild');
  const src = path.join(ROOT, 'src');
  // The oldest release that runs the program where none comes with it.
  const common = { format: 'esm', target: 'node22', platform: 'node', sourcemap: 'linked', logLevel: 'warning' };
  const isScript = (file) => file.endsWith('.ts') && !file.endsWith('.d.ts');
  const uiRoot = path.join(src, 'ui');
  const bridgeRoot = path.join(src, 'bridge');
  const bundled = (file) => PAGE_SCRIPTS.some((name) => path.join(uiRoot, name) === file) || file.endsWith('Bridge.ts');
  const ofPages = (file) => file.startsWith(uiRoot + path.sep) || file.startsWith(bridgeRoot + path.sep);
  // Tests import single modules of the pages; the program itself only needs the bundles.
  const mainFiles = [...filesBelow(src)].filter(
    (file) => isScript(file) && !bundled(file) && (testOut !== undefined || !ofPages(file)),
  );
  const present = (root, names) => names.map((name) => path.join(root, name)).filter((file) => existsSync(file));
  const pages = { format: 'esm', target: 'chrome120', platform: 'browser', sourcemap: 'linked', logLevel: 'warning' };
  const jobs = [
    esbuild.build({ ...common, entryPoints: mainFiles, outbase: src, outdir: out }),
    esbuild.build({
      ...pages,
      entryPoints: present(uiRoot, PAGE_SCRIPTS),
      outbase: uiRoot,
      outdir: path.join(out, 'ui'),
      bundle: true,
      splitting: true,
      chunkNames: 'chunks/[name]-[hash]',
    }),
    esbuild.build({
      ...pages,
      entryPoints: present(uiRoot, STYLES),
      outdir: path.join(out, 'ui'),
      sourcemap: false,
      bundle: true,
      external: ['./fonts/*', './logo.*'],
    }),
    // A bridge script is injected as one text before the page's own scripts, so it can import nothing at run time.
    esbuild.build({
      ...pages,
      format: 'iife',
      sourcemap: false,
      entryPoints: existsSync(bridgeRoot)
        ? readdirSync(bridgeRoot)
            .filter((name) => name.endsWith('Bridge.ts'))
            .map((name) => path.join(bridgeRoot, name))
        : [],
      outdir: path.join(out, 'bridge'),
      bundle: true,
    }),
    // So are the scripts with which the sweep looks into a page: all files of their folder, each offering its own.
    esbuild.build({
      ...pages,
      format: 'iife',
      sourcemap: false,
      stdin: {
        contents: [...filesBelow(path.join(uiRoot, 'sweep'))]
          .filter(isScript)
          .map((file) => `import ${JSON.stringify(file)};`)
          .join('\n'),
        resolveDir: ROOT,
      },
      outfile: path.join(out, 'bridge', 'sweepScripts.js'),
      bundle: true,
    }),
  ];
  if (testOut) {
    for (const name of ['test', 'bench']) {
      const folder = path.join(ROOT, name);
      if (!existsSync(folder)) continue;
      const files = [...filesBelow(folder)];
      jobs.push(
        esbuild.build({
          ...common,
          entryPoints: files.filter(isScript),
          outbase: folder,
          outdir: path.join(testOut, name),
        }),
      );
      for (const file of files.filter((each) => !each.endsWith('.ts'))) {
        cpSync(file, path.join(testOut, name, path.relative(folder, file)));
      }
    }
  }
  try {
    await Promise.all(jobs);
  } finally {
    // Its service process would live as long as the program that `npm start` runs next.
    await esbuild.stop();
  }
  for (const file of filesBelow(src)) {
    if (/\.(ts|css|md)$/.test(file)) continue;
    cpSync(file, path.join(out, path.relative(src, file)));
  }
  writeFileSync(path.join(out, 'THIRD-PARTY-NOTICES.txt'), thirdPartyNotices());
}

export async function buildIfStale() {
  const stamp = path.join(DIST, '.built');
  const newest = Math.max(
    newestChange(path.join(ROOT, 'src')),
    statSync(path.join(ROOT, 'scripts', 'build.mjs')).mtimeMs,
    statSync(path.join(ROOT, 'package-lock.json')).mtimeMs,
  );
  if (existsSync(stamp) && statSync(stamp).mtimeMs > newest) return false;
  rmSync(NEXT, { recursive: true, force: true });
  await buildInto(NEXT);
  // An earlier build may still be running, and opens a window at any moment: no file may be missing meanwhile.
  rmSync(stamp, { force: true });
  cpSync(NEXT, DIST, { recursive: true });
  for (const file of [...filesBelow(DIST)]) if (!existsSync(path.join(NEXT, path.relative(DIST, file)))) rmSync(file);
  rmSync(NEXT, { recursive: true });
  writeFileSync(stamp, '');
  return true;
}
