import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Presenter } from '../../../../src/main/checks/shots/presenter.js';
import { openAxisPage } from './axisPage.js';

const { page, count } = await openAxisPage({}, { isNewcomer: true });

test('the first picture of the Details has no card for newcomers, no tooltip and no focus ring', async () => {
  const errors: string[] = [];
  const mainWindow = { window: page.window, show() {}, send() {} };
  const presenter = new Presenter({ mainWindow, days: [], language: 'de', errors });
  assert.equal(await count('.help-intro'), 1);
  await presenter.show({ name: 'details', purpose: '', day: null, shot: { tab: 'heute', mode: 'details' } });
  assert.deepEqual([await count('.help-intro, #tooltip:not([hidden]), :focus-visible'), errors], [0, []]);
});
