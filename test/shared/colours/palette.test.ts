import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  choiceHex,
  colourToken,
  FIXED_SIGNAL_COLOURS,
  freeColourProperties,
  PALETTE_NAMES,
  resolveColourIndex,
  slotOf,
} from '../../../src/shared/colours/palette.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';

test('a colour index names a slot of the palette, a free colour or the neutral grey', () => {
  assert.deepEqual([0, 9, 10, null, -1, 2.5].map(colourToken), [
    'var(--w0)',
    'var(--w9)',
    'var(--k0)',
    'var(--neutral)',
    'var(--neutral)',
    'var(--neutral)',
  ]);
  const values = (index: number | null) => Object.values(resolveColourIndex(index, ['#6C3A3A', 'blue']));
  const grey = [null, '#7a8290', '#939bab', '#ffffff', '#14171d', true];
  assert.deepEqual(values(3), [3, '#256b35', '#3a9f55', '#ffffff', '#ffffff', false]);
  assert.deepEqual(values(10), [null, '#6c3a3a', '#a87170', '#ffffff', '#ffffff', false]);
  assert.deepEqual([values(11), values(12), values(null)], [grey, grey, grey]);
  assert.deepEqual(freeColourProperties(['#6c3a3a'], 'dark'), [['--k0', '#a87170']]);
});

test('a pinned choice is a slot or a whole colour', () => {
  assert.deepEqual([' W7 ', 'w10', '#25a0da', ''].map(slotOf), [7, null, null, null]);
  assert.deepEqual(['w0', '#C8102E', '#fff', 'w10'].map(choiceHex), ['#25a0da', '#c8102e', null, null]);
});

test('labels are written in white wherever the colour is dark enough', () => {
  const white = (ink: 'inkLight' | 'inkDark') =>
    PALETTE_NAMES.flatMap((_, slot) => (resolveColourIndex(slot, [])[ink] === '#ffffff' ? slot : []));
  assert.deepEqual(
    [white('inkLight'), white('inkDark')],
    [
      [2, 3, 4, 5, 7, 8, 9],
      [2, 3, 9],
    ],
  );
});

test('names follow the language of the moment', (t) => {
  t.after(() => setLanguage('de'));
  assert.deepEqual([PALETTE_NAMES[8], FIXED_SIGNAL_COLOURS[2]?.name], ['Pflaume', 'Mikrofon']);
  setLanguage('en');
  assert.deepEqual([PALETTE_NAMES[8], FIXED_SIGNAL_COLOURS[2]?.name], ['Plum', 'Microphone']);
  assert.ok(Object.isFrozen(PALETTE_NAMES));
});
