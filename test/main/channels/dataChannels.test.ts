import assert from 'node:assert/strict';
import { test } from 'node:test';
import { START_MS } from '../../core/runtime/machine.js';
import { note, signal } from '../../support/signals.js';
import { openWindow, runtimeOf } from './testWindow.js';

const HOUR_MS = 3_600_000;
const YESTERDAY = { fromMs: START_MS - 34 * HOUR_MS, toMs: START_MS - 10 * HOUR_MS };

test('what is counted is what goes, and the insights keep nothing of it', async (t) => {
  const calls: string[] = [];
  const { ask, host } = await openWindow(t, {
    analytics: { clear: () => calls.push('clear'), compute: () => Promise.reject(new Error('not asked')) },
  });
  const { store } = runtimeOf(host);
  t.mock.method(runtimeOf(host), 'deleteRange', async (fromMs: number, toMs: number, notes: boolean) => {
    calls.push('delete');
    return {
      deletedRows: store.deleteRange(fromMs, toMs),
      deletedNotes: notes ? store.deleteNotesBetween(fromMs, toMs) : 0,
      deletedBackups: 0,
    };
  });
  const beginMs = YESTERDAY.fromMs;
  store.upsertMany([signal({ beginMs: beginMs - 5, endMs: beginMs + 5 }), signal({ beginMs, endMs: beginMs + 5 })]);
  store.saveNote(note({ time: beginMs }));

  const request = { scope: 'range', ...YESTERDAY };
  assert.deepEqual(await ask('tracker:data-count', request), { ok: true, value: { rows: 2, notes: 0 } });
  const deleted = await ask('tracker:data-delete', { ...request, notes: true });
  assert.ok(deleted.ok);
  const { info, ...report } = deleted.value;
  assert.deepEqual(report, {
    deletedRows: 2,
    deletedNotes: 1,
    deletedBackups: 0,
    clearedStateKeys: 0,
    seededAtNow: false,
  });
  assert.equal(info.countsByType['window.active'], undefined);
  assert.deepEqual(calls, ['clear', 'delete', 'clear']);
  assert.equal((await ask('tracker:data-count', { scope: 'range' })).ok, false);
});

test('the facts of the data come without numbers when the store is closed', async (t) => {
  const { ask, host } = await openWindow(t);
  runtimeOf(host).store.upsert(signal({ beginMs: 5, endMs: 6 }));
  const facts = await ask('tracker:data-info');
  assert.deepEqual([facts.oldestMs, facts.journalMode, facts.totalRows > 0], [5, 'wal', true]);
  assert.ok(facts.databaseBytes > 0 && (facts.newestMs ?? 0) > 5);
  runtimeOf(host).store.close();
  const { totalRows, oldestMs, newestMs, databasePath } = await ask('tracker:data-info');
  assert.deepEqual([totalRows, oldestMs, newestMs, databasePath], [0, null, null, facts.databasePath]);
});

test('the recording pauses for as long as the user asks', async (t) => {
  const { ask } = await openWindow(t);
  assert.equal((await ask('tracker:pause', { minutes: 1441 })).paused, false);
  const paused = await ask('tracker:pause', { minutes: null });
  assert.deepEqual([paused.paused, paused.pausedUntilMs], [true, null]);
  assert.equal((await ask('tracker:resume')).paused, false);
});

test('the day view can change and delete a note', async (t) => {
  const { ask, host } = await openWindow(t);
  runtimeOf(host).store.saveNote(note({ id: 'n1', time: START_MS }));
  const change = (patch: object) => ask('tracker:note-update', { id: 'n1', patch });
  const changed = await change({ text: ' Call ' });
  assert.deepEqual(changed.ok && [changed.value.text, 'createdMs' in changed.value], ['Call', false]);
  assert.deepEqual(await change({ endMs: START_MS - 1 }), {
    ok: false,
    message: 'Not saved: The end must be after the begin.',
  });
  assert.deepEqual(await change({ author: 'me' }), { ok: false, message: 'Unknown field.' });
  assert.deepEqual(await ask('tracker:note-delete', { id: 'n1' }), { ok: true, value: true });
  assert.deepEqual(await ask('tracker:note-delete', { id: 'n1' }), {
    ok: false,
    message: 'The note no longer exists.',
  });
});

test('the clipboard takes texts of a sensible length', async (t) => {
  const { ask, shell } = await openWindow(t);
  assert.equal(await ask('tracker:clipboard-write', { text: 'x'.repeat(200_001) }), false);
  assert.equal(await ask('tracker:clipboard-write', { text: '' }), false);
  assert.equal(await ask('tracker:clipboard-write', { text: 'token' }), true);
  assert.equal(shell.desktop.clipboard, 'token');
  shell.desktop.problem = 'busy';
  assert.equal(await ask('tracker:clipboard-write', { text: 'token' }), false);
});
