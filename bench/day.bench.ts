import { foldText, matchesFolded, parseQuery } from '../src/shared/day/panelSearch.js';
import { snapDragRange } from '../src/shared/day/rangeSelection.js';
import { buildSnapEdges } from '../src/shared/day/snapEdges.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';

const DAY_MS = 86_400_000;

const spans = Array.from({ length: 2_500 }, (_, i) => ({ beginMs: i * 34_001, endMs: i * 34_001 + 17_003 }));
const edges = buildSnapEdges(0, DAY_MS, spans);
const drag = (sortedEdges: readonly number[]) => () => {
  for (let i = 0; i < 10_000; i += 1) snapDragRange(0, i * 8_640, 0, { edges: sortedEdges, thresholdMs: 150_000 });
};
printRatio(
  '10,000 moves of a drag over 5,000 edges',
  measureMs(drag(edges)),
  'the same moves over 50',
  measureMs(drag(edges.slice(0, 50))),
  5,
);

const paths = Array.from({ length: 20_000 }, (_, i) => `C:\\Work\\Müller\\src\\module-${i % 300}\\Datei-${i}.ts`);
const folded = paths.map(foldText);
const terms = parseQuery('muller datei-77');
printRatio(
  'The second search over 20,000 file rows',
  measureMs(() => folded.filter((path) => matchesFolded(terms, path))),
  'folding their texts',
  measureMs(() => paths.map(foldText)),
  0.5,
);
