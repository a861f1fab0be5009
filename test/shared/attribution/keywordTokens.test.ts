import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  applicationStopwords,
  cachedApplicationStopwords,
  keywordTokens,
  tokenize,
} from '../../../src/shared/attribution/keywordTokens.js';
import { STOPWORDS } from '../../../src/shared/attribution/stopwords.js';

/** The tokens as text, with a bar where a clause ended. */
function cut(text: unknown, stopwords = cachedApplicationStopwords()): string {
  return keywordTokens(text, stopwords)
    .map(({ word, breakBefore }) => (breakBefore ? `| ${word}` : word))
    .join(' ');
}

test('a text is cut into the words that can become keywords', () => {
  const cases: [unknown, string][] = [
    ['MonthlyInvoice-Export.cs', 'monthly invoice export'],
    ['SQLQuery', 'sql query'],
    ['iPhone', 'phone'],
    ['Win11Setup win11setup', 'win11 setup win11setup'],
    ['rechnung.cs - Acme', 'rechnung | acme'],
    ['Skonto: der Lauf', 'skonto | lauf'],
    ['Point of Sale', 'point sale'],
    ['| Acme', '| acme'],
    ['Release 2024 cafe123 defaced build42', 'release defaced build42'],
    ['Überweisung', 'überweisung'],
    ['U\u0308berweisung', 'überweisung'],
    [`${'a'.repeat(32)} ${'b'.repeat(33)}`, 'a'.repeat(32)],
    ['Visual Studio Code', ''],
    [undefined, ''],
    [`Acme${' '.repeat(200_000)}Web`, 'acme web'],
  ];
  for (const [text, expected] of cases) assert.equal(cut(text), expected, String(text).slice(0, 80));
  assert.equal(cut('Visual Studio Code', new Set()), 'visual studio');
});

test('all words of a text keep their form and the stop words', () => {
  assert.deepEqual(tokenize('der TestLauf'), [
    { word: 'der', display: 'der' },
    { word: 'test', display: 'Test' },
    { word: 'lauf', display: 'Lauf' },
  ]);
  assert.deepEqual([STOPWORDS.size, applicationStopwords().size], [284, 20]);
});

test('marks belong to their letter', () => {
  const words = (text: string) => tokenize(text).map(({ word }) => word);
  assert.deepEqual(words('Prüfung Übersicht'.normalize('NFD')), ['prüfung', 'übersicht']);
  assert.deepEqual(words('हिन्दी ⚙️settings'), ['हिन्दी', 'settings']);
});
