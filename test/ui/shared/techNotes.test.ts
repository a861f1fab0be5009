import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { SIGNAL_TYPES } from '../../../src/shared/model/signals.js';
import { NOTES } from '../../../src/ui/shared/techNotes/techNotes.js';

const ITEMS = [...NOTES.values()].flat().flatMap(({ items }) => items);

const codeOf = (text: string) => text.split('`').filter((_, index) => index % 2 === 1);

test('both languages name the same code, but for its placeholders', () => {
  const plain = (text: string) =>
    codeOf(text).map((code) =>
      code
        .replace(/<[^>]+>/g, '<>')
        .replace('JJJJ', 'YYYY')
        .replace(/\bTT\b/, 'DD'),
    );
  for (const { de, en } of ITEMS) assert.deepEqual(plain(de).sort(), plain(en).sort());
});

test('a key of the configuration that a note names exists, with the default that it states', () => {
  const defaults = new Map(
    Object.entries(parseConfig({})).flatMap(([section, values]) =>
      Object.entries(values).map(([key, value]) => [`${section}.${key}`, value]),
    ),
  );
  const sections = new Set([...defaults.keys()].map((path) => path.split('.')[0]));
  const others = new Set<string>([...SIGNAL_TYPES, 'telemetry.json']);
  let stated = 0;
  for (const { en } of ITEMS) {
    for (const [, path = '', section, value] of en.matchAll(/`((\w+)\.\w+)`(?:(?: seconds)? \(default (\d+))?/g)) {
      if (!sections.has(section) || others.has(path)) continue;
      assert.ok(defaults.has(path), path);
      if (value === undefined) continue;
      assert.equal(Number(value), defaults.get(path), path);
      stated += 1;
    }
  }
  assert.ok(stated > 0);
});
