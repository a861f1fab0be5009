import assert from 'node:assert/strict';
import { realpathSync } from 'node:fs';
import { test } from 'node:test';
import { ActiveWindowQueryProvider } from '../../../src/platform/foreground/activeWindowQueryProvider.js';
import { createX11WindowQuery } from '../../../src/platform/foreground/x11WindowQuery.js';
import { DisplayWatch } from '../../../src/shell/linux/displayWatch.js';
import { connect, virtualDisplay } from '../../shell/linux/virtualDisplay.js';

test('the window in front is read with its title and the program that owns it', async (t) => {
  await virtualDisplay(t);
  const display = await connect(t);
  const screen = new DisplayWatch();
  await screen.follow(display);
  const newWindow = async () => {
    const { client } = display.setup;
    const window = (client as unknown as { AllocID(): number }).AllocID();
    await display.request('CreateWindow', window, display.root, 0, 0, 100, 100, 0, 0, 0, 0, {});
    return window;
  };
  const putInFront = (window: number) => display.setNumbers(display.root, '_NET_ACTIVE_WINDOW', 'WINDOW', [window]);

  const provider = new ActiveWindowQueryProvider({ loadQuery: async () => createX11WindowQuery(screen), env: {} });
  assert.equal(await provider.getActiveWindow(), null);
  assert.equal(provider.status().status, 'untested');

  const window = await newWindow();
  const [name, utf8] = await Promise.all([display.atom('_NET_WM_NAME'), display.atom('UTF8_STRING')]);
  await display.request('ChangeProperty', 0, window, name, utf8, 8, Buffer.from('Übersicht – Novlet'));
  // A sandboxed program does not know its own process id.
  await display.setNumbers(window, '_NET_WM_PID', 'CARDINAL', [1]);
  await putInFront(window);
  const path = realpathSync(process.execPath);
  const expected = { processId: process.pid, processName: 'node', path, title: 'Übersicht – Novlet' };
  assert.deepEqual(await provider.getActiveWindow(), expected);
  assert.deepEqual(provider.status(), { status: 'untested', detail: 'linux: node' });

  await display.request('DestroyWindow', window);
  assert.equal(await provider.getActiveWindow(), null);
  assert.match(provider.status().detail ?? '', /^Error: \w+: Bad window/i, 'it is gone, and nothing took its place');
  await putInFront(await newWindow());
  assert.equal((await provider.getActiveWindow())?.title, '');
});

test('without a display there is nothing to ask', async () => {
  delete process.env['DISPLAY'];
  const screen = new DisplayWatch();
  assert.throws(() => createX11WindowQuery(screen), /no X display/);
  const provider = new ActiveWindowQueryProvider({ loadQuery: async () => createX11WindowQuery(screen), env: {} });
  assert.equal(await provider.getActiveWindow(), null);
  assert.equal(provider.status().status, 'unsupported');
});
