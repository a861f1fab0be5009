// `npm start`: sets the project up where needed and runs the program with the given flags.
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { buildIfStale } from './build.mjs';
import { prepareToRun, ROOT } from './setup.mjs';

await prepareToRun();
if (await buildIfStale()) process.stderr.write('Built the program.\n');
const entry = path.join(ROOT, 'dist', 'main', 'main.js');
process.argv[1] = entry;
await import(pathToFileURL(entry).href);
