import assert from 'node:assert/strict';
import { test } from 'node:test';
import { keywordTokens } from '../../../src/shared/attribution/keywordTokens.js';
import { applyPhrases, findPhrases } from '../../../src/shared/attribution/phrases.js';

const phrasesIn = (texts: readonly string[]) => findPhrases(texts, (text) => keywordTokens(text));

/** The phrases of texts that each occur a number of times, with their counts. */
function phrasesOf(texts: Record<string, number>): [string, number][] {
  const all = Object.entries(texts).flatMap(([text, times]) => Array<string>(times).fill(text));
  return phrasesIn(all).map(({ display, count }) => [display, count]);
}

test('words that nearly always stand together are a phrase', () => {
  const cases: [Record<string, number>, [string, number][]][] = [
    [{ 'Cash Flow': 2 }, []],
    [{ 'Cash Flow': 3, Cash: 10 }, [['Cash Flow', 3]]],
    [{ 'cash flow': 4, flow: 2, cash: 2 }, []],
    [{ 'Cash Flow': 2, 'cash flow': 2 }, [['Cash Flow', 4]]],
    [{ 'Cash - Flow': 3, 'Cash: Flow': 3, 'Cash/Flow': 3 }, []],
    [{ 'Acme.Billing': 3 }, [['Acme Billing', 3]]],
    [{ 'Point of Sale': 2, 'Point for Sale': 1 }, [['Point Sale', 3]]],
    [{ 'Foo Foo': 5 }, []],
    // Beside a phrase of three words, two of them need enough places of their own.
    [{ 'cash flow forecast': 5, 'cash flow': 1 }, [['cash flow forecast', 5]]],
    [
      { 'cash flow forecast': 5, 'cash flow': 3 },
      [
        ['cash flow forecast', 5],
        ['cash flow', 8],
      ],
    ],
  ];
  for (const [texts, expected] of cases) assert.deepEqual(phrasesOf(texts), expected, JSON.stringify(texts));
});

test('a phrase becomes one word, the longest from the left', () => {
  const phrases = phrasesIn([
    ...Array(5).fill('Cash Flow Forecast'),
    ...Array(3).fill('cash flow'),
    ...Array(9).fill('alpha beta'),
    ...Array(36).fill('beta gamma'),
  ]);
  const fold = (text: string) => applyPhrases(keywordTokens(text), phrases).map(({ word }) => word);
  assert.deepEqual(fold('Cash Flow Forecast Report'), ['cash flow forecast', 'report']);
  assert.deepEqual(fold('Cash | Flow'), ['cash', 'flow']);
  assert.deepEqual(fold('alpha beta gamma'), ['alpha beta', 'gamma']);
});
