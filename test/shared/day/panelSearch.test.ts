import assert from 'node:assert/strict';
import { test } from 'node:test';
import { foldText, matchesFolded, matchesQuery, matchRanges, parseQuery } from '../../../src/shared/day/panelSearch.js';

test('a query finds its words in any order, case and accents', () => {
  const terms = parseQuery('  Aurora aurora  Über ');
  assert.deepEqual(terms, ['aurora', 'uber']);
  assert.equal(matchesQuery(terms, 'Aurora', undefined, 'Grüße an Über'), true);
  assert.equal(matchesQuery(terms, 'Aurora', 7), false);
  assert.equal(matchesQuery(parseQuery(' ')), true);
  assert.equal(matchesFolded(terms, foldText('ÜBER aurora')), true);
});

test('the marked ranges belong to the text as it is written', () => {
  const cases: [string, string[], [number, number][]][] = [
    ['Grüße an Über', ['uber'], [[9, 13]]],
    ['cafe\u0301 au lait', ['e'], [[3, 5]]],
    ['\u0301ab', ['a'], [[1, 2]]],
    ['abc', ['ab', 'bc'], [[0, 3]]],
    ['abcd', ['cd', 'ab'], [[0, 4]]],
    [
      'aaaa b aa',
      ['aa'],
      [
        [0, 4],
        [7, 9],
      ],
    ],
    ['😀 x', ['x'], [[3, 4]]],
    ['', ['x'], []],
  ];
  for (const [text, terms, ranges] of cases) {
    assert.deepEqual(
      matchRanges(text, terms),
      ranges.map(([start, end]) => ({ start, end })),
      text,
    );
  }
});
