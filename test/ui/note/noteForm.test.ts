import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { after, test } from 'node:test';
import type { UiNoteContext } from '../../../src/shared/bridge/noteApi.js';
import { PageStage } from '../../support/pages.js';
import { until } from '../../support/until.js';

const at = (hours: number, minutes = 0) => new Date(2026, 6, 6, hours, minutes).getTime();

const CONTEXT: UiNoteContext = {
  nowMs: at(11),
  platform: 'linux',
  running: null,
  workspaces: [{ key: 'repo:orders', label: 'orders', colour: { slot: 2 }, minutes: 50 }],
  foreground: 'repo:orders',
  backAtMs: null,
};
const RUNNING: UiNoteContext = { ...CONTEXT, running: { id: 'first', time: at(9, 40), text: 'Planning' } };

const stage = new PageStage();
after(() => stage.close());

/** Opens the form over a main process that answers with the context of the moment. */
async function openForm(context: UiNoteContext | Promise<UiNoteContext>, formatLocale = 'de-AT') {
  const main = { context, answer: { ok: true } as unknown, language: 'en', draft: '' };
  const events = new EventEmitter();
  const sent: unknown[] = [];
  const ofWindow: string[] = [];
  const take = (payload: unknown) => {
    sent.push(payload);
    return main.answer;
  };
  const page = await stage.open({
    page: 'note',
    bridge: 'noteBridge',
    size: { width: 520, height: 420 },
    answers: {
      'note:locale': () => ({ language: main.language, formatLocale, systemLanguage: 'en' }),
      'note:context': () => main.context,
      'note:save': take,
      'note:end': take,
      'note:draft': () => main.draft,
      'note:keep-draft': (payload: unknown) => {
        main.draft = (payload as { text: string }).text;
      },
      'note:close': () => {
        ofWindow.push('close');
        events.emit('close');
      },
      'note:resize': () => void ofWindow.push('resize'),
    },
  });
  await page.appears('.note-save');
  return Object.assign(main, {
    page,
    /** The notes and ends that the form asked for. */
    sent,
    /** What it asked of its window. */
    ofWindow,
    closed: () => once(events, 'close'),
    type: (id: string, value: string) =>
      page.run(
        (fieldId, text) => {
          const field = document.getElementById(fieldId) as HTMLInputElement;
          field.value = text;
          field.dispatchEvent(new Event('input'));
        },
        id,
        value,
      ),
    click: (selector: string) => page.run((it) => document.querySelector<HTMLElement>(it)?.click(), selector),
    press: (key: string) =>
      page.run((name) => {
        document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true }));
      }, key),
    /** The text of the main button, and the fields that can be seen. */
    see: () =>
      page.run(() => {
        const fields = [...document.querySelectorAll('textarea, input[id]')].filter((field) => field.checkVisibility());
        return [document.querySelector('.note-save')?.textContent, ...fields.map(({ id }) => id)].join(' ');
      }),
  });
}

/** A context that the test gives when it is time. */
function lateContext() {
  let give = (_: UiNoteContext) => {};
  const context = new Promise<UiNoteContext>((resolve) => {
    give = resolve;
  });
  return { context, give: (value: UiNoteContext) => give(value) };
}

test('an Enter that comes before the running note is known ends it', async () => {
  const { context, give } = lateContext();
  const form = await openForm(context);
  await form.press('Enter');
  assert.match(await form.see(), /^Saving…/);
  assert.deepEqual(form.sent, []);
  const closed = form.closed();
  give(RUNNING);
  await closed;
  assert.deepEqual(form.sent, [{ id: 'first', at: at(11) }]);
  assert.deepEqual(form.page.problems, []);
});

test('keys that are still held when the form opens type nothing, and those pressed in it repeat', async () => {
  const form = await openForm(CONTEXT);
  const typed = await form.page.run(() => {
    const press = (repeat: boolean) =>
      document.activeElement?.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'n', repeat, bubbles: true, cancelable: true }),
      );
    const first = [press(true), press(false), press(true)];
    window.dispatchEvent(new Event('focus'));
    return [...first, press(true), press(false)];
  });
  assert.deepEqual(typed, [false, true, true, false, true]);
});

test('a note that was discarded is not saved by an Enter that still waits', async () => {
  const { context, give } = lateContext();
  const form = await openForm(context);
  await form.type('note-text', 'Half a thought');
  await form.press('Enter');
  await form.press('Escape');
  give(RUNNING);
  await form.page.appears('.note-pill');
  assert.deepEqual(form.sent, []);
});

test('the form shows what goes with the note, and sends what it shows', async () => {
  const form = await openForm(RUNNING);
  await form.page.appears('.note-pill');
  assert.equal(await form.see(), 'End at 11:00 note-text note-at');

  await form.type('note-text', 'Offer sent');
  assert.equal(await form.see(), 'Save note-close-running note-text note-at note-no-end');
  await form.click('#note-close-running');
  assert.equal(await form.see(), 'Save note-close-running note-text note-at note-no-end note-begin');
  await form.click('.note-chip:nth-child(2)');
  const line = () => form.page.run(() => document.getElementById('note-outcome')?.textContent);
  assert.match((await line()) ?? '', /Covers 10:30 to 11:00 \(30 min\)/);
  let closed = form.closed();
  await form.press('Enter');
  await closed;

  const note = { text: 'Offer sent', at: at(11), begin: at(10, 30), closeId: null, workspace: 'repo:orders' };
  assert.deepEqual(form.sent, [{ ...note, noEnd: false }]);
  form.page.window.push('note:opened', null);
  await form.page.until(() => document.querySelector('.note-save')?.textContent === 'End at 11:00');
  await form.type('note-text', 'Call');
  await form.type('note-at', '9:50');
  closed = form.closed();
  await form.press('Enter');
  await closed;
  assert.deepEqual(form.sent[1], {
    ...{ ...note, text: 'Call', at: at(9, 50), begin: null, closeId: 'first' },
    noEnd: false,
  });
});

test('a refusal keeps the text and leads to its field', async () => {
  const form = await openForm(CONTEXT);
  await form.page.appears('.note-pill');
  await form.type('note-text', 'Call');
  await form.type('note-begin', '11:30');
  form.answer = { ok: false, field: 'begin', message: 'The begin must be before the point in time.' };
  await form.press('Enter');
  const invalid = () => form.page.run(() => document.querySelector('[aria-invalid]')?.id ?? null);
  await form.page.until(() => document.activeElement?.id === 'note-begin');
  assert.equal(await invalid(), 'note-begin');
  assert.equal(await form.page.run(() => document.querySelector('textarea')?.value), 'Call');
  await form.type('note-begin', '10:30');
  assert.equal(await invalid(), null);
});

test('a text outlives its page until it is saved or discarded', async () => {
  const form = await openForm(CONTEXT);
  await form.type('note-text', 'Half a');
  // Answers come in order: the text has been kept by now.
  await form.page.run(() => novletNote.getLocale());
  // Only the next page can show this, and the old one may answer for a while.
  form.draft += ' thought';
  form.page.window.reload();
  await form.page.until(() => document.querySelector('textarea')?.value === 'Half a thought');
  await form.page.appears('.note-pill');
  await form.page.run(() => novletNote.getLocale());
  form.ofWindow.length = 0;
  await form.press('Escape');
  await until(() => form.ofWindow.length === 2);
  assert.deepEqual([form.draft, ...form.ofWindow], ['', 'close', 'resize']);
});

test('a changed language reaches an empty form when it is opened', async () => {
  const form = await openForm(CONTEXT);
  await form.page.appears('.note-pill');
  form.language = 'de';
  await form.type('note-text', 'Call');
  const reopen = () => form.page.window.push('note:opened', null);
  reopen();
  // Answers come in order: the form has heard of the language by now.
  await form.page.run(() => novletNote.getLocale());
  assert.match(await form.see(), /^Save/);
  await form.type('note-text', '');
  reopen();
  await form.page.until(() => document.querySelector('.note-save')?.textContent === 'Speichern');
});

test('a window that comes back leaves the time alone until the cursor has left it', async () => {
  const form = await openForm(CONTEXT);
  await form.page.appears('.note-pill');
  const shown = () =>
    form.page.run(() => {
      const { value } = document.getElementById('note-at') as HTMLInputElement;
      return [value, document.querySelector('.note-now')?.checkVisibility()];
    });
  const focus = (id: string) => form.page.run((fieldId) => document.getElementById(fieldId)?.focus(), id);
  /** As after a while in another window. */
  const comeBack = async (nowMs: number) => {
    form.context = { ...CONTEXT, nowMs };
    await form.page.run(async () => {
      const later = performance.now() + 60_000;
      performance.now = () => later;
      window.dispatchEvent(new Event('focus'));
      // Answers come in order.
      await novletNote.getContext();
    });
  };
  await comeBack(at(11, 3));
  assert.deepEqual(await shown(), ['11:03', true]);
  await focus('note-at');
  await comeBack(at(11, 7));
  assert.deepEqual(await shown(), ['11:03', false]);
  await focus('note-text');
  assert.deepEqual(await shown(), ['11:07', true]);
  await form.type('note-at', '11:30');
  await comeBack(at(11, 9));
  assert.deepEqual(await shown(), ['11:30', false]);
});

test('a regional format that the browser lacks does not make the page load anew', async () => {
  const form = await openForm(RUNNING, 'zz-ZZ');
  await form.page.appears('.note-pill');
  await form.page.run(() => document.body.toggleAttribute('data-seen', true));
  form.context = CONTEXT;
  form.page.window.push('note:opened', null);
  await form.page.until(() => document.getElementById('note-running')?.hidden);
  assert.equal(await form.page.run(() => document.body.hasAttribute('data-seen')), true);
});

test('in the minute in which a note began, the form says from when it can end', async () => {
  const form = await openForm({ ...CONTEXT, running: { id: 'first', time: at(11), text: 'Planning' } });
  await form.page.appears('.note-pill');
  assert.match(await form.see(), /^End note-text/);
  const outcome = await form.page.run(() => document.getElementById('note-outcome')?.textContent);
  assert.equal(outcome, 'The running note began only this minute. It can be ended from 11:01.');
});

test('a text that is too long reaches the check that refuses it, uncut', async () => {
  const form = await openForm(CONTEXT);
  await form.page.appears('.note-pill');
  const length = await form.page.run(() => {
    document.execCommand('insertText', false, 'x'.repeat(5004));
    return document.querySelector('textarea')?.value.length;
  });
  assert.equal(length, 5004);
});
