import type { AgentSession } from '../../src/shared/agents/session.js';
import type { UiDay, UiNote } from '../../src/shared/bridge/day.js';
import { dayKeyToStartMs } from '../../src/shared/i18n/formatters.js';
import type { AgentKind, SignalData, SignalType, StoredSignal } from '../../src/shared/model/signals.js';
import { uiDay } from './uiDay.js';

const MINUTE_MS = 60_000;

export const FULL_DAY_REPOS = ['billing', 'checkout'].map((name) => ({
  workTree: `/home/mara/work/${name}`,
  key: `git.example.com/acme/${name}`,
  isMain: true,
}));

/** Name and title of the windows, the most used first. */
const WINDOWS: readonly (readonly [app: string, title: string])[] = [
  ['Code', 'invoice.ts - billing - Visual Studio Code'],
  ['Firefox', 'Pull request 812 · billing - Mozilla Firefox'],
  ['Terminal', '~/work/billing'],
  ['Slack', 'team-billing - Acme - Slack'],
  ['Thunderbird', 'Posteingang - Mozilla Thunderbird'],
  ['Teams', 'Weekly Billing | Microsoft Teams'],
  ['Figma', 'Checkout flow'],
  ['Files', 'exports'],
  ['DBeaver', 'orders - DBeaver'],
  ['Obsidian', 'Ideas - Obsidian'],
  ['Calculator', 'Calculator'],
  ['Spotify', 'Spotify'],
];

/**
 * A day on which everything happened: three agents at once, twelve applications, overlapping notes, two remote hosts.
 *
 * @param until nothing after this time has happened yet, such as `14:20`
 */
export function fullDay(dayKey: string, until?: string): UiDay {
  const fromMs = dayKeyToStartMs(dayKey) ?? 0;
  const at = (time: string) => {
    const [hours = 0, minutes = 0] = time.split(':').map(Number);
    return fromMs + (hours * 60 + minutes) * MINUTE_MS;
  };
  const nowMs = until === undefined ? undefined : at(until);
  const signals: StoredSignal[] = [];
  const add = (type: SignalType, times: string, data: SignalData = {}, source?: string) => {
    const [begin = '', end] = times.split('-');
    const beginMs = at(begin);
    if (nowMs !== undefined && beginMs > nowMs) return;
    const endMs = end === undefined ? null : Math.min(at(end), nowMs ?? Number.POSITIVE_INFINITY);
    signals.push({ id: `s${signals.length}`, type, beginMs, endMs, data, ...(source && { source }) });
  };

  add('computer.active', '07:45-18:40', { beginSource: 'boot', endReason: 'shutdown' });
  for (const times of ['07:52-11:58', '12:41-15:03', '15:18-18:22']) {
    add('user.active', times, { idleThresholdSec: 300, endReason: 'lock' });
  }
  add('session.locked', '11:59-12:40');
  add('session.locked', '15:04-15:17');
  add('audio.capture', '09:30-10:05', { ProcessName: 'Teams', FileName: '', source: 'microphone' });
  add('audio.capture', '16:30-16:48', { ProcessName: 'Slack', FileName: '', source: 'microphone' });
  for (const [begin, end] of [
    [472, 570],
    [605, 718],
    [761, 903],
    [918, 1100],
  ] as const) {
    for (let minute = begin, n = begin; minute < end; n += 7) {
      const length = 1 + ((n * 7) % 11);
      // The first applications come up far more often than the last ones.
      const index = Math.floor((((n * 37) % 100) / 100) ** 2 * WINDOWS.length);
      const [ProcessName, WindowTitle] = WINDOWS[index] ?? ['', ''];
      const redacted = n % 13 === 0;
      const times = `0:${minute}-0:${Math.min(end, minute + length)}`;
      const named = { ProcessName, WindowTitle, FileName: '' };
      add('window.active', times, redacted ? { ProcessName: '', WindowTitle: '', redacted } : { ...named, redacted });
      minute += length;
    }
  }
  add('window.active', '9:30-10:05', { ProcessName: 'Teams', WindowTitle: 'Weekly Billing | Microsoft Teams' });

  const commit = (time: string, folder: string, insertions: number, source?: string) =>
    add(
      'git.commit',
      time,
      {
        Id: `c${time}`,
        ChangeSetComment: 'Round invoices to the cent',
        Committer: 'Mara',
        Changes: 1 + (insertions % 9),
        ArtifactUri: `/home/mara/work/${folder}`,
        branch: 'main',
        insertions,
        deletions: Math.floor(insertions / 3),
        folders: [{ path: 'src', count: 3 }],
      },
      source,
    );
  commit('08:40', 'billing', 12);
  commit('10:42', 'billing', 120);
  commit('11:20', 'checkout', 640);
  commit('14:05', 'checkout', 30);
  commit('16:02', 'billing', 8, 'buildbox');
  commit('17:48', 'billing', 260);
  add('git.checkout', '08:05', { from: 'main', to: 'rounding', ArtifactUri: '/home/mara/work/billing' });
  for (const [time, kind] of [
    ['08:02', 'pull'],
    ['11:22', 'merge'],
    ['14:30', 'stash'],
    ['17:50', 'push'],
  ] as const) {
    add('git.event', time, { kind, ref: 'main', detail: '', ArtifactUri: '/home/mara/work/billing' });
  }

  for (const [folder, times] of [
    ['work/billing/src', ['08:10', '08:14', '08:31', '10:12', '10:18', '10:30', '16:55', '17:05', '17:30']],
    ['work/checkout/src/cart', ['10:50', '10:58', '11:15', '13:20', '13:31', '13:52']],
    ['notes', ['09:10', '14:50', '18:05']],
  ] as const) {
    times.forEach((time, n) => {
      const FilePath = `/home/mara/${folder}/part${n % 4}.ts`;
      add('file.changed', `${time}-${time}`, { FilePath, count: 1 + n, burst: false });
    });
  }
  add('file.changed', '13:40-13:44', { FilePath: '/home/mara/work', count: 2400, burst: true });
  add('file.changed', '16:20-16:21', { FilePath: '/srv/build/out/app.js', count: 3, burst: false }, 'buildbox');

  add('wifi.connected', '07:46-12:10', { SSID: 'Office', auth: 'WPA2' });
  add('wifi.connected', '12:30-12:50', { SSID: 'Cafe am Platz' });
  add('wifi.connected', '12:58-18:40', { SSID: 'Office', auth: 'WPA2' });
  add('ssh.session', '10:10-12:00', { user: 'mara', tty: 'pts/0', via: 'last', endReason: 'logout' }, 'buildbox');
  add('ssh.session', '11:10-13:30', { user: 'mara', tty: 'pts/1', via: 'last', endReason: 'gone' }, 'pi');
  add('ssh.session', '15:30-18:20', { user: 'mara', tty: 'pts/0', via: 'last', endReason: null }, 'buildbox');
  add('tracker.paused', '13:05-13:18', { reason: 'manual 15 min' });
  add('tracker.error', '16:05-16:12', { collector: 'files', code: 'watch_failed' });
  add('tracker.error', '10:20-10:20.5', { collector: 'git', code: 'timeout' });

  const session = (
    id: string,
    agent: AgentKind,
    folder: string,
    title: string,
    blocks: readonly string[],
    source?: string,
  ): AgentSession => {
    const spans = blocks
      .map((times) => {
        const [begin = '', end = ''] = times.split('-');
        return { beginMs: at(begin), endMs: Math.min(at(end), nowMs ?? Number.POSITIVE_INFINITY), promptCount: 2 };
      })
      .filter(({ beginMs, endMs }) => beginMs < endMs);
    const prompts = spans.flatMap(({ beginMs, endMs }) => [0.1, 0.5].map((part) => beginMs + (endMs - beginMs) * part));
    return {
      id,
      agent,
      project: `/home/mara/work/${folder}`,
      title,
      blocks: spans,
      prompts,
      turnEnds: prompts.map((prompt) => prompt + 6 * MINUTE_MS),
      tokens: {},
      subagentTokens: {},
      ...(source && { source }),
    };
  };
  const sessions = [
    session('a1', 'claude-code', 'billing', 'Round invoices', ['08:12-09:20', '10:10-11:30']),
    session('a2', 'claude-code', 'billing', 'Test the rounding', ['10:20-11:55', '14:10-15:00']),
    session('a3', 'claude-code', 'checkout', 'Cart totals', ['13:10-14:40']),
    session('a4', 'codex', 'checkout', 'Rename the cart', ['10:30-11:50', '15:25-16:40']),
    session('a5', 'copilot', 'billing', 'Explain the export', ['10:45-11:40'], 'buildbox'),
  ];

  const note = (id: string, times: string, text: string): UiNote => {
    const [begin = '', end] = times.split('-');
    const time = at(begin);
    return {
      id,
      time,
      endMs: end === undefined ? null : at(end),
      noEnd: false,
      text,
      workspace: null,
      updatedMs: time,
    };
  };
  const notes = [
    note('n1', '08:30-10:00', 'Rounding of invoices\nThe cent is lost in the export'),
    note('n2', '09:20-11:10', 'Call with the customer'),
    note('n3', '13:00-13:40', 'Cart'),
    note('n4', '17:10', 'Ask Kim about the discount'),
  ];

  return uiDay(dayKey, {
    signals,
    sessions: sessions.filter(({ blocks }) => blocks.length > 0),
    notes: notes.filter(({ time }) => nowMs === undefined || time <= nowMs),
    repos: FULL_DAY_REPOS,
    includeFolders: [
      { path: '/home/mara/work', level: 1 },
      { path: '/home/mara/notes', level: 0 },
    ],
    remoteFolders: [{ source: 'buildbox', folders: ['/srv/build'] }],
    sources: [
      { id: 'local', label: 'Dieser Rechner' },
      { id: 'buildbox', label: 'Buildbox' },
      { id: 'pi', label: 'Pi im Keller' },
    ],
    ...(nowMs !== undefined && { nowMs }),
  });
}
