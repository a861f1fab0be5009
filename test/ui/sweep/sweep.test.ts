import assert from 'node:assert/strict';
import { test } from 'node:test';
import { askPairing } from '../../../src/main/checks/sweep/askPairing.js';
import { NARROW_WINDOW } from '../../../src/main/checks/sweep/constants.js';
import { clickDayButton } from '../../../src/main/checks/sweep/dayView/gestures.js';
import { atSize, drag } from '../../../src/main/checks/sweep/input.js';
import { noReadings, runSteps } from '../../../src/main/checks/sweep/steps.js';
import { freshSweep } from './sabotage.js';

test('the report of the synthetic day holds every counter that a probe reads', async () => {
  const counts = (await freshSweep()).counts();
  const read = `legendGroups legendWindowEntries legendSessionEntries legendCodexEntries legendCopilotEntries
    legendFolderEntries legendWifiEntries legendSourceEntries legendSymbols fensterTrackPx fensterLanes wolkeWoerter
    filesBoxChanges filesBoxRows burstBoxChanges burstBoxRows`.split(/\s+/);
  assert.deepEqual(
    read.filter((name) => !(name in counts)),
    [],
  );
});

test('a script that throws ends the steps with one line, and theme and size are put back', async () => {
  const sweep = await freshSweep();
  const size = sweep.window?.contentSize();
  const readings = noReadings();
  await runSteps(
    sweep,
    [
      { run: async () => 'read', reading: 'zoom' },
      { run: () => atSize(sweep, NARROW_WINDOW, () => sweep.inTheme('dark', () => sweep.page.click('no selector!'))) },
      { run: async () => 'read', reading: 'cloud' },
    ],
    readings,
  );
  assert.deepEqual([readings.zoom, readings.cloud], ['read', null]);
  assert.equal(sweep.stage.errors.length, 1);
  assert.match(sweep.stage.errors.join(), /^render: .*not a valid selector/);
  assert.deepEqual([sweep.stage.shell.look.theme, sweep.window?.contentSize()], ['system', size]);
});

test('a gesture that finds nothing waits for nothing and keeps the last report', async () => {
  const sweep = await freshSweep();
  assert.equal(await sweep.actOnDay(() => sweep.page.click('.nothing')), false);
  assert.equal(sweep.counts()['codex'], 1);
  assert.equal(await clickDayButton(sweep, 'Vorwoche'), true);
  assert.equal(sweep.counts()['codex'] ?? 0, 0);
  assert.deepEqual(sweep.stage.errors, []);
});

test('a question to pair reaches the prompt', async () => {
  const sweep = await freshSweep();
  const reply = await askPairing(sweep, 'aQuestionOfTwentyTwoLetters');
  assert.deepEqual([reply?.status, reply?.body.state, sweep.stage.prompt.list().length], [202, 'pending', 1]);
});

test('without its window the sweep says so and goes on', async () => {
  const sweep = await freshSweep();
  const cutOff = sweep.page.appears('.nothing', 60_000);
  sweep.window?.destroy();
  assert.equal(await cutOff, null);
  await drag(sweep, 10, 10, 20);
  assert.equal(await sweep.openTab('daten'), false);
  assert.equal(await sweep.captureIn('dark', 'lost'), null);
  assert.deepEqual(sweep.stage.errors, ['the window disappeared before the screenshot']);
});
