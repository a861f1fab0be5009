import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildContextCatalog } from '../../../src/shared/attribution/contextCatalog.js';
import { buildMinuteEvidence, type EvidenceInput } from '../../../src/shared/booking/minuteEvidence.js';
import { titleToken } from '../../../src/shared/booking/tokenSpans.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { at, span } from '../../support/at.js';
import { agentSession, captureRow, commitRow, fileRow, windowRow } from '../../support/dayRows.js';
import { signal } from '../../support/signals.js';

process.env['TZ'] = 'UTC';

const REPO = 'C:\\work\\harbor';
const REPOS = [{ workTree: REPO, key: 'git/harbor', isMain: true }];

function evidence(signals: StoredSignal[], input: Partial<EvidenceInput> = {}) {
  const sessions = input.sessions ?? [];
  const catalog = buildContextCatalog({ signals, sessions, repos: REPOS });
  return buildMinuteEvidence({
    signals,
    sessions,
    catalog,
    dayStartMs: 0,
    fromMs: 0,
    toMs: at('24:00'),
    ...input,
  });
}

/** The tokens of the minutes that have any, such as `09:50 repo:git/harbor 3`. Equal neighbours make one line. */
function lines(signals: StoredSignal[], input: Partial<EvidenceInput> = {}): string[] {
  const runs: { readonly text: string; readonly first: string; last: string }[] = [];
  for (const { minuteMs, tokens } of evidence(signals, input)) {
    const text = [...tokens].map(([token, weight]) => `${token} ${weight}`).join(', ');
    const clock = new Date(minuteMs).toISOString().slice(11, 16);
    const run = runs.at(-1);
    if (run?.text === text) run.last = clock;
    else runs.push({ text, first: clock, last: clock });
  }
  return runs.filter(({ text }) => text !== '').map(({ text, first, last }) => `${first}-${last} ${text}`);
}

function gitRow(type: 'git.checkout' | 'git.event', time: string, data: Record<string, string>): StoredSignal {
  return signal({ type, beginMs: at(time), data: { ArtifactUri: REPO, ...data } });
}

test('every source counts once per minute, and together they weigh the more', () => {
  const signals = [
    fileRow('10:00-10:00:02', `${REPO}\\a.ts`),
    fileRow('10:00:30-10:00:32', `${REPO}\\b.ts`),
    { ...commitRow('10:00', REPO), data: { ArtifactUri: REPO, ChangeSetComment: 'Fix #6015', branch: 'feat/6015-x' } },
    gitRow('git.checkout', '10:00', { to: 'main', from: 'story/6015' }),
    gitRow('git.event', '10:00', { ref: 'main', detail: '' }),
    windowRow('10:00-10:01', 'Code', 'a.ts - harbor - Visual Studio Code'),
  ];
  const session = agentSession(REPO, '10:00', {
    title: 'Tidy  Up ',
    blocks: [{ ...span('10:00-10:01'), promptCount: 1 }],
  });
  const [minute] = evidence(signals, { sessions: [session], fromMs: at('10:00'), toMs: at('10:01') });
  assert.deepEqual(
    minute?.tokens,
    new Map([
      ['repo:git/harbor', 3 + 1 + 2 + 1 + 2 + 1 + 1],
      ['ticket:6015', 3 + 1 + 1],
      ['titel:tidy up', 2],
    ]),
  );
});

test('a commit speaks for the half hour before it, but not beyond the one before in its work tree', () => {
  const signals = [
    commitRow('10:35', REPO, 'Fix #2222'),
    commitRow('10:30', 'C:\\work\\other', 'Fix #3333'),
    commitRow('10:20', REPO, 'Fix #1111'),
  ];
  const reach = (token: string) => {
    const minutes = evidence(signals).filter(({ tokens }) => tokens.has(token));
    return { beginMs: minutes[0]?.minuteMs, endMs: minutes.at(-1)?.minuteMs };
  };
  assert.deepEqual(reach('ticket:1111'), span('09:50-10:20'));
  assert.deepEqual(reach('ticket:2222'), span('10:20-10:35'));
  assert.deepEqual(reach('ticket:3333'), span('10:00-10:30'));
});

test('git events reach as far as the options say', () => {
  const rows = [gitRow('git.event', '10:00', {}), gitRow('git.checkout', '12:00', { to: 'main', from: '' })];
  assert.deepEqual(lines(rows), ['09:45-10:14 repo:git/harbor 1', '12:00-12:29 repo:git/harbor 1']);
  assert.deepEqual(lines(rows, { options: { gitEventReachMs: 0, checkoutForwardMs: -1 } }), []);
});

test('a window names its workspace, never the file in it', () => {
  const title = (WindowTitle: string, ProcessName = 'GitExtensions') =>
    lines([windowRow('10:00-10:01', ProcessName, WindowTitle)]);
  const harbor = ['10:00-10:00 repo:git/harbor 1'];
  assert.deepEqual(title('harbor (feature/x) - Git Extensions'), harbor);
  assert.deepEqual(title('harbor - Git Extensions'), harbor);
  assert.deepEqual(title('(harbor) - Git Extensions'), []);
  assert.deepEqual(title('x (harbor) - Git Extensions'), []);
  assert.deepEqual(title('harbor - Chat'), []);
  assert.deepEqual(title('harbor.ts - cargo - Visual Studio Code', 'Code'), ['10:00-10:00 arbeitsbereich:cargo 1']);
  const hostile = `harbor${' '.repeat(50_000)}${'('.repeat(50_000)}) - Git Extensions`;
  assert.deepEqual(title(hostile), harbor);
});

test('a call keeps the name of its window also while that is behind others', () => {
  const name = `Weekly Sync of everybody who works on the ${'very '.repeat(10)}large harbor`;
  const signals = [
    captureRow('10:00-10:40', 'ms-teams'),
    windowRow('10:00-10:05', 'ms-teams', `${name} | Microsoft Teams`),
    windowRow('10:05-10:40', 'ms-teams', 'Chat | Microsoft Teams'),
    captureRow('12:00-12:00:20', 'ms-teams'),
  ];
  assert.deepEqual(lines(signals), [`10:00-10:39 ${titleToken(name)} 2`]);
  assert.deepEqual(lines(signals, { options: { titles: false } }), []);
  const present = evidence(signals).filter((minute) => minute.present);
  assert.deepEqual([present.length, present[0]?.minuteMs], [40, at('10:00')]);
});

test('a session speaks for its folder and its title, on wish only while the user worked in it', () => {
  const session = agentSession(REPO, '10:05', { title: 'Piers', blocks: [{ ...span('10:05-10:08'), promptCount: 1 }] });
  assert.deepEqual(lines([], { sessions: [session] }), [
    '10:00-10:04 repo:git/harbor 2, titel:piers 2',
    '10:05-10:05 repo:git/harbor 3, titel:piers 2',
    '10:06-10:07 repo:git/harbor 1, titel:piers 2',
  ]);
  const options = { sessionsUserWindowsOnly: true, sessionTitlesUserWindowsOnly: true };
  assert.deepEqual(lines([], { sessions: [session], options }), ['10:00-10:05 repo:git/harbor 2, titel:piers 2']);
});

test('redacted windows say nothing, and open intervals run to now', () => {
  const secret = windowRow('10:00-10:10', 'Code', 'a.ts - harbor - Visual Studio Code', { redacted: true });
  const open = { ...windowRow('11:00-11:10', 'Code', 'a.ts - harbor - Visual Studio Code'), endMs: null };
  const active = signal({ type: 'user.active', beginMs: at('11:00'), data: { redacted: true } });
  assert.deepEqual(lines([secret, open]), ['11:00-11:00 repo:git/harbor 1']);
  assert.deepEqual(lines([secret, open], { nowMs: at('11:02') }), ['11:00-11:01 repo:git/harbor 1']);
  assert.equal(evidence([active], { nowMs: at('11:02') }).filter(({ present }) => present).length, 2);
});

test('the minutes are those of the local day', () => {
  const minutesOf = (dayStartMs: number, fromMs = 0, toMs = Number.MAX_SAFE_INTEGER) =>
    evidence([], { dayStartMs, fromMs, toMs }).length;
  assert.equal(minutesOf(0, at('10:00:30'), at('10:02:00.001')), 3);
  assert.equal(minutesOf(0, at('24:00')), 0);
  process.env['TZ'] = 'Europe/Vienna';
  try {
    assert.equal(minutesOf(new Date(2026, 2, 29).getTime()), 23 * 60);
    assert.equal(minutesOf(new Date(2026, 9, 25).getTime()), 25 * 60);
  } finally {
    process.env['TZ'] = 'UTC';
  }
});
