import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { UiDay } from '../../../../src/shared/bridge/day.js';
import { dayKeyToStartMs } from '../../../../src/shared/i18n/formatters.js';
import type { AgentKind, SignalData, StoredSignal } from '../../../../src/shared/model/signals.js';
import { buildDayModel } from '../../../../src/ui/shared/dayModel.js';
import { fileColumns } from '../../../../src/ui/tabs/dayView/tracks/fileColumns.js';
import { mergeSpansWithSource, microphoneTooltip } from '../../../../src/ui/tabs/dayView/tracks/presenceTrack.js';
import { at, span } from '../../../support/at.js';
import { agentSession, captureRow } from '../../../support/dayRows.js';
import { PageStage, type StagedPage } from '../../../support/pages.js';
import { signal } from '../../../support/signals.js';
import { trackerAnswers } from '../../../support/trackerAnswers.js';
import { uiDay } from '../../../support/uiDay.js';

const DAY_KEY = '2026-09-16';
const FROM_MS = dayKeyToStartMs(DAY_KEY) ?? 0;

test('rows of one layer a minute apart are one stretch that tells of its latest row', () => {
  const row = (times: string, endReason: string) =>
    signal({ type: 'user.active', ...span(times), data: { endReason } });
  const rows = [row('08:00-09:00', 'quit'), row('09:01-10:00', 'idle'), row('10:01:01-11:00', 'lock')];
  assert.deepEqual(
    mergeSpansWithSource(rows).map(({ span: { beginMs, endMs }, source, parts }) => [
      beginMs,
      endMs,
      source.data['endReason'],
      parts,
    ]),
    [
      [at('08:00'), at('10:00'), 'idle', 2],
      [at('10:01:01'), at('11:00'), 'lock', 1],
    ],
  );
});

test('the microphone strip names its applications, and no meeting that only touches it', () => {
  const captures = [
    captureRow('10:20-10:40', 'redacted'),
    captureRow('10:00-10:30', 'Recorder'),
    captureRow('10:35-10:36', ''),
  ];
  const meeting = (times: string) => {
    return {
      ...span(times),
      key: 'besprechung:Weekly',
      label: 'Besprechung: Weekly',
      app: 'Teams',
      open: false,
      fullLabel: '',
      titleSource: 'app' as const,
      titles: [],
    };
  };
  const explain = (times: string) =>
    microphoneTooltip(span('10:00-10:40'), captures, { meetings: [meeting(times)], briefCaptures: [] });
  assert.equal(explain('10:30-10:50').title, 'Besprechung: Weekly');
  const alone = explain('09:00-10:00');
  assert.equal(alone.title, 'Mikrofon aktiv');
  assert.deepEqual(alone.fields?.slice(1, -1), [
    ['Recorder', '30 min'],
    ['geschwärzt', '20 min'],
    ['unbekannte Anwendung', '1 min'],
  ]);
});

test('a file above the level shown stands in the last column, and each folder in its own', () => {
  const file = (time: string, FilePath: string, source?: string): StoredSignal => ({
    ...signal({
      type: 'file.changed',
      beginMs: FROM_MS + at(time),
      endMs: FROM_MS + at(time),
      data: { FilePath, count: 1 },
    }),
    ...(source && { source }),
  });
  const day = uiDay(DAY_KEY, {
    signals: [
      file('09:00', '/work/billing/src/a.ts'),
      file('09:30', '/work/readme.md'),
      file('10:00', '/notes/today.md'),
      file('11:00', '/notes/today.md', 'buildbox'),
    ],
    includeFolders: [
      { path: '/work', level: 1 },
      { path: '/notes', level: 0 },
    ],
    remoteFolders: [{ source: 'buildbox', folders: ['/notes'] }],
  });
  const { files } = buildDayModel(day).legend;
  const { columns, indexOf } = fileColumns(files);
  const columnOf = new Map(files.blocks.map((block) => [`${block.sources ?? ''}${block.title}`, indexOf(block)]));
  assert.deepEqual(
    columns.map(({ label }) => label),
    ['billing', 'notes', 'notes', 'andere'],
  );
  assert.deepEqual([columnOf.get('billing'), columnOf.get('readme.md')], [0, 3]);
  assert.notEqual(columnOf.get('notes'), columnOf.get('buildboxnotes'));
  assert.equal(columns[3]?.title, 'Dateien oberhalb der gezeigten Ebene');
});

function drawnDay(): UiDay {
  const on = (times: string) => {
    const { beginMs, endMs } = span(times);
    return { beginMs: FROM_MS + beginMs, endMs: FROM_MS + endMs };
  };
  const signals: StoredSignal[] = [];
  const add = (type: StoredSignal['type'], times: string, data: SignalData) =>
    signals.push({ id: `s${signals.length}`, type, ...on(times), data });
  for (let app = 0; app < 10; app += 1) {
    add('window.active', `09:${10 + app}-09:${11 + app}`, { ProcessName: `App ${app}`, WindowTitle: '' });
  }
  add('file.changed', '10:00-10:05', { FilePath: '/work/billing/src/a.ts', count: 1 });
  add('file.changed', '10:00-10:05', { FilePath: '/work/billing/test/a.ts', count: 1 });
  const beginMs = FROM_MS + at('10:10');
  const data = { ArtifactUri: '/work/billing', folders: [{ path: 'src', count: 1 }] };
  signals.push({ id: 'commit', type: 'git.commit', beginMs, endMs: null, data });
  const session = (id: string, times: string, agent: AgentKind = 'claude-code') => {
    const blocks = times.split(' ').map((each) => ({ ...on(each), promptCount: 1 }));
    return agentSession('/work/billing', '', {
      id,
      title: id,
      agent,
      blocks,
      prompts: blocks.map(({ beginMs }) => beginMs),
      turnEnds: [],
    });
  };
  const note = (id: string, times: string) => {
    const { beginMs: time, endMs } = on(times);
    return { id, time, endMs, noEnd: false, text: id, workspace: null, updatedMs: time };
  };
  return uiDay(DAY_KEY, {
    signals,
    sessions: [
      session('first', '09:00-10:00'),
      session('second', '09:30-11:00'),
      session('brief', '10:00-10:04 12:00-12:04', 'codex'),
    ],
    notes: [note('a', '08:00-10:00'), note('b', '09:00-11:00'), note('c', '13:00-14:00')],
    includeFolders: [{ path: '/work/billing', level: 1 }],
  });
}

const stage = new PageStage();
let page: StagedPage;
after(() => stage.close());

async function openDetails(): Promise<StagedPage> {
  const opened = await stage.open({ answers: trackerAnswers({ 'tracker:day': drawnDay() }) });
  await opened.run(async () => {
    for (let frame = 0; frame < 600 && !document.querySelector('.day-head'); frame += 1) {
      await new Promise(requestAnimationFrame);
    }
    document.querySelector<HTMLElement>('.day-mode-button[data-mode="details"]')?.click();
  });
  return opened;
}

before(async () => {
  page = await openDetails();
});

/** The events of a double-click, each on what stands at the place by then. */
const doubleClick = (selector: string) =>
  page.run((target) => {
    for (const [type, detail] of [
      ['mousedown', 1],
      ['click', 1],
      ['mousedown', 2],
      ['click', 2],
      ['dblclick', 2],
    ] as const) {
      document.querySelector(target)?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
    }
  }, selector);

const widthOf = (track: string) =>
  page.run((id) => document.querySelector<HTMLElement>(`.tl-col.is-${id}`)?.offsetWidth, track);

const headHeight = () => page.run(() => document.querySelector('.tl-head')?.getBoundingClientRect().height);

test('a double-click folds the applications once, wherever it lands, and the head keeps its height', async (t) => {
  const setClock = (nowMs: number) => page.run((ms) => Reflect.set(performance, 'now', () => ms), nowMs);
  t.after(() => page.run(() => Reflect.deleteProperty(performance, 'now')));
  await setClock(0);
  const height = await headHeight();
  assert.equal(await widthOf('fenster'), 9 * 32 + 2);
  await doubleClick('.tl-head .is-fenster .is-toggle');
  assert.equal(await widthOf('fenster'), 34);
  assert.equal(await headHeight(), height);
  await doubleClick('.tl-col.is-fenster .fenster-band-name');
  assert.equal(await widthOf('fenster'), 34, 'so soon after the bracket it belongs to the same gesture');
  await setClock(650);
  await doubleClick('.tl-col.is-fenster .fenster-band-name');
  assert.equal(await widthOf('fenster'), 9 * 32 + 2);
});

test('the applications that share a column open into columns of their own', async () => {
  const click = () => page.run(() => document.querySelector<HTMLElement>('.tl-head-more')?.click());
  const text = () => page.run(() => document.activeElement?.textContent);
  await click();
  assert.deepEqual([await widthOf('fenster'), await text()], [10 * 32 + 2, 'weniger']);
  await click();
  assert.deepEqual([await widthOf('fenster'), await text()], [9 * 32 + 2, '+2']);
});

test('a folded workspace stays folded in the next window', async () => {
  const bands = () =>
    page.run(() => [...document.querySelectorAll('.is-claude .fenster-band-name')].map((name) => name.textContent));
  assert.deepEqual(await bands(), ['first', 'second']);
  await doubleClick('.tl-col.is-claude .fenster-band');
  assert.deepEqual(await bands(), ['billing2']);
  page.close();
  page = await openDetails();
  assert.deepEqual(await bands(), ['billing2']);
});

test("the end of a block stays the agent's own when the user writes to the session again later", async () => {
  const minutes = await page.run(() => {
    const minutePx = Number(document.querySelector<HTMLElement>('.tl-body')?.dataset['pixelsPerHour']) / 60;
    const bars = document.querySelectorAll<HTMLElement>('.is-codex .session-user');
    return [...bars].map((bar) => Math.round(bar.offsetHeight / minutePx));
  });
  assert.deepEqual(minutes, [1, 1]);
});

test('a commit rings the bars of the folders that it changed', async () => {
  const ringed = (event: string) =>
    page.run((type) => {
      document.querySelector('.mark.commit')?.dispatchEvent(new MouseEvent(type));
      return [...document.querySelectorAll('.is-git-linked')].map((bar) => bar.ariaLabel);
    }, event);
  assert.deepEqual(await ringed('mouseenter'), ['Ordner src']);
  assert.deepEqual(await ringed('mouseleave'), []);
});

test('notes with an end stand side by side only where they overlap', async () => {
  const offsets = await page.run(() =>
    [...document.querySelectorAll<HTMLElement>('.note-span')].map((bar) => bar.style.left),
  );
  assert.deepEqual(offsets, ['calc(50% - 3.5px)', 'calc(50% + 3.5px)', 'calc(50% + 0px)']);
});

test('the window has nothing to complain about', () => {
  assert.deepEqual(page.problems, []);
});
