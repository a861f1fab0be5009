import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../src/shared/base/time.js';
import type { UiLocale } from '../../../src/shared/bridge/status.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import type { BoardSnapshot, BoardTask } from '../../../src/shared/taskboard/board.js';
import { demoBoardSnapshot, demoBoardTasks } from '../../../src/shared/taskboard/demoBoard.js';
import { answeredTask, boardOf } from '../../support/boardTasks.js';
import { fullDay } from '../../support/fullDay.js';
import type { StagedPage } from '../../support/pages.js';
import { openAgents } from '../agentsPage.js';
import { dayAnswers } from '../dayPage.js';
import { press } from '../pairingPage.js';
import type { Scene } from './scenes.js';

const PROJECTS = ['billing', 'portal', 'a-repository-with-a-name-that-goes-on-and-on-and-on', ''];
const STATES: readonly Partial<BoardTask>[] = [
  {},
  {
    title: 'Round every invoice of the last quarter half up, and explain each difference to the old totals',
    canOpen: false,
  },
  { status: 'attention', outcome: null, provider: 'codex', now: { label: 'approval', text: '' } },
  { outcome: 'cutOff', lastMessage: '', now: { label: 'unanswered', text: '' } },
  { lastKnown: true, background: [{ id: 'b', kind: 'command', description: '', startedAt: 1 }] },
  { status: 'unknown', outcome: null, title: '' },
  {},
];

function fullBoard(nowMs: number): BoardSnapshot {
  const tasks = Array.from({ length: 42 }, (_, index) => {
    const project = PROJECTS[index % PROJECTS.length] ?? '';
    // More than three days, so that at any hour they need more columns than the window has.
    const ageMs = index < 14 ? index * 7 * HOUR_MS : 5 * DAY_MS + index * HOUR_MS;
    const cwd = project && `/home/mara/work/${project}`;
    const state = index < 14 ? STATES[index % STATES.length] : {};
    return answeredTask(`s${index}`, nowMs - ageMs - MINUTE_MS, { project, cwd, ...state });
  });
  const waits = answeredTask('waits', nowMs, {
    status: 'running',
    waiting: { step: 'Wait for the review', since: nowMs },
  });
  return boardOf(nowMs, [waits, ...tasks], { unreadable: ['s4'] });
}

function scene(name: string, board: (nowMs: number) => BoardSnapshot, ...keys: string[]): Scene {
  return {
    name: `agents-${name}`,
    options: (locale: UiLocale) => {
      setLanguage(locale.language);
      const nowMs = Date.now();
      return {
        answers: dayAnswers(fullDay, {
          'tracker:locale': locale,
          'taskboard:list': board(nowMs),
          'taskboard:detail': (payload) => {
            const isAsked = ({ id }: BoardTask) => id === (payload as { id: string }).id;
            const listed = board(nowMs).tasks.find(isAsked);
            const longParts = { completionMessage: '', completionTruncated: false, activity: [] };
            const value = demoBoardTasks(nowMs).find(isAsked) ?? (listed && { ...longParts, ...listed });
            return value ? { ok: true, value } : { ok: false, message: '' };
          },
        }),
      };
    },
    async prepare(page: StagedPage) {
      const marks = JSON.stringify({ unreadSince: Date.now() - (name === 'demo' ? 1 : 4) * DAY_MS });
      await page.run((stored) => localStorage.setItem('novlet.agents.marks', stored), marks);
      await openAgents(page, '.agents-main > *');
      for (const key of keys) {
        await page.appears(`[data-focus="${key}"]`);
        await press(page, key);
      }
      await page.run(() => {
        localStorage.removeItem('novlet.agents.rows');
        localStorage.removeItem('novlet.agents.collapsed');
      });
    },
  };
}

const UNAVAILABLE: BoardSnapshot['sources'] = [
  { provider: 'claude', state: 'ok' },
  { provider: 'codex', state: 'unavailable' },
];

export const AGENTS_SCENES: readonly Scene[] = [
  scene('demo', demoBoardSnapshot),
  scene('detail', demoBoardSnapshot, 'task:demo:5'),
  scene('full', fullBoard),
  scene('topics', fullBoard, 'rows:topic', 'day:older'),
  scene('done', (nowMs) => boardOf(nowMs, fullBoard(nowMs).tasks.slice(14)), 'group:done', 'read:s13', 'task:s13'),
  scene('reading', (nowMs) => boardOf(nowMs, [], { loading: { done: 0, total: 1240 } })),
  scene('none', (nowMs) => boardOf(nowMs, [], { sources: UNAVAILABLE })),
  scene('gaps', (nowMs) => boardOf(nowMs, [], { hasGaps: true })),
];
