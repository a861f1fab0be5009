import assert from 'node:assert/strict';
import { test } from 'node:test';
import { COMMON_FIELD_NAMES, eventFieldNames, TELEMETRY_EVENT_NAMES } from '../../../src/core/telemetry/catalogue.js';
import { PRIVACY_NOTE_TEXTS } from '../../../src/ui/shared/techNotes/privacyNote.js';

test('the privacy card names every event and field of the catalogue, in its order', () => {
  const names = [...COMMON_FIELD_NAMES, ...TELEMETRY_EVENT_NAMES.flatMap((name) => [name, ...eventFieldNames(name)])];
  for (const language of ['de', 'en'] as const) {
    const text = PRIVACY_NOTE_TEXTS.flatMap(({ items }) => items.map((item) => item[language])).join('\n');
    let at = 0;
    for (const name of names) {
      at = text.indexOf(`\`${name}\``, at);
      assert.notEqual(at, -1, `${name} in ${language}`);
    }
  }
});
