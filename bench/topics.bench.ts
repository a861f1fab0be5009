import { buildContextCatalog } from '../src/shared/attribution/contextCatalog.js';
import { contextFolding } from '../src/shared/topics/contextFolding.js';
import { collectDayMaterial, type DayMaterial } from '../src/shared/topics/dayMaterial.js';
import { buildTopicBlocks, STATISTICS_DAYS } from '../src/shared/topics/topicBlocks.js';
import { TopicList } from '../src/shared/topics/topicList.js';
import { cleanWindowTitle } from '../src/shared/topics/topicWords.js';
import { viterbiPath } from '../src/shared/topics/viterbiPath.js';
import { attachWindows } from '../src/shared/topics/windowTopics.js';
import { buildWordStatistics } from '../src/shared/topics/wordStatistics.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { type BusyDay, busyDay } from '../test/support/busyDay.js';

const DAY_MS = 86_400_000;
const dayStartMs = new Date(2026, 4, 12).getTime();
const nextDayMs = dayStartMs + DAY_MS;

const day = varied(busyDay({ dayStartMs, rows: 16_000, repos: 100, sessions: 300 }), 3_450);
const history = Array.from({ length: STATISTICS_DAYS }, (_, i): DayMaterial => {
  const beginMs = dayStartMs - (STATISTICS_DAYS - i) * DAY_MS;
  const { signals } = varied(busyDay({ dayStartMs: beginMs, rows: 3_000, repos: 100, sessions: 0 }), 1_500);
  return collectDayMaterial(signals, beginMs, beginMs + DAY_MS);
});
const input = { ...day, history, dayStartMs, nextDayMs, fromMs: dayStartMs, toMs: nextDayMs, identity: ['Kim Acme'] };
const copied = { day, history };
printRatio(
  'The topic blocks of a day with 8,000 windows, 300 sessions and three weeks before it',
  measureMs(() => buildTopicBlocks(input)),
  'copying the same data',
  measureMs(() => JSON.parse(JSON.stringify(copied))),
  20,
);

const states = Array.from({ length: 2_000 }, (_, i) => `o:${i}`);
const steps = Array.from({ length: 1_440 }, (_, i) => new Map([[`o:${(i * 7) % 2_000}`, 2]]));
printRatio(
  'The path through 1,440 minutes and 2,000 topics',
  measureMs(() => viterbiPath(states, steps, 2.5)),
  'that through 200 topics',
  measureMs(() => viterbiPath(states.slice(0, 200), steps, 2.5)),
  20,
);

const empty = buildContextCatalog({ signals: [], sessions: [] });
const folding = contextFolding(empty);
const statistics = buildWordStatistics({ materials: [], sessions: [], catalog: empty, folding, wordsOf: () => [] });
const open = Array.from({ length: 10_000 }, (_, i) => {
  const words = [i, i + 10_000, (i * 7) % 3_000].map(letters);
  return { key: `${i}`, app: '', title: words.join(' '), minutes: [i % 1_440], words, ignoredWords: [] };
});
const attach = (windows: typeof open) => () =>
  attachWindows(windows, { topics: new TopicList(() => []), rows: [], statistics, folding });
printRatio(
  'Grouping 10,000 titles without a topic',
  measureMs(attach(open)),
  'grouping 1,000',
  measureMs(attach(open.slice(0, 1_000))),
  25,
);

// A title that pretends at each of its blanks to end in a browser's profile or an account.
const hostile = (length: number) => ` - ${' '.repeat(length / 2)}${'@'.repeat(length / 2)}-`;
printRatio(
  'A hostile window title of 20,000 characters',
  measureMs(() => cleanWindowTitle(hostile(20_000), 'chrome')),
  'one of 2,000',
  measureMs(() => cleanWindowTitle(hostile(2_000), 'chrome')),
  30,
);

/** The day with that many different window titles: an invented one repeats a few dozen. */
function varied(invented: BusyDay, titles: number): BusyDay {
  const signals = invented.signals.map((signal, index) => {
    if (signal.type !== 'window.active') return signal;
    const id = (index * 7_919) % titles;
    const WindowTitle = `${letters(id)} ${letters(id % 700)} ${signal.data['WindowTitle']}`;
    return { ...signal, data: { ...signal.data, WindowTitle } };
  });
  return { ...invented, signals };
}

/** A number as an invented word. */
function letters(number: number): string {
  return String(number + 10_000).replace(/\d/g, (digit) => 'bdfgklmnpr'.charAt(+digit) + 'aeiou'.charAt(+digit % 5));
}
