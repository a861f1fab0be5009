import assert from 'node:assert/strict';
import { test } from 'node:test';
import { closestConflict } from '../../../../src/shared/colours/contextColours.js';
import { FIXED_SIGNAL_COLOURS } from '../../../../src/shared/colours/palette.js';
import { listPins } from '../../../../src/ui/tabs/settings/cards/colourPins.js';

test('pins are sorted by their shown names, and of two equal colours the other pin is named first', () => {
  const byContext = {
    'repo:z': { colour: 'w0', label: '' },
    besprechung: { colour: 'w0', label: 'Besprechung' },
    broken: { colour: 'blue', label: 'Ärger' },
  };
  assert.deepEqual(
    listPins({ byContext }).map(({ label, similarTo }) => [label, similarTo]),
    [
      ['Ärger', null],
      ['Besprechung', 'repo:z'],
      ['repo:z', 'Besprechung'],
    ],
  );
});

test('the card warns of the same colours as the picker of the day view', () => {
  const hex = (index: number) => `#${((index * 2_654_435_761) % 0x1000000).toString(16).padStart(6, '0')}`;
  const byContext = Object.fromEntries(Array.from({ length: 60 }, (_, n) => [`c${n}`, { colour: hex(n), label: '' }]));
  const pins = listPins({ byContext });
  for (const pin of pins) {
    const others = [
      ...pins.filter((other) => other !== pin).map(({ label, colour }) => ({ name: label, hex: colour })),
      ...FIXED_SIGNAL_COLOURS.map(({ name, light }) => ({ name, hex: light })),
    ];
    assert.equal(pin.similarTo, closestConflict(pin.colour, others)?.name ?? null);
  }
});
