import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { localFs } from '../src/core/fs/localFs.js';
import { droppedKey } from '../src/core/store/kvKeys.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { LineTailer } from '../src/core/tail/lineTailer.js';
import { printRatio } from '../test/support/benchmark.js';
import { benchFolder } from './support/database.js';

const FILES = 10_000;
const LINE_BYTES = 100_000_000;

const folder = benchFolder();
const store = SqliteStore.open(path.join(folder, 'signals.sqlite'));
const tailer = new LineTailer({ store, kvPrefix: droppedKey('tail.') });

const longLine = path.join(folder, 'long');
writeFileSync(longLine, `${'x'.repeat(LINE_BYTES)}\n`);
const wholeMs = await timeMs(async () => readFileSync(longLine, 'utf8'));
const lineMs = await timeMs(() => tailer.readNewLines(longLine, () => {}));
printRatio('One line of 100 MB', lineMs, 'reading the file at once', wholeMs, 2);

const files = Array.from({ length: FILES }, (_, at) => path.join(folder, `transcript-${at}`));
for (const file of files) writeFileSync(file, 'line\n');
const scan = async () => {
  for (const file of files) await tailer.readNewLines(file, () => {});
};
await scan();
const statMs = await timeMs(async () => {
  for (const file of files) await localFs.stat(file);
});
printRatio(
  `A second look at ${FILES.toLocaleString('en')} unchanged files`,
  await timeMs(scan),
  'their stats',
  statMs,
  1.5,
);
store.close();

async function timeMs(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now();
  await work();
  return performance.now() - begin;
}
