import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { acceleratorFromKey, formatAccelerator, normalizeAccelerator } from '../../../src/shared/notes/accelerator.js';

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

test('pressed keys are written so that one configuration serves every system', () => {
  const cases: [platform: string, keys: string, accelerator: string | null][] = [
    ['win32', 'ctrl alt KeyN', 'CommandOrControl+Alt+N'],
    ['linux', 'ctrl Numpad7', 'CommandOrControl+7'],
    ['win32', 'meta F13', 'Super+F13'],
    ['linux', 'alt shift BracketLeft', 'Alt+Shift+['],
    ['linux', 'ctrl NumpadEnter', 'CommandOrControl+Return'],
    ['win32', 'shift KeyN', null],
    ['win32', 'ctrl ControlLeft', null],
    ['win32', 'ctrl Escape', null],
    ['darwin', 'meta alt KeyN', 'CommandOrControl+Alt+N'],
    ['darwin', 'ctrl KeyN', 'Control+N'],
    ['darwin', 'meta ctrl KeyN', null],
  ];
  for (const [platform, keys, accelerator] of cases) {
    const held = keys.split(' ');
    const code = held.pop() ?? '';
    const isHeld = (key: string) => held.includes(key);
    const press = {
      code,
      ctrlKey: isHeld('ctrl'),
      metaKey: isHeld('meta'),
      altKey: isHeld('alt'),
      shiftKey: isHeld('shift'),
    };
    assert.equal(acceleratorFromKey(press, platform), accelerator, `${platform}: ${keys}`);
  }
});

test('a combination is shown as the platform writes it', (t) => {
  t.after(() => setLanguage('de'));
  const cases: [accelerator: string, mac: string, german: string, english: string][] = [
    ['CommandOrControl+Alt+N', '⌘⌥N', 'Strg+Alt+N', 'Ctrl+Alt+N'],
    ['Super+Shift+Plus', '⌘⇧+', 'Win+Umschalt++', 'Win+Shift++'],
    ['Control+Shift+Plus', '⌃⇧+', 'Strg+Umschalt++', 'Ctrl+Shift++'],
    ['Shift+N', 'Shift+N', 'Shift+N', 'Shift+N'],
    ['', '', '', ''],
  ];
  for (const [accelerator, mac, german, english] of cases) {
    setLanguage('de');
    assert.deepEqual(
      [formatAccelerator(accelerator, 'darwin'), formatAccelerator(accelerator, 'win32')],
      [mac, german],
    );
    setLanguage('en');
    assert.equal(formatAccelerator(accelerator, 'linux'), english);
  }
});
