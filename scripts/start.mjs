// `npm start`: sets the project up where needed and runs the program with the given flags.
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { buildIfStale } from './build.mjs';
import { prepareToRun, ROOT } from './setup.mjs';

/** While the program is still loaded, it ends well only when it has handed over to one that runs. */
function tellOfEarlierBuild(code) {
  if (code !== 0) return;
  process.stderr.write(
    'An earlier build is still running, and parts of its window may stay empty. ' +
      'Quit it in its tray menu, with Ctrl+C in its terminal or by logging out, and start again.\n',
  );
}

await prepareToRun();
if (await buildIfStale()) {
  process.stderr.write('Built the program.\n');
  process.once('exit', tellOfEarlierBuild);
}
const entry = path.join(ROOT, 'dist', 'main', 'main.js');
process.argv[1] = entry;
await import(pathToFileURL(entry).href);
process.off('exit', tellOfEarlierBuild);
