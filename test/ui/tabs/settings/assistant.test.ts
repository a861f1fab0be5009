import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { createAssistant } from '../../../../src/core/brain/assistant.js';
import { errorText } from '../../../../src/shared/base/text.js';
import { FakeShell } from '../../../../src/shell/fake/fakeShell.js';
import { PageStage } from '../../../support/pages.js';
import { tempFolder } from '../../../support/tempFolder.js';
import { uiDay } from '../../../support/uiDay.js';
import { answerTo, HeldRequests, proposalFor } from '../../assistantPage.js';
import { dayAnswers } from '../../dayPage.js';
import { click, enter, openSettings, SavedSettings } from '../../settingsPage.js';

const secrets = { ...new FakeShell().secrets, locked: () => isVaultLocked };
const assistant = createAssistant(tempFolder({ after }), secrets);
const requests = new HeldRequests();
let models = ['large', 'small'];
let listings = 0;
let isCancelTooLate = false;
let isVaultLocked = false;

const stage = new PageStage();
const page = await stage.open({
  answers: dayAnswers(uiDay, {
    ...new SavedSettings().answers,
    'brain:get': () => assistant.settings(),
    'brain:save': async (change) => {
      try {
        return { ok: true, value: await assistant.save(change) };
      } catch (error) {
        return { ok: false, message: errorText(error) };
      }
    },
    'brain:models': () => {
      listings += 1;
      // The key that it needs has the user asked for the password.
      isVaultLocked = false;
      return { ok: true, value: models };
    },
    'brain:ask': requests.holding(answerTo),
    'brain:propose': requests.holding(proposalFor),
    'brain:cancel': () => void requests.next().then(({ end }) => end(isCancelTooLate ? undefined : 'cancelled')),
  }),
});
after(async () => {
  await stage.close();
  assert.deepEqual(page.problems, []);
});
await openSettings(page, 'g:brain');

const control = (key: string) => `.brain-card [data-focus="${key}"]`;
const press = (key: string) => click(page, control(key));
const typedIn = (key: string) =>
  page.run((wanted) => document.querySelector<HTMLInputElement>(wanted)?.value, control(key));
const says = (selector: string, text: string) =>
  page.until((wanted, expected) => document.querySelector(wanted)?.textContent === expected, selector, text);
const announces = (text: string) => says('.brain-card > [role="status"]', text);
const summarises = (text: string) => says('[data-section="g:brain"] .nav-summary', text);

/** The controls that can be seen, behind the two of the provider. */
const shown = () =>
  page.run(() =>
    [...document.querySelectorAll<HTMLElement>('.brain-card [data-focus]')]
      .filter((element) => element.checkVisibility())
      .map((element) => element.dataset['focus'])
      .slice(2)
      .join(' '),
  );

test('what is typed survives a refusal and a switch of the provider, and nobody is asked before "Verbinden"', async () => {
  await summarises('nicht eingerichtet');
  await enter(page, 'endpoint', 'ftp://models');
  await enter(page, 'key', 'first-key');
  await press('connect');
  await says('.brain-card [role="alert"]', 'the endpoint must be http or https');
  await press('provider-claude');
  assert.deepEqual([await shown(), await typedIn('key')], ['key connect', '']);
  await press('provider-openai');
  assert.deepEqual([await typedIn('endpoint'), await typedIn('key'), listings], ['ftp://models', 'first-key', 0]);
});

test('"Verbinden" stores the key and lists the models, and a picked one holds at once', async () => {
  await enter(page, 'endpoint', 'https://api.models.example/v1');
  await press('connect');
  await page.appears('select[data-focus="model"]:focus');
  await enter(page, 'model', 'small');
  await summarises('models.example · small');
  assert.deepEqual([await shown(), await typedIn('key')], ['endpoint change-key model', '']);
});

test('the address of another server asks for a key of its own', async () => {
  await enter(page, 'endpoint', 'https://api.models.example/v2');
  assert.equal(await shown(), 'endpoint change-key connect model');
  await enter(page, 'endpoint', 'http://localhost:1234/v1');
  assert.equal(await shown(), 'endpoint key connect model');
  models = [];
  await press('key');
  await page.run(() => document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' })));
  await page.appears('input[data-focus="model"]:focus');
  await summarises('lokal · small');
  assert.equal((await assistant.settings()).hasKey, false);
});

test('a key is removed only for the provider that is saved', async () => {
  await enter(page, 'key', 'second-key');
  await press('connect');
  await page.until((key) => document.querySelector(key)?.checkVisibility(), control('change-key'));
  await page.appears(`${control('change-key')}[aria-disabled="false"]`);
  await press('change-key');
  await press('remove-key');
  await announces('Schlüssel entfernt.');
  await page.appears(`${control('key')}:focus`);
  assert.deepEqual([await shown(), (await assistant.settings()).hasKey], ['endpoint key other-model', false]);
});

test('a key in a locked vault is there, and the card says that its password will be asked for until it was', async () => {
  await enter(page, 'key', 'third-key');
  await press('connect');
  await page.appears(`${control('change-key')}[aria-disabled="false"]`);
  isVaultLocked = true;
  await enter(page, 'model', 'small');
  const asksForPassword = (isExpected: boolean) =>
    page.until(
      (key, expected) => {
        const text = document.querySelector(key)?.closest('.field')?.textContent;
        return text?.includes('wirst du nach dem Passwort gefragt') === expected;
      },
      control('change-key'),
      isExpected,
    );
  await asksForPassword(true);
  assert.match(await shown(), /change-key/);
  await press('change-key');
  await press('connect');
  await asksForPassword(false);
});

test('while a question is out, the next one and a saved export take nothing from it, nor it from them', async () => {
  await click(page, '.brain-card .tech-notes > summary');
  await enter(page, 'from', '5.10.2026');
  await enter(page, 'to', '1.10.2026');
  await enter(page, 'question', ' Erste? ');
  await press('ask');
  const first = await requests.next();
  assert.deepEqual(first.payload, { question: 'Erste?', fromDayKey: '2026-10-01', toDayKey: '2026-10-05' });
  await enter(page, 'question', 'Zweite?');
  await enter(page, 'export', '/tmp/bookings.json');
  await announces('Buchungsexport gespeichert.');
  assert.match(await shown(), / ask cancel /);
  await press('export');
  first.end();
  await page.appears('.brain-answer');
  await page.appears(`${control('export')}:focus`);
  assert.deepEqual([await typedIn('question'), (await assistant.settings()).model], ['Zweite?', 'small']);
});

test('a cancelled request is announced only, and a failed one leaves the last proposal', async () => {
  await press('ask');
  await press('cancel');
  await announces('cancelled');
  await page.appears('.brain-card:not(:has([role="alert"]))');

  await press('propose');
  (await requests.next()).end();
  await page.appears('.brain-table .brain-target.is-unknown');
  await press('propose');
  (await requests.next()).end('retry');
  await page.appears('.brain-card:has([role="alert"]) .brain-table');
});

test('an answer that arrives in spite of "Abbrechen" is added like any other', async () => {
  isCancelTooLate = true;
  await enter(page, 'question', 'Dritte?');
  await press('ask');
  await press('cancel');
  await announces('Antwort ist da.');
  await says('.brain-answer .simple-question', 'Dritte?');
});
