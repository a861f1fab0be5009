import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { install } from '../test/main/realProgram.js';
import { telemetryListener } from '../test/main/telemetryListener.js';
import { printRatio } from '../test/support/benchmark.js';

const ROUNDS = 5;

/** Notes in the home folder every module that the program loads. */
const MODULE_SPY = `
const { appendFileSync } = require('node:fs');
require('node:module').registerHooks({
  load: (url, context, next) => (appendFileSync(process.env.HOME + '/modules', url + '\\n'), next(url, context)),
});`;

async function startOnce(t: TestContext, enabled: boolean, isSpied: boolean) {
  const { home, file, start } = install(t);
  const { connectionString, requests } = await telemetryListener(t);
  const spy = path.join(home, 'spy.cjs');
  writeFileSync(spy, isSpied ? MODULE_SPY : '');
  writeFileSync(file('config.json'), JSON.stringify({ api: { enabled: false }, telemetry: { enabled, asked: true } }));
  const beginMs = performance.now();
  const { program, ended } = await start({
    NOVLET_TELEMETRY_CONNECTION_STRING: connectionString,
    NODE_OPTIONS: `--require ${spy}`,
  });
  const startMs = performance.now() - beginMs;
  while (enabled && requests.length === 0) await wait(20);
  program.kill('SIGTERM');
  await ended;
  const modules = readFileSync(path.join(home, 'modules'), { encoding: 'utf8', flag: 'a+' }).split('\n');
  return {
    startMs,
    exporterModules: modules.filter((url) => /@azure|@opentelemetry|node_modules\/velopack/.test(url)).length,
  };
}

test('a start pays for the exporter only after a yes', async (t) => {
  const [no, yes] = [await startOnce(t, false, true), await startOnce(t, true, true)];
  console.log(`modules of the exporter: ${no.exporterModules} with a no, ${yes.exporterModules} with a yes`);
  assert.equal(no.exporterModules, 0);

  const best = async (enabled: boolean) => {
    let ms = Number.POSITIVE_INFINITY;
    for (let round = 0; round < ROUNDS; round++) ms = Math.min(ms, (await startOnce(t, enabled, false)).startMs);
    return ms;
  };
  printRatio('start with a yes', await best(true), 'a start with a no', await best(false), 1.5);
});
