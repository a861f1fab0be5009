import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import type { TrackerRuntime } from '../../../src/core/runtime/trackerRuntime.js';
import { type NoteIpcContext, registerNoteIpc } from '../../../src/main/channels/noteChannels.js';
import { NOTE_URL } from '../../../src/main/noteWindow.js';
import type { NoteSaveAnswer, UiNoteContext } from '../../../src/shared/bridge/noteApi.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { FakeShell } from '../../../src/shell/fake/fakeShell.js';
import { START_MS, TestMachine } from '../../core/runtime/machine.js';
import { note } from '../../support/signals.js';

const MINUTE_MS = 60_000;

async function openNoteWindow(t: TestContext, context: Partial<NoteIpcContext> = {}) {
  setLanguage('en');
  const machine = new TestMachine(t);
  const runtime = await machine.create();
  const shell = new FakeShell();
  const log: string[] = [];
  const heights: number[] = [];
  registerNoteIpc({
    channels: shell.channels,
    platform: shell.app.platform,
    host: { use: async (action) => action(runtime), read: async (question) => question(runtime) },
    locale: () => ({ language: 'en', formatLocale: 'de-AT', systemLanguage: 'en' }),
    log: { write: (_level, _event, message = '') => log.push(message) },
    trustedUrls: [NOTE_URL],
    window: { hide: () => {}, resize: (height) => heights.push(height) },
    nowMs: () => machine.clock.now(),
    ...context,
  });
  const sender = { url: NOTE_URL, isMainFrame: true };
  const ask = <Answer>(channel: string, payload?: unknown) =>
    machine.end(shell.request(channel, payload, sender)) as Promise<Answer>;
  return { machine, runtime, shell, ask, log, heights };
}

const textsOf = ({ store }: TrackerRuntime) => store.notesBetween(0, START_MS * 2).map(({ text }) => text);

test('a new note ends the running one, and tells both', async (t) => {
  const told: unknown[] = [];
  const { runtime, ask } = await openNoteWindow(t, {
    onSaved: ({ note, closed }) => told.push([note.text, closed?.endMs]),
  });
  runtime.store.saveNote(note({ id: 'a', time: START_MS - 90_000, text: 'first' }));
  const answer = await ask('note:save', { text: 'second', at: START_MS, closeId: 'a' });
  assert.deepEqual(answer, { ok: true, time: START_MS, endMs: null, closed: { text: 'first', minutes: 2 } });
  assert.deepEqual(told, [['second', START_MS]]);
});

test('a note that is stored counts as saved, whoever fails to hear of it', async (t) => {
  const { runtime, ask, log } = await openNoteWindow(t, {
    onSaved: () => {
      throw new Error('no notification service');
    },
  });
  const answer = await ask<NoteSaveAnswer>('note:save', { text: 'only once', at: START_MS });
  assert.equal(answer.ok, true);
  assert.deepEqual(textsOf(runtime), ['only once']);
  assert.match(log.join(), /no notification service/);
});

test('a note that was ended meanwhile is not ended again, and nothing is written', async (t) => {
  const { runtime, ask } = await openNoteWindow(t);
  const first = note({ id: 'a', time: START_MS - 10 * MINUTE_MS, endMs: START_MS - MINUTE_MS, text: 'first' });
  runtime.store.saveNote(first);
  assert.deepEqual(await ask('note:save', { text: 'second', at: START_MS, closeId: 'a' }), {
    ok: false,
    field: 'closeId',
    message: 'The note to close already has an end.',
  });
  assert.deepEqual(await ask('note:end', { id: 'a', at: START_MS }), {
    ok: false,
    message: 'The note already has an end.',
  });
  assert.deepEqual(textsOf(runtime), ['first']);
});

test('only a note that can end is ended', async (t) => {
  const { runtime, ask } = await openNoteWindow(t);
  runtime.store.saveNote(note({ id: 'point', time: START_MS - MINUTE_MS, noEnd: true }));
  runtime.store.saveNote(note({ id: 'long', time: START_MS - 25 * 60 * MINUTE_MS }));
  runtime.store.saveNote(note({ id: 'a', time: START_MS - MINUTE_MS }));
  const cases: [id: string, at: number, answer: RegExp][] = [
    ['none', START_MS, /The note no longer exists\./],
    ['point', START_MS, /marked “no duration”/],
    ['long', START_MS, /Not ended: .*at most 24 hours/],
    ['a', START_MS - MINUTE_MS, /The end must be after the begin\./],
    ['a', START_MS, /"minutes":1/],
  ];
  for (const [id, at, answer] of cases) assert.match(JSON.stringify(await ask('note:end', { id, at })), answer);
});

test('when the day takes too long, the running note is told without it', async (t) => {
  const { machine, runtime, shell, log } = await openNoteWindow(t);
  runtime.store.saveNote(note({ id: 'a', time: START_MS - MINUTE_MS, text: 'first' }));
  runtime.computeNoteWorkspaces = () => new Promise(() => {});
  const asked = shell.request('note:context', null, { url: NOTE_URL, isMainFrame: true });
  await machine.pass(6);
  const { running, workspaces } = (await asked) as UiNoteContext;
  assert.deepEqual([running?.text, workspaces], ['first', []]);
  assert.equal(log.length, 1);
});

test('while no runtime answers, the note window still learns the moment of its request in time', async (t) => {
  const never = () => new Promise<never>(() => {});
  const { machine, shell } = await openNoteWindow(t, { host: { use: never, read: never } });
  const asked = shell.request('note:context', null, { url: NOTE_URL, isMainFrame: true });
  await machine.pass(5);
  assert.equal(((await asked) as UiNoteContext).nowMs, START_MS);
});

test('the page of another window gets no answer, and a height that is none changes nothing', async (t) => {
  const { shell, ask, heights } = await openNoteWindow(t);
  await assert.rejects(shell.request('note:context'), /untrusted sender/);
  for (const height of [412.4, 'high', 1000]) await ask('note:resize', { height });
  assert.deepEqual(heights, [412, 760]);
});
