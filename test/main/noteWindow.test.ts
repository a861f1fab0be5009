import assert from 'node:assert/strict';
import { test } from 'node:test';
import { NoteWindow } from '../../src/main/noteWindow.js';
import { FakeShell } from '../../src/shell/fake/fakeShell.js';

function fixture() {
  const shell = new FakeShell();
  const gone: unknown[] = [];
  const notes = new NoteWindow({ shell, bridge: 'noteBridge.js', onGone: (...event) => gone.push(event) });
  const newest = () => {
    const window = shell.windows.all.at(-1);
    assert(window);
    return window;
  };
  return { shell, notes, newest, gone };
}

test('the window opens where the pointer is, once it takes letters', () => {
  const { shell, notes, newest } = fixture();
  shell.screen.areas = [
    { x: 0, y: 0, width: 1920, height: 1040 },
    { x: 1920, y: 100, width: 1000, height: 1000 },
  ];
  shell.screen.pointerAt = { x: 2000, y: 500 };
  notes.show();
  const window = newest();
  assert.equal(window.visible, false);
  notes.resize(400);
  assert.deepEqual(window.calls, ['on top', 'show']);
  assert.deepEqual(window.bounds(), { x: 2160, y: 280, width: 520, height: 400 });

  notes.resize(760);
  notes.hide();
  shell.screen.areas = [{ x: 0, y: 24, width: 1280, height: 700 }];
  notes.show();
  assert.deepEqual(window.bounds(), { x: 380, y: 24, width: 520, height: 760 });
  assert.deepEqual(window.pushes, [{ channel: 'note:opened', payload: null }]);
});

test('a window that grows past the screen moves up as far as needed', () => {
  const { shell, notes, newest } = fixture();
  shell.screen.areas = [{ x: 0, y: 0, width: 1280, height: 800 }];
  notes.show();
  const tops = [400, 600, 679, 400].map((height) => {
    notes.resize(height);
    return newest().bounds().y;
  });
  assert.deepEqual(tops, [144, 144, 121, 121]);
});

test('an open window comes to the front as it is, and sinks when something else is clicked', () => {
  const { shell, notes, newest } = fixture();
  notes.prepare();
  notes.resize(400);
  assert.deepEqual(newest().calls, [], 'nobody has asked for it');
  notes.show();
  const { x } = newest().bounds();
  newest().minimize();
  newest().calls.length = 0;
  shell.screen.areas = [{ x: 5000, y: 0, width: 1000, height: 1000 }];
  notes.show();
  assert.deepEqual(newest().calls, ['on top', 'restore', 'focus']);
  assert.equal(newest().bounds().x, x);
  assert.equal(newest().pushes.length, 1, 'the page goes on with its note');
  newest().fire('blur');
  assert.equal(newest().onTop, false);
});

test('closing keeps the page, and only a page that ended is made anew', () => {
  const { shell, notes, newest, gone } = fixture();
  notes.show();
  notes.resize(400);
  newest().requestClose();
  notes.show();
  assert.equal(shell.windows.all.length, 1);
  newest().fire('gone', 'crashed');
  assert.equal(newest().destroyed, true);
  notes.show();
  assert.equal(shell.windows.all.length, 2);
  newest().fire('gone', 'no browser');
  assert.deepEqual(gone, [
    ['note window: crashed', false],
    ['note window: no browser', true],
  ]);
});
