import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { TrackerWindow, type TrackerWindowOptions } from '../../src/main/mainWindow.js';
import { leastSizeOn, parseWindowState, placeWindow, WINDOW_STATE_FILE_NAME } from '../../src/main/windowState.js';
import { FakeShell } from '../../src/shell/fake/fakeShell.js';
import { tempFolder } from '../support/tempFolder.js';

function open(options: Partial<TrackerWindowOptions> = {}) {
  const shell = new FakeShell();
  const host = new TrackerWindow({ shell, bridge: 'trackerBridge.js', ...options });
  host.show();
  const [window] = shell.windows.all;
  assert(window);
  return { shell, host, window };
}

test('the window appears when its page has drawn itself, and closing only hides it', () => {
  const { shell, host, window } = open({ onOpened: () => window.calls.push('opened') });
  assert.deepEqual(window.calls, []);
  window.fire('firstPaint');
  window.requestClose();
  host.show();
  assert.deepEqual(window.calls, ['show', 'opened', 'hide', 'show']);

  host.setQuitting();
  window.requestClose();
  assert(window.destroyed);
  assert.equal(host.window, null);

  host.destroy();
  host.show();
  host.send('tracker:status-changed', {});
  assert.equal(shell.windows.all.length, 1, 'nothing opens it again after the end');
});

test('the wish for an area waits for the page, everything else is dropped before it', () => {
  const { host, window } = open();
  host.send('tracker:select-tab', 'koppeln');
  assert.deepEqual(window.pushes, []);
  window.fire('loaded');
  assert.deepEqual(window.pushes, [
    { channel: 'tracker:window-visibility', payload: true },
    { channel: 'tracker:select-tab', payload: 'koppeln' },
  ]);
  window.fire('firstPaint');
  window.requestClose();
  window.pushes.length = 0;
  window.fire('loaded');
  assert.deepEqual(window.pushes, [{ channel: 'tracker:window-visibility', payload: false }]);
});

test('the page hears of each change of its visibility once', () => {
  const { host, window } = open();
  window.fire('firstPaint');
  window.fire('loaded');
  window.pushes.length = 0;
  window.minimize();
  host.show();
  window.requestClose();
  assert.deepEqual(
    window.pushes.map(({ payload }) => payload),
    [false, true, false],
  );
});

test('a page that died is made anew the next time the window opens', () => {
  const reasons: unknown[] = [];
  const { shell, host, window } = open({ onGone: (...news) => reasons.push(news) });
  window.fire('gone', 'no browser');
  host.show();
  shell.windows.all[1]?.fire('firstPaint');
  assert.deepEqual(shell.windows.all[1]?.calls, ['show']);
  shell.windows.all[1]?.fire('gone', 'crashed');
  assert.deepEqual(reasons, [
    ['no browser', true],
    ['crashed', false],
  ]);
});

test('the first close is announced once, also after a restart, and the place is kept', (t) => {
  const stateFile = path.join(tempFolder(t), WINDOW_STATE_FILE_NAME);
  let notices = 0;
  const options = { stateFile, onFirstCloseToTray: () => notices++ };
  const first = open(options);
  first.window.fire('firstPaint');
  first.window.fire('state', { x: 40, y: 60, width: 1200, height: 800 }, true);
  first.window.requestClose();
  first.window.requestClose();
  assert.deepEqual(JSON.parse(readFileSync(stateFile, 'utf8')), {
    x: 40,
    y: 60,
    width: 1200,
    height: 800,
    maximized: true,
    closeHintShown: true,
  });

  const { window } = open(options);
  window.requestClose();
  assert.equal(notices, 1);
  assert.deepEqual(window.options.bounds, { x: 40, y: 60, width: 1200, height: 800 });
  assert.equal(window.options.maximized, true);
});

test('only a whole place is read from the file', () => {
  const place = { x: 10.4, y: -3.6, width: 1200.5, height: 800 };
  const rounded = { x: 10, y: -4, width: 1201, height: 800, maximized: false };
  assert.deepEqual(parseWindowState({ ...place, maximized: 'true', closeHintShown: 1, more: 1 }), rounded);
  const broken = [null, [], 'x', { ...place, width: 0 }, { ...place, height: -1 }, { ...place, x: '10' }, { x: 1 }];
  for (const raw of broken) assert.equal(parseWindowState(raw), null);
});

test('a window opens where it can be taken hold of', () => {
  const left = { x: 0, y: 0, width: 1920, height: 1040 };
  const right = { x: 1920, y: 0, width: 1280, height: 984 };
  const size = { width: 1440, height: 900 };
  const min = { width: 1000, height: 700 };
  const onLeft = { x: 100, y: 100 };
  const cases = [
    { last: { x: 2000, y: 50 }, areas: [left, right], opens: { x: 2000, y: 50, width: 1280, height: 900 } },
    // The right display is unplugged.
    { last: { x: 2000, y: 50 }, areas: [left], opens: { x: 240, y: 70, width: 1440, height: 900 } },
    { last: { x: 200, y: -40 }, areas: [left], opens: { x: 240, y: 70, width: 1440, height: 900 } },
    { last: null, areas: [right, left], opens: { x: 240, y: 70, width: 1440, height: 900 } },
    { last: null, areas: [{ ...left, height: 600 }], opens: { x: 240, y: 0, width: 1440, height: 600 } },
  ];
  for (const { last, areas, opens } of cases) assert.deepEqual(placeWindow(size, last, min, areas, onLeft), opens);
});

test('the least size gives way to a display with large text', () => {
  const wanted = { width: 1000, height: 700 };
  const full = { x: 0, y: 0, width: 1920, height: 1040 };
  assert.deepEqual(leastSizeOn([full], wanted), wanted);
  assert.deepEqual(leastSizeOn([full, { ...full, width: 960, height: 520 }], wanted), { width: 944, height: 472 });
});
