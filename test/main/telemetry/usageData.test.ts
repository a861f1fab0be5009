import assert from 'node:assert/strict';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { install } from '../realProgram.js';
import { INSTRUMENTATION_KEY, telemetryListener } from '../telemetryListener.js';

/** Runs the real program from its start to its quit, with a listener in place of the service. */
async function run(t: TestContext, enabled: boolean) {
  const { file, log, start } = install(t);
  const { connectionString, requests } = await telemetryListener(t);
  writeFileSync(file('config.json'), JSON.stringify({ api: { enabled: false }, telemetry: { enabled, asked: true } }));
  const { program, ended } = await start({
    NOVLET_TELEMETRY_CONNECTION_STRING: connectionString,
    OTEL_RESOURCE_ATTRIBUTES: 'device.id=secret',
    APPLICATION_INSIGHTS_NO_STATSBEAT: '',
    LANG: 'de_AT.UTF-8',
  });
  while (enabled && requests.length === 0) {
    assert.doesNotMatch(log(), /WARN {2}telemetry/);
    await wait(20);
  }
  program.kill('SIGTERM');
  assert.deepEqual(await ended, [0, null]);
  return { file, requests };
}

test('with a no, not a byte leaves and no install id is made', async (t) => {
  const { file, requests } = await run(t, false);
  assert.deepEqual([requests, existsSync(file('telemetry.json'))], [[], false]);
});

test('with a yes, nothing leaves that the privacy card does not name', async (t) => {
  const { file, requests } = await run(t, true);
  const { installId } = JSON.parse(readFileSync(file('telemetry.json'), 'utf8'));
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'));
  for (const { url, headers } of requests) {
    assert.equal(url, '/v2.1/track');
    assert.deepEqual(Object.keys(headers).sort(), ['accept', 'connection', 'content-length', 'content-type', 'host']);
  }
  const [started, ...others] = requests.flatMap(({ body }) => JSON.parse(body));
  assert.deepEqual(started, {
    ver: 1,
    name: 'Microsoft.ApplicationInsights.Event',
    time: started.time,
    sampleRate: 100,
    iKey: INSTRUMENTATION_KEY,
    tags: {
      'ai.cloud.role': 'orvane-novlet',
      'ai.cloud.roleInstance': installId,
      'ai.application.ver': version,
      'ai.location.ip': '0.0.0.0',
    },
    data: {
      baseType: 'EventData',
      baseData: {
        ver: 2,
        name: 'app_started',
        measurements: {},
        properties: {
          channel: 'dev',
          platform: 'linux',
          arch: process.arch,
          language: 'de',
          first_run_after_install: 'false',
        },
      },
    },
  });
  // Without a display some collectors cannot work.
  assert.deepEqual(new Set(others.map(({ data }) => data.baseData.name)), new Set(['collector_error']));
});
