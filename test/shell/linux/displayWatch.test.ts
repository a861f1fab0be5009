import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DisplayWatch } from '../../../src/shell/linux/displayWatch.js';
import { connect, virtualDisplay } from './virtualDisplay.js';

test('pointer, work areas and idle time are at hand in the pixels of the pages', async (t) => {
  await virtualDisplay(t);
  const display = await connect(t);
  const [resources, text] = [await display.atom('RESOURCE_MANAGER'), await display.atom('STRING')];
  await display.request('ChangeProperty', 0, display.root, resources, text, 8, Buffer.from('Xft.dpi:\t192\n'));
  await display.request('WarpPointer', 0, display.root, 0, 0, 0, 0, 300, 200);
  const watch = new DisplayWatch();

  const beforeMs = Date.now();
  await watch.follow(display);
  const lastInputMs = watch.lastInputMs();
  assert.deepEqual(watch.pointer(), { x: 150, y: 100 });
  assert.deepEqual(watch.workAreas(), [{ x: 0, y: 0, width: 640, height: 400 }]);
  assert.ok(lastInputMs !== null && lastInputMs <= Date.now() && lastInputMs > beforeMs - 60_000);

  await display.setNumbers(display.root, '_NET_WORKAREA', 'CARDINAL', [0, 40, 1280, 760]);
  while (watch.workAreas()[0]?.y === 0) await display.request('GetInputFocus');
  assert.deepEqual(watch.workAreas(), [{ x: 0, y: 20, width: 640, height: 380 }]);
});
