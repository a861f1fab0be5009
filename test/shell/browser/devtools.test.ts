import assert from 'node:assert/strict';
import { PassThrough } from 'node:stream';
import { test } from 'node:test';
import { DevTools } from '../../../src/shell/browser/devtools.js';

test('messages are whole wherever the pipe cuts them, and the end of the line ends every wait', async () => {
  const [output, input] = [new PassThrough(), new PassThrough()];
  const calls: string[] = [];
  const devtools = new DevTools(output, input, () => calls.push('closed'));
  devtools.session('page').on('Page.frameDetached', ({ frameId }) => calls.push(frameId));

  const version = devtools.browser.send('Browser.getVersion');
  const refused = devtools.session('page').send('Page.enable');
  const unanswered = devtools.browser.send('Target.getTargets');
  const answers = [
    { id: 1, result: { product: 'Größe' } },
    { sessionId: 'page', method: 'Page.frameDetached', params: { frameId: 'f1' } },
    { id: 2, error: { message: 'no such page' } },
  ];
  const bytes = Buffer.from(answers.map((answer) => `${JSON.stringify(answer)}\0`).join(''));
  for (let at = 0; at < bytes.length; at += 7) input.write(bytes.subarray(at, at + 7));

  assert.equal((await version).product, 'Größe');
  await assert.rejects(refused, /Page\.enable: no such page/);
  const cutOff = devtools.session('page').send('Page.reload');
  devtools.forget('page');
  await assert.rejects(cutOff, /the page has gone/);
  input.destroy();
  await assert.rejects(unanswered, /the browser has gone/);
  await assert.rejects(devtools.browser.send('Browser.getVersion'), /the browser has gone/);
  assert.deepEqual(calls, ['f1', 'closed']);
});
