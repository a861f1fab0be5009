import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { PairingAnswer } from '../../../src/shared/bridge/pairing.js';
import { PageStage } from '../../support/pages.js';
import { LOCALES } from '../../support/trackerAnswers.js';
import { focus, focusedKey, pairingQuestion, passSeconds, press, textOf, textsAfterPress } from '../pairingPage.js';

const A = pairingQuestion('a');
const B = pairingQuestion('b');
const answered: unknown[] = [];
let answer: PairingAnswer = { ok: true, granted: true };
let closed = 0;

const stage = new PageStage();
after(() => stage.close());
const page = await stage.open({
  page: 'pairing-prompt',
  bridge: 'pairingBridge',
  answers: {
    'pairing:init': { locale: LOCALES.en, platform: 'linux', requests: [A] },
    'pairing:answer': (payload: unknown) => {
      answered.push(payload);
      return answer;
    },
    'pairing:resize': null,
    'pairing:close': () => {
      closed += 1;
    },
  },
});
await page.until(() => document.querySelector('.pairing-prompt-body'));

const questionsBecome = (count: number) =>
  page.until((wanted) => document.querySelectorAll('.pairing-prompt-body').length === wanted, count);

test('no key presses a button that the user did not choose', async () => {
  assert.equal(await focusedKey(page), `pairing-card:${A.request}`);
  await focus(page, `pairing-deny:${A.request}`);
  page.window.push('pairing:requests', [A, B]);
  await questionsBecome(2);
  assert.equal(await focusedKey(page), `pairing-deny:${A.request}`);
  page.window.push('pairing:revealed', { focused: false });
  assert.equal(await focusedKey(page), `pairing-deny:${A.request}`);
  page.window.push('pairing:revealed', { focused: true });
  assert.equal(await focusedKey(page), `pairing-card:${A.request}`);
  page.window.push('pairing:requests', [B]);
  await questionsBecome(1);
  assert.equal(await focusedKey(page), `pairing-card:${B.request}`);
});

test('an early press answers nothing and says so, a later one answers, and a refusal stays under its question', async () => {
  await passSeconds(page, 0);
  page.window.push('pairing:requests', [A]);
  await questionsBecome(1);
  const hint = 'One moment: read the question, you can answer in a second.';
  assert.deepEqual(
    await textsAfterPress(page, `pairing-allow:${A.request}`, '.pairing-prompt-wait', '#pairing-prompt-live'),
    [hint, hint],
  );

  await passSeconds(page, 2);
  await page.run(() => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' })));
  await press(page, `pairing-allow:${A.request}`);
  assert.deepEqual(answered, []);
  await passSeconds(page, 2);
  answer = { ok: false, message: 'Too late.' };
  await press(page, `pairing-allow:${A.request}`);
  await page.until(() => document.querySelector('.pairing-prompt-error'));
  assert.deepEqual(answered, [{ request: A.request, allow: true }]);
  assert.equal(await textOf(page, '.pairing-prompt-error'), 'The answer did not go through: Too late.');
  assert.equal(await textOf(page, '#pairing-prompt-live'), '');

  await page.run(() => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })));
  assert.equal(closed, 1);
  assert.deepEqual(page.problems, []);
});
