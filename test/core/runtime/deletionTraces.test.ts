import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import Database from 'better-sqlite3';
import type { TrackerRuntime } from '../../../src/core/runtime/trackerRuntime.js';
import { DAY_MS, HOUR_MS } from '../../../src/shared/base/time.js';
import { signal } from '../../support/signals.js';
import { START_MS, TestMachine } from './machine.js';

// What stands in the files of the data folder after a deletion, whatever a query says.

const SECRET = 'Takeover of Miller Ltd';
const SECRET_ROW = signal({ id: 'secret', beginMs: START_MS - HOUR_MS, data: { title: SECRET } });

test('while another program reads, a deletion says so and is finished afterwards', async (t) => {
  for (const isRestarted of [false, true]) {
    await t.test(isRestarted ? 'by the next runtime' : 'by this runtime', async (inner) => {
      const machine = new TestMachine(inner);
      let runtime = await machine.start();
      runtime.store.upsert(SECRET_ROW);
      const endReading = readAlong(inner, runtime);
      const { isStillInFile } = await machine.end(runtime.deleteRange(START_MS - DAY_MS, START_MS));
      assert.equal(isStillInFile, true);
      assert.notEqual(runtime.latestBackup(), null, 'the new backup does not wait');
      if (isRestarted) {
        await runtime.stop('quit');
        runtime = await machine.start({ backedUp: false });
      }
      await machine.pass(301);
      assert.deepEqual([filesWithSecret(machine), runtime.status().errors], [['signals.sqlite-wal'], []]);
      endReading();
      await machine.pass(5);
      assert.deepEqual([filesWithSecret(machine), runtime.store.kvKeys('tracker.deletion')], [[], []]);
    });
  }
});

/** The files of the data folder that hold the secret. */
function filesWithSecret({ userDataPath }: TestMachine): string[] {
  return readdirSync(userDataPath, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => path.join(entry.parentPath, entry.name))
    .filter((file) => readFileSync(file).includes(SECRET))
    .map((file) => path.relative(userDataPath, file));
}

/** Reads the database as another program does; answers the function that ends the reading, but not the connection. */
function readAlong(t: TestContext, { databasePath }: TrackerRuntime): () => void {
  const other = new Database(databasePath, { readonly: true });
  t.after(() => other.close());
  other.exec('BEGIN; SELECT COUNT(*) FROM signals');
  return () => other.exec('COMMIT');
}
