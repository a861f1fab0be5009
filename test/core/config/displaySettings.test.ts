import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type DisplayPort, DisplaySettings } from '../../../src/core/config/displaySettings.js';
import { parseConfig } from '../../../src/shared/config/schema.js';

test('the display follows the configuration and the machine', () => {
  const desktop: DisplayPort = {
    languages: () => ['fr-FR', 'de_CH'],
    regionalFormat: () => 'en_US',
    theme: 'light',
  };
  const display = new DisplaySettings(desktop);
  assert.equal(display.applyUiSettings(parseConfig({})), 'de');
  assert.equal(desktop.theme, 'system');
  assert.equal(display.applyUiSettings(parseConfig({ ui: { language: 'en' } })), 'en');
  assert.deepEqual(display.currentUiLocale(), { language: 'en', formatLocale: 'en-US', systemLanguage: 'de' });
});

test('an unchanged theme setting leaves the theme alone', () => {
  const desktop: DisplayPort = { languages: () => [], regionalFormat: () => undefined, theme: 'system' };
  const display = new DisplaySettings(desktop);
  const config = parseConfig({ ui: { theme: 'dark' } });
  display.applyUiSettings(config);
  desktop.theme = 'light';
  display.applyUiSettings(config);
  assert.equal(desktop.theme, 'light');
});

test('a desktop that cannot answer gives English', () => {
  const fail = () => {
    throw new Error('not ready');
  };
  const display = new DisplaySettings({ languages: fail, regionalFormat: fail, theme: 'system' });
  display.applyUiSettings(parseConfig({}));
  assert.deepEqual(display.currentUiLocale(), { language: 'en', formatLocale: 'en-GB', systemLanguage: 'en' });
});
