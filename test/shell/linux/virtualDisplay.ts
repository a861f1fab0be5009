import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { TestContext } from 'node:test';
import { X11Display } from '../../../src/shell/linux/x11Display.js';

/** Starts a display that nobody sees and makes it the one of this process. Answers the function that ends it early. */
export async function virtualDisplay(t: TestContext, name?: string): Promise<() => void> {
  const server = spawn(
    'Xvfb',
    [...(name ? [name] : []), '-displayfd', '1', '-screen', '0', '1280x800x24', '-nolisten', 'tcp'],
    {
      stdio: ['ignore', 'pipe', 'ignore'],
    },
  );
  t.after(() => server.kill());
  const [number] = await once(server.stdout, 'data');
  process.env['DISPLAY'] = `:${String(number).trim()}`;
  return () => server.kill();
}

export async function connect(t: TestContext): Promise<X11Display> {
  const display = await X11Display.connect();
  assert.ok(display);
  t.after(() => display.close());
  return display;
}
