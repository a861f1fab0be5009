import { buildContextCatalog } from '../src/shared/attribution/contextCatalog.js';
import { type BookingAnchor, combineAnchors } from '../src/shared/booking/anchors.js';
import { attributeMinutes } from '../src/shared/booking/attributeMinutes.js';
import { buildMinuteEvidence } from '../src/shared/booking/minuteEvidence.js';
import { tokenSpans } from '../src/shared/booking/tokenSpans.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { busyDay } from '../test/support/busyDay.js';
import { windowRow } from '../test/support/dayRows.js';

const dayStartMs = new Date(2026, 4, 12).getTime();
const range = { dayStartMs, fromMs: dayStartMs, toMs: dayStartMs + 86_400_000 };
const day = busyDay({ dayStartMs, rows: 16_000, repos: 100, sessions: 300 });
const catalog = buildContextCatalog(day);
printRatio(
  'The minute evidence of a day with 8,000 windows and 300 sessions',
  measureMs(() => buildMinuteEvidence({ ...day, ...range, catalog })),
  'copying the same data',
  measureMs(() => JSON.parse(JSON.stringify(day))),
  3,
);

const attribute = (templates: number) => {
  const keys = Array.from({ length: templates }, (_, i) => `["${i}"]`);
  const anchors = keys.map((templateKey, i): BookingAnchor => {
    return { token: `${i}`, templateKey, weight: 1, source: 'erklaert', support: 0 };
  });
  const evidence = Array.from({ length: 1_440 }, (_, i) => {
    return { minuteMs: i * 60_000, present: true, tokens: new Map([[`${(i * 7) % templates}`, 3]]) };
  });
  const index = combineAnchors(anchors, []);
  const model = { templates: keys.map((key, score) => ({ key, score })) };
  return measureMs(() => attributeMinutes(evidence, index, model));
};
printRatio('Attributing 1,440 minutes to 2,000 templates', attribute(2_000), 'to 200 templates', attribute(200), 20);

// A title that pretends at each of its blanks to end in a branch.
const nothingKnown = buildContextCatalog({ signals: [], sessions: [] });
const readTitle = (length: number) => {
  const signals = [windowRow('10:00-10:01', 'GitExtensions', `harbor (${' '.repeat(length)}x - Git Extensions`)];
  const input = { signals, sessions: [], catalog: nothingKnown, fromMs: 0, toMs: 86_400_000 };
  return measureMs(() => tokenSpans(input));
};
printRatio('A hostile Git client title of 20,000 characters', readTitle(20_000), 'one of 2,000', readTitle(2_000), 30);
