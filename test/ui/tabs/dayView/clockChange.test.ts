import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openAxisPage } from './axisPage.js';

// The browser inherits it.
process.env['TZ'] = 'Europe/Vienna';

const { page, hook } = await openAxisPage();

for (const [dayKey, night] of [
  ['2024-03-31', '01:00 03:00 04:00 05:00'],
  ['2024-10-27', '01:00 02:00 02:00 03:00'],
  ['2024-10-28', '01:00 02:00 03:00 04:00'],
] as const) {
  test(`the hours of ${dayKey} are labelled by the clock, as a selection between them is`, async () => {
    await page.run((value) => {
      const picker = document.querySelector<HTMLInputElement>('.week-picker-input');
      if (picker) picker.value = value;
      picker?.dispatchEvent(new Event('change'));
    }, dayKey);
    await page.appears(`.week-day[aria-pressed="true"][data-day-key="${dayKey}"]`);
    const labels = await page.run(() => [...document.querySelectorAll('.tl-hour')].map((label) => label.textContent));
    assert.equal(labels.slice(0, 4).join(' '), night);

    const lineOf = (label: string) => labels.indexOf(label) + 1;
    await hook(`selectMinutes(${lineOf('10:00') * 60}, ${lineOf('11:00') * 60})`);
    assert.equal(await page.run(() => document.querySelector('.selection-label')?.textContent), '10:00–11:00');
    const isMajor = (line: number) => document.querySelectorAll('.hline')[line]?.matches('.major');
    assert.equal(await page.run(isMajor, lineOf('12:00')), true);
  });
}
