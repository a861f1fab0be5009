import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeAccelerator } from '../../../src/shared/notes/accelerator.js';

test('a key combination has one canonical spelling or none', () => {
  const cases: [text: string, canonical: string | null][] = [
    [' cmdorctrl + alt + n ', 'CommandOrControl+Alt+N'],
    ['Shift+Alt+f5', 'Alt+Shift+F5'],
    ['Ctrl+Option+Plus', 'Control+Alt+Plus'],
    ['Super+enter', 'Super+Return'],
    ['  ', ''],
    ['N', null],
    ['Shift+N', null],
    ['Ctrl++', null],
    ['Ctrl+A+B', null],
    ['Ctrl+Control+A', null],
    ['CmdOrCtrl+Cmd+A', null],
    ['Ctrl+F25', null],
    ['Ctrl+F0', null],
    ['Ctrl+Esc', null],
    ['Ctrl+Alt', null],
    [`Ctrl+${'A'.repeat(76)}`, null],
  ];
  for (const [text, canonical] of cases) {
    assert.equal(normalizeAccelerator(text), canonical, text);
  }
});
