import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { DEMO_PRESETS } from '../../../src/core/demo/launch.js';
import { prepareDemo } from '../../../src/main/demo/prepareDemo.js';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { PROJECT_DEMO, writeDemo } from '../../support/demoData.js';
import { tempFolder } from '../../support/tempFolder.js';

test("no database is deleted but the demo's", async (t) => {
  const folder = writeDemo(path.join(tempFolder(t), 'orvane-novlet'), { 'signals.sqlite': 'years of work' });
  const start = { anchor: '2026-03-04', language: null, demoDir: PROJECT_DEMO, display: DEMO_PRESETS.live };
  await assert.rejects(prepareDemo(folder, start, parseConfig({}), { write: () => {} }), /not the demo's data folder/);
  assert.equal(readFileSync(path.join(folder, 'signals.sqlite'), 'utf8'), 'years of work');
});
