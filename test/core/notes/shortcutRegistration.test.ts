import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import { ShortcutRegistration } from '../../../src/core/notes/shortcutRegistration.js';
import { FakeShell } from '../../../src/shell/fake/fakeShell.js';

test('taken keys are tried again with every save, and told once', () => {
  const { shortcuts } = new FakeShell();
  const log: string[] = [];
  let opened = 0;
  const registration = new ShortcutRegistration({
    register: (accelerator, run) => shortcuts.register(accelerator, run),
    unregister: (accelerator) => shortcuts.unregister(accelerator),
    onTrigger: () => {
      opened += 1;
    },
    log: (level, message) => log.push(`${level} ${message}`),
  });
  const state = (text: string) => Object.values(registration.apply(text)).join(' ');

  shortcuts.taken.add('CommandOrControl+Alt+N');
  assert.equal(state(' cmdorctrl + alt + n '), 'CommandOrControl+Alt+N taken');
  assert.equal(state('CommandOrControl+Alt+N'), 'CommandOrControl+Alt+N taken');
  shortcuts.taken.clear();
  assert.equal(state('CommandOrControl+Alt+N'), 'CommandOrControl+Alt+N registered');
  assert.ok(shortcuts.press('CommandOrControl+Alt+N'));
  assert.equal(opened, 1);

  assert.equal(state('N'), 'N invalid');
  assert.equal(shortcuts.press('CommandOrControl+Alt+N'), false, 'keys that no longer count are given back');
  assert.equal(state(''), ' off');
  assert.equal(state('Alt+M'), 'Alt+M registered');
  registration.dispose();
  assert.equal(shortcuts.press('Alt+M'), false);
  assert.deepEqual(log, [
    'warn note shortcut CommandOrControl+Alt+N: taken',
    'info note shortcut CommandOrControl+Alt+N: registered',
    'warn note shortcut N: invalid',
    'info note shortcut (none): off',
    'info note shortcut Alt+M: registered',
  ]);
});

test('a desktop that asks its user is asked once, and its answer counts whenever it comes', async () => {
  const questions: PromiseWithResolvers<boolean>[] = [];
  const returned: string[] = [];
  const registration = new ShortcutRegistration({
    register: () => {
      const question = Promise.withResolvers<boolean>();
      questions.push(question);
      return question.promise;
    },
    unregister: (accelerator) => returned.push(accelerator),
    onTrigger: () => {},
  });
  const state = async (text: string) => {
    registration.apply(text);
    await turn();
    return `${registration.status.accelerator} ${registration.status.state}, ${questions.length} asked`;
  };

  assert.equal(await state('Alt+N'), 'Alt+N ungranted, 1 asked');
  assert.equal(await state('Alt+N'), 'Alt+N ungranted, 1 asked');
  questions[0]?.resolve(false);
  assert.equal(await state('Alt+N'), 'Alt+N ungranted, 1 asked');
  assert.equal(await state('Alt+M'), 'Alt+M ungranted, 2 asked');
  assert.equal(await state('Alt+P'), 'Alt+P ungranted, 3 asked');
  assert.deepEqual(returned, ['Alt+N', 'Alt+M']);
  questions[1]?.resolve(true);
  assert.equal(await state('Alt+P'), 'Alt+P ungranted, 3 asked');
  questions[2]?.resolve(true);
  assert.equal(await state('Alt+P'), 'Alt+P registered, 3 asked');
  assert.equal(await state('Alt+Q'), 'Alt+Q ungranted, 4 asked');
  questions[3]?.reject(new Error('no portal'));
  await turn();
  assert.equal(registration.status.state, 'invalid');
});
