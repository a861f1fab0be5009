import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  type ColourDeficiency,
  contrastRatio,
  darkVariant,
  deltaE2000,
  deltaE2000Lab,
  fromOklch,
  inkFor,
  type Lab,
  oklch,
  parseHex,
  simulateDeficiency,
} from '../../../src/shared/colours/colourMath.js';
import { PALETTE_DARK, PALETTE_LIGHT } from '../../../src/shared/colours/palette.js';

test('a colour is read from its long and its short form', () => {
  assert.deepEqual(parseHex(' #FFF '), [255, 255, 255]);
  assert.deepEqual(parseHex('#25a0da'), [37, 160, 218]);
  assert.deepEqual(['abc', '#ffff', '', null].map(parseHex), [null, null, null, null]);
  assert.throws(() => darkVariant('blue'), /^Error: not a colour: blue$/);
});

test('differences agree with the published examples of the formula', () => {
  // Of the test data that its authors published for the special points of the formula.
  const cases: [Lab, Lab, number][] = [
    [[50, 2.6772, -79.7751], [50, 0, -82.7485], 2.0425],
    [[50, 0, 0], [50, -1, 2], 2.3669],
    [[50, 2.49, -0.001], [50, -2.49, 0.0009], 7.1792],
    [[50, 2.49, -0.001], [50, -2.49, 0.0011], 7.2195],
    [[50, -0.001, 2.49], [50, 0.0011, -2.49], 4.7461],
    [[50, 2.5, 0], [73, 25, -18], 27.1492],
    [[60.2574, -34.0099, 36.2677], [60.4626, -34.1751, 39.4387], 1.2644],
    [[2.0776, 0.0795, -1.135], [0.9033, -0.0636, -0.5514], 0.9082],
  ];
  for (const [first, second, expected] of cases) {
    assert.equal(deltaE2000Lab(first, second).toFixed(4), expected.toFixed(4));
    assert.equal(deltaE2000Lab(second, first).toFixed(4), expected.toFixed(4));
  }
});

test('the colours of the palette stay apart, also with a colour-vision deficiency', () => {
  const closest = (colours: readonly string[], deficiency?: ColourDeficiency) => {
    const seen = colours.map((hex) => {
      const rgb = parseHex(hex) ?? [0, 0, 0];
      return deficiency === undefined ? rgb : simulateDeficiency(rgb, deficiency);
    });
    const differences = seen.flatMap((a, i) => seen.slice(i + 1).map((b) => deltaE2000(a, b)));
    return Math.min(...differences).toFixed(2);
  };
  const both = [PALETTE_LIGHT, PALETTE_DARK];
  assert.deepEqual(
    both.map((colours) => closest(colours)),
    ['18.13', '17.23'],
  );
  assert.deepEqual(
    both.map((colours) => closest(colours, 'protan')),
    ['5.57', '3.65'],
  );
  assert.deepEqual(
    both.map((colours) => closest(colours, 'deutan')),
    ['6.82', '4.14'],
  );
});

test('the dark page shows the same colour in a lightness that it can carry', () => {
  assert.equal(darkVariant('#6c3a3a'), '#a87170');
  const [white, black] = ['#fff', '#000'].map((hex) => oklch(parseHex(darkVariant(hex)) ?? [0, 0, 0]));
  assert.deepEqual([white?.[0].toFixed(2), black?.[0].toFixed(2)], ['0.85', '0.55']);
  const [lightness, chroma, hue] = oklch(fromOklch(0.8, 0.4, 30));
  assert.ok(chroma < 0.2 && Math.abs(lightness - 0.8) < 0.001 && Math.abs(hue - 30) < 0.1);
});

test('a label is white as long as it can be read', () => {
  assert.equal(contrastRatio('#fff', '#000').toFixed(2), '21.00');
  assert.deepEqual([inkFor('#25a0da', 'light'), inkFor('#25a0da', 'dark')], ['#1b1f27', '#14171d']);
  assert.equal(inkFor('#1aa597', 'light'), '#fff');
});
