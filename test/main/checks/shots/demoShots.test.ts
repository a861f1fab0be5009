import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { describe, type TestContext, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { parseDemoShots } from '../../../../src/main/checks/shots/launch.js';
import { DEMO_SHOTS } from '../../../../src/main/checks/shots/plan.js';
import type { DemoShotIndexEntry } from '../../../../src/main/checks/shots/shotIndex.js';
import { block, PROJECT_DEMO, RAW_WORLD, rawScenario, writeDemo } from '../../../support/demoData.js';
import { tempFolder } from '../../../support/tempFolder.js';

const MAIN = fileURLToPath(new URL('../../../../src/main/main.js', import.meta.url));

/** The real program, without a display, into a folder that holds this index already. */
async function takePictures(t: TestContext, only: string, flags: readonly string[], oldIndex: unknown) {
  const [home, temp] = [tempFolder(t), tempFolder(t)];
  const outDir = writeDemo(path.join(home, 'out'), { 'index.json': oldIndex });
  const noBus = `unix:path=${home}/nobody`;
  const buses = { DBUS_SESSION_BUS_ADDRESS: noBus, DBUS_SYSTEM_BUS_ADDRESS: noBus };
  const env = { PATH: process.env['PATH'], HOME: home, TMPDIR: temp, SHOT_ONLY: only, ...buses };
  const args = [MAIN, '--demo-shots', outDir, '--demo-anchor', '2025-03-12', ...flags];
  const program = spawn(process.execPath, args, { env, stdio: ['ignore', 'pipe', 'ignore'] });
  t.after(() => program.kill());
  const [output, [exitCode]] = await Promise.all([text(program.stdout), once(program, 'exit')]);
  assert.deepEqual(
    readdirSync(temp).filter((name) => name.startsWith('ov-signal-')),
    [],
  );
  const index: DemoShotIndexEntry[] = JSON.parse(readFileSync(path.join(outDir, 'index.json'), 'utf8'));
  return { exitCode, result: JSON.parse(output.replace(/^DEMO_SHOTS_RESULT /, '')), index, outDir };
}

describe('the screenshot run', { concurrency: true }, () => {
  test('takes every kind of view in the order of the plan, and keeps the index of other runs', async (t) => {
    const names = [
      'week',
      'late-evening-timeline',
      'agent-day-insights-agent-costs',
      'agent-day-details-ticket',
      'pairing-steps',
    ];
    const flags = ['--demo-dir', PROJECT_DEMO, '--demo-lang', 'en', '--demo-preset', 'website'];
    const old = [{ name: 'week', lang: 'en', file: 'replaced' }, { name: 'week', lang: 'de', file: 'kept' }, null];
    const { exitCode, result, index, outDir } = await takePictures(t, names.toReversed().join(), flags, old);
    assert.deepEqual([result.errors, result.ok, exitCode], [[], true, 0]);
    const files = names.map((name) => `${name}.en.png`);
    assert.deepEqual(Object.keys(result.shots), files);
    assert.deepEqual(
      index.map(({ file }) => file),
      files.toSorted().toSpliced(-1, 0, 'kept'),
    );
    for (const { name, file, width, height } of index.filter(({ lang }) => lang === 'en')) {
      const png = readFileSync(path.join(outDir, file));
      assert.deepEqual([png.readUInt32BE(16), png.readUInt32BE(20), png.length], [width, height, result.shots[file]]);
      assert.ok(name === 'week' ? width < 1600 && height < 200 : width === 3200 && height === 2000, file);
    }
  });

  test('goes on after a day that the data do not have, and fails in the end', async (t) => {
    const day = rawScenario([block('browser', '09:00-10:00', { titles: ['x'] })]);
    const demoDir = writeDemo(tempFolder(t), { 'world.json': RAW_WORLD, 'scenarios/day.json': day });
    const { exitCode, result, index, outDir } = await takePictures(
      t,
      'week,pairing-steps',
      ['--demo-dir', demoDir],
      {},
    );
    assert.deepEqual(result.errors, ['week.de.png: Error: no demo day "dev-day" (in the future of the anchor?)']);
    assert.deepEqual([exitCode, index.map(({ file }) => file)], [1, ['pairing-steps.de.png']]);
    assert.ok(!existsSync(path.join(outDir, 'week.de.png')));
  });

  test('reads its folder and its choice of pictures from flag and environment', () => {
    const read = (flags: string[], env = {}) => {
      const launch = parseDemoShots(['--demo-shots', ...flags], 0, env);
      return launch.shots === true ? [launch.outDir, launch.language, launch.only] : launch;
    };
    assert.deepEqual(read([], { SHOT_OUT_DIR: ' ', SHOT_ONLY: ' , ' }), ['docs/demo-handbook/out', 'de', null]);
    assert.deepEqual(read(['--demo-lang', 'en'], { SHOT_OUT_DIR: ' x ', SHOT_ONLY: 'week, ' }), ['x', 'en', ['week']]);
    assert.deepEqual(read(['here'], { SHOT_OUT_DIR: 'x' }), ['here', 'de', null]);
    const message = 'SHOT_ONLY names unknown shots: b, a';
    assert.deepEqual(read(['--demo-lang'], { SHOT_ONLY: 'b,week,a' }), { shots: 'invalid', message });
    assert.equal(new Set(DEMO_SHOTS.map(({ name }) => name)).size, 31);
  });
});
