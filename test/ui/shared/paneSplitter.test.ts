import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { PageStage } from '../../support/pages.js';

const stage = new PageStage();
after(() => stage.close());

test('the edge of a panel turns drags and keys into widths', async () => {
  const page = await stage.open({ answers: {} });
  await page.run(async () => {
    const { buildPaneSplitter } = await import('../../../src/ui/shared/paneSplitter.js');
    const calls: string[] = [];
    const splitter = buildPaneSplitter({
      widthOf: () => 360,
      preview: (width) => calls.push(`preview ${width}`),
      commit: (width) => calls.push(`commit ${width}`),
    });
    splitter.style.position = 'fixed';
    splitter.style.left = '500px';
    document.body.append(splitter);
    Object.assign(globalThis, { calls, splitter });
  });
  const { check } = page.window;
  const calls = () => page.run(() => (globalThis as unknown as { calls: string[] }).calls.splice(0));
  const press = (key: string, shiftKey = false) =>
    page.run(
      (options) => {
        const { splitter } = globalThis as unknown as { splitter: HTMLElement };
        return splitter.dispatchEvent(new KeyboardEvent('keydown', { ...options, cancelable: true }));
      },
      { key, shiftKey },
    );

  await check.pointer('press', 502, 300);
  await check.pointer('release', 502, 300);
  assert.deepEqual(await calls(), [], 'a click changes nothing');

  await check.pointer('press', 502, 300);
  await check.pointer('move', 442, 300, { button: true });
  await check.pointer('release', 432, 300);
  assert.deepEqual((await calls()).slice(0, 1), ['preview 420']);

  assert.equal(await press('ArrowLeft'), false);
  await press('ArrowLeft', true);
  await press('ArrowRight');
  await press('Home');
  assert.equal(await press('Tab'), true, 'other keys go their way');
  assert.deepEqual(await calls(), ['commit 376', 'commit 424', 'commit 344', 'commit null']);
});
