import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { type TestContext, test } from 'node:test';
import { X11Shortcuts } from '../../../src/shell/linux/x11Shortcuts.js';
import { Keyboard } from '../../support/keyboard.js';
import { connect, virtualDisplay } from './virtualDisplay.js';

const CAPS_LOCK = 0xffe5;
const NUM_LOCK = 0xff7f;
const CONTROL = 0xffe3;
const ALT = 0xffe9;
const M = 0x6d;
const N = 0x6e;

async function fixture(t: TestContext) {
  await virtualDisplay(t);
  const [own, other] = [await connect(t), await connect(t)];
  const log: string[] = [];
  const shortcuts = await X11Shortcuts.on(own, (message) => log.push(message));
  return { shortcuts, other, keyboard: await Keyboard.at(other), log };
}

test('the keys are heard whatever lock is on, and no longer once they are given back', async (t) => {
  const { shortcuts, keyboard } = await fixture(t);
  const pressed = new EventEmitter();
  const register = (name: string) => shortcuts.register('CommandOrControl+Alt+N', () => pressed.emit('press', name));
  assert.equal(register('first'), true);
  for (const lock of [CAPS_LOCK, NUM_LOCK, CAPS_LOCK]) {
    const heard = once(pressed, 'press');
    await keyboard.type(CONTROL, ALT, N);
    assert.deepEqual(await heard, ['first']);
    await keyboard.type(lock);
  }
  shortcuts.unregister('CommandOrControl+Alt+N');
  assert.equal(register('second'), true);
  const heard = once(pressed, 'press');
  await keyboard.type(CONTROL, ALT, N);
  assert.deepEqual(await heard, ['second']);
});

test('keys of another program are taken, and keys that the keyboard lacks are impossible', async (t) => {
  const { shortcuts, other, keyboard } = await fixture(t);
  const CONTROL_AND_ALT = 4 + 8;
  await other.request('GrabKey', other.root, 0, CONTROL_AND_ALT, await keyboard.keycode(N), 1, 1);
  const register = (accelerator: string) => shortcuts.register(accelerator, () => {});
  assert.equal(register('Control+Alt+N'), false);
  assert.equal(register('Control+Alt+M'), true);
  assert.throws(() => register('Control+Alt+€'));
});

test('a shortcut moves with its key when the keyboard layout changes', async (t) => {
  const { shortcuts, other, keyboard } = await fixture(t);
  const pressed = new EventEmitter();
  shortcuts.register('Control+Alt+N', () => pressed.emit('press'));
  const [n, m] = [await keyboard.keycode(N), await keyboard.keycode(M)];
  await other.request('ChangeKeyboardMapping', n, 1, [M]);
  await other.request('ChangeKeyboardMapping', m, 1, [N]);
  const heard = once(pressed, 'press');
  // The last presses may outlive the display.
  const typing = setInterval(() => keyboard.type(CONTROL, ALT, N).catch(() => {}), 20);
  await heard;
  clearInterval(typing);
});
