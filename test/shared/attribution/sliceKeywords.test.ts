import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AgentSession } from '../../../src/shared/agents/session.js';
import { buildContextCatalog } from '../../../src/shared/attribution/contextCatalog.js';
import { buildDayKeywords } from '../../../src/shared/attribution/dayKeywords.js';
import { filePathWords } from '../../../src/shared/attribution/filePathWords.js';
import { buildSliceKeywords } from '../../../src/shared/attribution/sliceKeywords.js';
import { packSliceKeywords, unpackSliceKeywords } from '../../../src/shared/attribution/sliceKeywordTable.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { at, span } from '../../support/at.js';
import { agentSession, captureRow, commitRow, fileRow, windowRow } from '../../support/dayRows.js';

const ROOT = 'C:\\Work\\Acme';

function slicesOf(times: string, signals: StoredSignal[], sessions: AgentSession[] = []) {
  const { beginMs: fromMs, endMs: toMs } = span(times);
  const catalog = buildContextCatalog({
    signals: [],
    sessions: [],
    repos: [{ workTree: ROOT, key: '', isMain: true }],
  });
  return buildSliceKeywords({ signals, sessions, catalog, dayStartMs: 0, fromMs, toMs });
}

/** The slices with words as lines such as `09:05 Invoice 3 commit`. */
function linesOf(slices: ReturnType<typeof slicesOf>): string[] {
  return slices.flatMap(({ beginMs, words }) => {
    const time = new Date(beginMs).toISOString().slice(11, 16);
    return [...words.values()].map(
      ({ display, weight, sources }) => `${time} ${display} ${weight} ${sources.join('+')}`,
    );
  });
}

test('every source gives its words to the slices it covers, once per slice', () => {
  const signals = [
    commitRow('09:07:30', ROOT, 'Fix Invoice'),
    commitRow('09:20', ROOT, 'Too late'),
    windowRow('09:03-09:11', 'Code', 'Invoice - Code'),
    windowRow('09:05-09:06', 'msedge', 'Invoice und 2 weitere Seiten - Persönlich – Microsoft\u200b Edge'),
    windowRow('09:05-09:06', 'chrome', 'Secret', { redacted: true }),
    fileRow('09:10-09:10:01', `${ROOT}\\src\\Billing\\Invoice.cs`),
    captureRow('09:15-09:16', 'zoom'),
  ];
  assert.deepEqual(linesOf(slicesOf('09:03-09:20', signals, [agentSession(ROOT, '09:18', { title: 'Refactor' })])), [
    '09:00 Invoice 1 window',
    '09:05 Fix 3 commit',
    '09:05 Invoice 4 commit+window',
    '09:10 Invoice 3 file+window',
    '09:10 billing 2 file',
    '09:10 Refactor 3 session',
    '09:15 Refactor 3 session',
    '09:15 Besprechung 3 meeting',
    '09:15 Zoom 3 meeting',
  ]);
});

test('a word shows the form it was seen in longest, and a phrase counts as one word', () => {
  const signals = [
    windowRow('09:00-09:10', 'x', 'Acme'),
    commitRow('09:10', ROOT, 'ACME'),
    ...['09:15-09:16', '09:16-09:17', '09:17-09:18'].map((times) => windowRow(times, 'x', 'Cash Flow')),
    windowRow('09:20-09:21', 'x', 'cash flow report'),
  ];
  assert.deepEqual(linesOf(slicesOf('09:00-09:25', signals)), [
    '09:00 Acme 1 window',
    '09:05 Acme 1 window',
    '09:10 Acme 3 commit',
    '09:15 Cash Flow 1 window',
    '09:20 Cash Flow 1 window',
    '09:20 report 1 window',
  ]);
});

test('the words of a file are its folders below the deepest root and its name', () => {
  const roots = ['C:\\Work', ROOT];
  const cases: [string, string][] = [
    [`${ROOT}\\src\\Billing\\Weekly.Hours.cs`, 'src billing weekly.hours'],
    ['D:\\Temp\\Notes\\plan', 'temp notes plan'],
    [`${ROOT}\\.gitignore`, ''],
    [ROOT, ''],
    ['', ''],
  ];
  for (const [path, words] of cases) assert.equal(filePathWords(path, roots), words, path);
});

test('packed slices come back as they were, without the empty ones', () => {
  const signals = [commitRow('09:00', ROOT, 'Acme billing'), windowRow('09:10-09:11', 'x', 'Acme')];
  const slices = slicesOf('09:00-09:15', signals);
  const table = packSliceKeywords(slices);
  assert.deepEqual(table, {
    sliceMs: 300_000,
    words: [
      ['acme', 'Acme'],
      ['billing', 'billing'],
    ],
    slices: [
      { beginMs: at('09:00'), words: [0, 3, 1, 1, 3, 1] },
      { beginMs: at('09:10'), words: [0, 1, 16] },
    ],
  });
  const filled = slices.filter(({ words }) => words.size > 0);
  assert.deepEqual([...unpackSliceKeywords(JSON.parse(JSON.stringify(table))).values()], filled);
  assert.deepEqual(packSliceKeywords([]), { sliceMs: 300_000, words: [], slices: [] });
});

test('a damaged table loses only the damaged words', () => {
  const unpacked = unpackSliceKeywords({
    sliceMs: 0,
    words: [['acme', 'Acme']],
    slices: [{ beginMs: 0, words: [5, 1, 1, 0, 1, 48, 0] }],
  });
  const words = new Map([['acme', { word: 'acme', display: 'Acme', weight: 1, sources: ['window'] }]]);
  assert.deepEqual([...unpacked.values()], [{ beginMs: 0, endMs: 300_000, words }]);
});

test('the words of a day are summed over its slices, heaviest first', () => {
  const signals = [
    windowRow('09:00-09:10', 'x', 'Zeta acme'),
    commitRow('09:20', ROOT, 'acme'),
    fileRow('09:00-09:01', `${ROOT}\\constructor.ts`),
  ];
  const table = packSliceKeywords(slicesOf('09:00-09:25', signals));
  assert.deepEqual(buildDayKeywords(unpackSliceKeywords(table)), [
    {
      word: 'acme',
      display: 'acme',
      weight: 5,
      minutes: 15,
      sources: ['commit', 'window'],
      sliceKeys: [at('09:00'), at('09:05'), at('09:20')],
    },
    { word: 'constructor', display: 'constructor', weight: 2, minutes: 5, sources: ['file'], sliceKeys: [at('09:00')] },
    {
      word: 'zeta',
      display: 'Zeta',
      weight: 2,
      minutes: 10,
      sources: ['window'],
      sliceKeys: [at('09:00'), at('09:05')],
    },
  ]);
});
