import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildContextCatalog } from '../../../src/shared/attribution/contextCatalog.js';
import { computeServedDayColours, type ServedColourEntry } from '../../../src/shared/colours/dayColours.js';
import { buildDayWorkspaceColumns, type ColouredDay } from '../../../src/shared/colours/dayWorkspaceColumns.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { at } from '../../support/at.js';
import { agentSession, captureRow, commitRow, fileRow, windowRow } from '../../support/dayRows.js';

const ACME = 'C:\\src\\Acme';
const ACME_KEY = 'repo:c:/src/acme';

function dayOf(signals: StoredSignal[], more: Partial<ColouredDay> = {}): ColouredDay {
  return { fromMs: 0, toMs: at('24:00'), nowMs: at('18:00'), signals, sessions: [], ...more };
}

function served(day: ColouredDay, known: readonly StoredSignal[] = []): ServedColourEntry[] {
  const signals = [...day.signals, ...known];
  return computeServedDayColours(day, buildContextCatalog({ signals, sessions: day.sessions }));
}

test('everything of a context has its colour, whichever column shows it', () => {
  const day = dayOf(
    [
      commitRow('09:00', ACME),
      commitRow('09:10', ACME.toUpperCase()),
      windowRow('09:00-10:00', 'devenv', 'Acme - Microsoft Visual Studio'),
      windowRow('10:00-11:00', 'chrome', 'News - Google Chrome'),
      fileRow('09:30-09:31', `${ACME}\\a.ts`),
      { ...captureRow('17:00-17:00', 'zoom'), endMs: null },
    ],
    {
      sessions: [agentSession(`${ACME}\\.claude\\worktrees\\x`, '09:30'), agentSession('', '12:00', { id: 'loose' })],
      includeFolders: [{ path: ACME, level: 0 }],
      colours: { byContext: { [ACME_KEY]: { colour: '#6c3a3a' } } },
    },
  );
  const entries = served(day);
  assert.deepEqual(
    entries.map(({ kind, key, contextKey = '' }) => `${kind} ${key} ${contextKey}`.trim()),
    [
      `context ${ACME_KEY}`,
      'context besprechung:app:zoom',
      `window-context arbeitsbereich:acme ${ACME_KEY}`,
      'window-context web',
      `claude-project ${ACME} ${ACME_KEY}`,
      'claude-project loose',
      `git-work-tree ${ACME} ${ACME_KEY}`,
      `folder ${entries.at(-1)?.key} ${ACME_KEY}`,
    ],
  );
  const pinned = entries.filter((entry) => entry.pinned);
  assert.equal(pinned.length, 5);
  for (const { slot, light, dark } of pinned) assert.deepEqual([slot, light, dark], [null, '#6c3a3a', '#a87170']);
  const own = entries.filter((entry) => !entry.pinned).map(({ slot }) => slot);
  assert.equal(new Set(own).size, own.length);
});

test('a work tree of no context is grey', () => {
  const day = dayOf([commitRow('09:00', '/srv/app')]);
  const [entry] = computeServedDayColours(day, { contexts: [] });
  assert.deepEqual(entry, {
    kind: 'git-work-tree',
    key: '/srv/app',
    path: '/srv/app',
    slot: null,
    light: '#7a8290',
    dark: '#939bab',
    inkLight: '#ffffff',
    inkDark: '#14171d',
    pinned: false,
    neutral: true,
  });
  assert.deepEqual(served(dayOf([])), []);
});

test('a name that one window gives makes the others that mention it the same workspace', () => {
  const signals = [
    windowRow('09:00-09:10', 'chrome', 'Acme issues - Google Chrome'),
    windowRow('09:10-09:20', 'chrome', 'ab issues - Google Chrome'),
    windowRow('09:20-09:30', 'chrome', 'Secret issues - Google Chrome'),
    windowRow('09:30-09:40', 'devenv', 'Acme - Microsoft Visual Studio'),
    windowRow('09:40-09:50', 'devenv', 'ab - Microsoft Visual Studio'),
    windowRow('09:50-10:00', 'devenv', 'Secret - Microsoft Visual Studio', { redacted: true }),
    windowRow('10:00-10:10', 'claude', 'Claude'),
  ];
  const sessions = [agentSession('/srv/shop', '10:05')];
  const { segments } = buildDayWorkspaceColumns(dayOf(signals, { sessions }), { contexts: [] });
  assert.deepEqual(
    segments.map(({ context, title }) => [context.key, title]),
    [
      ['arbeitsbereich:acme', 'Acme issues - Google Chrome'],
      ['web', 'ab issues - Google Chrome'],
      ['web', 'Secret issues - Google Chrome'],
      ['arbeitsbereich:acme', 'Acme - Microsoft Visual Studio'],
      ['arbeitsbereich:ab', 'ab - Microsoft Visual Studio'],
      ['geschwaerzt', ''],
      ['arbeitsbereich:shop', 'Claude'],
    ],
  );
  assert.deepEqual([segments[5]?.appKey, segments[5]?.appLabel], ['__redacted', 'geschwärzt']);
});
