import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import type { UiNote } from '../../../../../src/shared/bridge/day.js';
import type { NotePatch } from '../../../../../src/shared/bridge/trackerApi.js';
import { at } from '../../../../support/at.js';
import { openPanelPage } from './panelPage.js';

const GONE = { ok: false, message: 'Die Notiz gibt es nicht mehr.' };
const TEXT = '[data-note-field="text"]';
const END = '[data-note-field="end"]';

let sent: NotePatch[] = [];
const { page, main, click, count, hasFocus, hook, press, refresh, search, texts, type } = await openPanelPage({
  'tracker:note-update': (payload: unknown) => {
    const { id, patch } = payload as { id: string; patch: NotePatch };
    sent.push(patch);
    const value = changeNote(id, (note) => [{ ...note, ...patch }]);
    return value ? { ok: true, value: { ...value, ...patch } } : GONE;
  },
  'tracker:note-delete': (payload: unknown) =>
    changeNote((payload as { id: string }).id, () => []) ? { ok: true } : GONE,
});
const { day } = main;
const on = (time: string) => day.fromMs + at(time);
const button = (id: string, action: string) => `[data-note-id="${id}"] [data-note-action="${action}"]`;
const fieldValue = (selector: string) =>
  page.run((wanted) => document.querySelector<HTMLInputElement>(wanted)?.value, selector);

/** Behind the back of the page. Answers the note as it was. */
function changeNote(id: string, change: (note: UiNote) => UiNote[]): UiNote | undefined {
  const { notes = [] } = main.day;
  main.day = { ...main.day, notes: notes.flatMap((note) => (note.id === id ? change(note) : [note])) };
  return notes.find((note) => note.id === id);
}

beforeEach(async () => {
  sent = [];
  main.day = day;
  await refresh();
});

test('the running note ends at the minute that its button names', async () => {
  assert.deepEqual(await texts(button('n4', 'finish-now')), ['Beenden um 18:40']);
  await page.run(
    (selector) => {
      for (const _ of ['click', 'again']) document.querySelector<HTMLElement>(selector)?.click();
    },
    button('n4', 'finish-now'),
  );
  await page.until(() => !document.querySelector('.note-row.is-running'));
  assert.deepEqual(sent, [{ endMs: on('18:40') }]);
  assert.deepEqual([await hasFocus(button('n4', 'edit')), await count('.bar.note-span')], [true, 4]);
});

test('an end that is refused opens the end line on that minute; one that cannot be says why unsent', async () => {
  changeNote('n4', () => []);
  await click(button('n4', 'finish-now'));
  await page.appears('.note-pick');
  assert.deepEqual(
    [await texts('.note-edit-error'), await fieldValue(END), await hasFocus(END)],
    [[GONE.message], '18:40', true],
  );
  await type(END, '17:10');
  await click(button('n4', 'finish-at'));
  assert.deepEqual([await texts('.note-edit-error'), sent.length], [['Das Ende muss nach dem Beginn liegen.'], 1]);
  await press('Escape');
  assert.equal(await hasFocus(button('n4', 'finish')), true);
});

test('a note that was ended elsewhere while its form was open keeps that end', async () => {
  await click(button('n4', 'edit'));
  await type(TEXT, 'Asked Kim');
  changeNote('n4', (note) => [{ ...note, endMs: on('18:00') }]);
  await page.run(() => document.querySelector('.today-main')?.classList.add('is-old'));
  await click('#tabbutton-heute');
  await page.appears('.today-main:not(.is-old)');
  assert.equal(await hasFocus(TEXT), true);
  await press('Enter', { ctrlKey: true });
  await page.appears('.note-row[data-note-id="n4"]');
  assert.deepEqual(sent, [{ text: 'Asked Kim' }]);
  assert.deepEqual(await texts('[data-note-id="n4"] .note-row-time'), ['17:10–18:00 · 50 min']);
});

test('a form that the search hides holds no refresh up, takes no keys and returns as it was', async () => {
  await hook('selectMinutes(480, 600)');
  await click(button('n1', 'edit'));
  await type(TEXT, 'Half a thought');
  await search('customer');
  await refresh();
  await search('');
  assert.deepEqual([await fieldValue(TEXT), await hasFocus('.draft-search-input')], ['Half a thought', true]);

  await type(TEXT, 'Half a thought');
  await press('Escape', { isComposing: true });
  assert.equal(await count(TEXT), 1);
  await press('Escape');
  assert.deepEqual([await hasFocus(button('n1', 'edit')), await count('.selection-head'), sent], [true, 1, []]);
  await hook('clearSelection()');
});

test('a note left without a duration can be given an end after all', async () => {
  await click(button('n4', 'finish'));
  await click(button('n4', 'no-end'));
  await page.appears('.note-row-noend');
  await click(button('n4', 'edit'));
  assert.equal(await count(`[hidden] > ${END}:disabled`), 1);
  await click('[data-note-field="noEnd"]');
  await type(END, '17:30');
  await click('.note-edit [type="submit"]');
  await page.appears('.note-row[data-note-id="n4"]');
  assert.deepEqual(sent, [{ noEnd: true }, { endMs: on('17:30'), noEnd: false }]);
});

test('a note is deleted after its question, and one that was gone already leaves the list too', async () => {
  changeNote('n3', () => []);
  for (const id of ['n2', 'n3']) {
    await click(button(id, 'delete'));
    assert.equal(await hasFocus(button(id, 'confirm-delete')), true);
    await click(button(id, 'confirm-delete'));
    await page.until((gone) => !document.querySelector(`.notesbox [data-note-id="${gone}"]`), id);
    assert.equal(await hasFocus('.notesbox .pane-band-toggle'), true);
  }
  assert.deepEqual([main.day.notes?.length, page.problems], [2, []]);
});
