import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  countAgentSessions,
  countContexts,
  countDayColours,
  countSignalDocument,
  countTrackedFolders,
  countUsageModels,
  noteServed,
  readRemoteState,
} from '../../../../src/main/checks/selftest/answers.js';

test('an answer of the wrong form counts for nothing', () => {
  const sessions = [{ agent: 'a', rangeTokens: { m: { nanoAiu: '1' } } }, { agent: 'a', rangeTokens: {} }, null];
  const note = { id: 'n', text: 'Selftest-Notiz', end: null, sourceId: 'local' };
  const cases: readonly [(body: string) => unknown, object, unknown, unknown][] = [
    [countDayColours, { colours: [{ light: '#aabbcc', dark: '#AABBCC' }] }, -1, -1],
    [countDayColours, { colours: [{ light: '#aabbcc', dark: '#001122' }] }, 1, -1],
    [countTrackedFolders, { trackedFolders: [{ path: '/a', level: 0.5 }], remoteFolders: [] }, -1, -1],
    [countTrackedFolders, { trackedFolders: [] }, -1, -1],
    [countContexts, { format: 'other', contexts: [{}] }, 0, 0],
    [(body) => [...countSignalDocument(body)], { signals: [{}, 7] }, [['unknown', 2]], []],
    [(body) => Object.values(countAgentSessions(body, 'a')), { sessions }, [2, 1, 0], [0, 0, 0]],
    [(body) => countUsageModels(body, 'a'), { groups: [{ key: { agent: 'b' }, tokens: { m: {} } }] }, 0, 0],
    [(body) => noteServed(body, 'n'), { format: 'orvane.notes', notes: [note] }, false, false],
    [(body) => readRemoteState(body, 'h'), { sources: [{ id: 'h', kind: 'local', state: 'error' }] }, null, null],
  ];
  for (const [read, answer, expected, withoutJson] of cases) {
    assert.deepEqual([read(JSON.stringify(answer)), read('<html>')], [expected, withoutJson]);
  }
});
