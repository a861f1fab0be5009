import assert from 'node:assert/strict';
import { test } from 'node:test';
import { zoneAtNoon } from '../../../src/main/checks/sweep/pretence.js';
import { HOUR_MS } from '../../../src/shared/base/time.js';
import { setEnvironment } from '../../shell/linux/privateBus.js';
import { PageStage } from '../../support/pages.js';
import { LOCALES } from '../../support/trackerAnswers.js';
import { AGENTS_SCENES } from './agentsScenes.js';

// The board is built back from now, so the hour decides how many days it covers.
for (const hour of [0, 23]) {
  test(`the board's scene with a column of older days comes about at ${hour} o'clock`, async (t) => {
    setEnvironment(t, { TZ: zoneAtNoon(Date.now() + (12 - hour) * HOUR_MS) });
    const stage = new PageStage();
    t.after(() => stage.close());
    const scene = AGENTS_SCENES.find(({ name }) => name === 'agents-topics');
    assert.ok(scene?.prepare);
    const page = await stage.open(scene.options(LOCALES.de));
    await scene.prepare(page);
    assert.deepEqual(page.problems, []);
  });
}
