import { MINUTE_MS } from '../src/shared/base/time.js';
import type { AgentUsageRequest } from '../src/shared/bridge/trackerApi.js';
import { todayKey } from '../src/shared/i18n/formatters.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { fullDay } from '../test/support/fullDay.js';
import { PageStage, type StagedPage } from '../test/support/pages.js';
import { usageOf } from '../test/support/panelDay.js';
import { signal } from '../test/support/signals.js';
import { BOOTSTRAP, trackerAnswers } from '../test/support/trackerAnswers.js';

const WINDOWS = 10_000;
const SESSIONS = 5_000;
const REBUILDS = 1_000;
const WORK_BEGIN_MS = 480 * MINUTE_MS;
const WORK_MS = 600 * MINUTE_MS;

/** Runs in the page: the shortest time until what `change` drew has its places. */
const SHORTEST = `(prepare, change, rounds = 5) => Math.min(...Array.from({ length: rounds }, () => {
  prepare();
  document.body.getBoundingClientRect();
  const begin = performance.now();
  change();
  document.body.getBoundingClientRect();
  return performance.now() - begin;
}))`;
const SEARCH = `(text) => {
  const field = document.querySelector('.draft-search-input');
  field.value = text;
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
}`;

const day = fullDay(todayKey(), '18:40');
const momentOf = (index: number, count: number) => day.fromMs + WORK_BEGIN_MS + Math.floor((index * WORK_MS) / count);

const stage = new PageStage();
try {
  const busy = await open(WINDOWS, 5_000);
  const selectMs = await time(busy, 'trackerTest.clearSelection()', 'trackerTest.selectMinutes(540, 1020)');
  const drawMs = await time(busy, 'trackerTest.clearSelection()', 'trackerTest.redraw()');
  // A selection rebuilds the panel and its tree of files, which is about half of a draw. With the tracks it would be 1.
  printRatio(
    `select among ${WINDOWS} windows and 5000 files (below 250 ms)`,
    selectMs,
    'a draw of the day',
    drawMs,
    0.75,
  );

  const busier = await open(WINDOWS, 20_000);
  const searchMs = (text: string) => time(busier, `(${SEARCH})('')`, `(${SEARCH})('${text}')`);
  const unsearchedMs = await time(busier, `(${SEARCH})('nothing')`, `(${SEARCH})('')`);
  const baseline = 'the panel without a search';
  printRatio(
    `search ${WINDOWS} titles and 20000 files (below 150 ms)`,
    await searchMs('4711'),
    baseline,
    unsearchedMs,
    1,
  );
  // A search shows all that it finds, so its cost is that of a row. At 0.2 ms, 500 hits still come within 100 ms.
  const foundMs = await searchMs('even');
  printRatio('show 10000 files that a search found (below 2000 ms)', foundMs, baseline, unsearchedMs, 20);
  // It walks all rows, but builds only those that it changes.
  const chevronMs = await time(busier, '0', `document.querySelectorAll('.is-folder .ftree-caret')[5].click()`);
  printRatio('a chevron among them', chevronMs, 'showing them', foundMs, 0.15);

  const usual = await open(0, 0);
  const rebuild = (count: number) =>
    usual.window.check.run<number>(`(() => {
      for (let i = 0; i < ${count}; i += 1) (${SEARCH})(i % 2 === 0 ? 'e' : '');
      return document.querySelectorAll('*').length;
    })()`);
  console.log(`elements after 2 rebuilds: ${await rebuild(2)}, after ${REBUILDS} more: ${await rebuild(REBUILDS)}`);
} finally {
  await stage.close();
}

const sessions = day.sessions.flatMap((session) =>
  Array.from({ length: SESSIONS / day.sessions.length }, (_, i) => ({ ...session, id: `${session.id}-${i}` })),
);
const ranges = [{ fromMs: momentOf(1, 5), toMs: momentOf(2, 5) }];
const askMs = measureMs(() => {
  usageOf({ ...day, sessions }, { ranges, groupBy: ['context', 'agent'] });
  usageOf({ ...day, sessions }, { ranges, groupBy: ['context', 'agent', 'session'] });
});
const copyMs = measureMs(() => structuredClone(sessions));
printRatio(
  `both usages of a selection with ${SESSIONS} sessions in it (below 200 ms)`,
  askMs,
  'copying them',
  copyMs,
  30,
);

async function open(windows: number, files: number): Promise<StagedPage> {
  const windowRows = Array.from({ length: windows }, (_, i) => {
    const data = { ProcessName: `App ${i % 20}`, WindowTitle: `Überweisung ${i} - Buchhaltung` };
    const times = { beginMs: momentOf(i, windows), endMs: momentOf(i + 1, windows) };
    return signal({ id: `w${i}`, type: 'window.active', ...times, data });
  });
  const fileRows = Array.from({ length: files }, (_, i) => {
    const FilePath = `/home/mara/work/billing/${i % 2 === 0 ? 'even' : 'odd'}/part${i % 100}/file${i}.ts`;
    return signal({ id: `f${i}`, type: 'file.changed', beginMs: momentOf(i, files), data: { FilePath, count: 1 } });
  });
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:bootstrap': { ...BOOTSTRAP, uitest: true },
      'tracker:day': {
        ...day,
        signals: [...day.signals, ...windowRows, ...fileRows].sort((a, b) => a.beginMs - b.beginMs),
      },
      'tracker:active-days': [],
      'tracker:agent-usage': (request) => usageOf(day, request as AgentUsageRequest),
    }),
  });
  await page.appears('.draft-flow');
  return page;
}

function time(page: StagedPage, prepare: string, change: string): Promise<number> {
  return page.window.check.run(`(${SHORTEST})(() => ${prepare}, () => ${change})`);
}
