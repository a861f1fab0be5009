import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { DemoDay } from '../../src/shared/bridge/status.js';
import { PageStage } from '../support/pages.js';
import { BOOTSTRAP, trackerAnswers } from '../support/trackerAnswers.js';

const stage = new PageStage();
after(() => stage.close());

const day = (date: string, featured = true): DemoDay => {
  const text = { de: `Tag ${date}`, en: `Day ${date}` };
  return { id: date, date, title: text, pitch: text, featured };
};

test('the demo opens on its first day, groups its days by week and pairs only when that is confirmed', async () => {
  const wishes: unknown[] = [];
  const days = [day('2026-09-03', false), day('2026-09-10'), day('2026-09-13'), day('2026-09-14')];
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:bootstrap': { ...BOOTSTRAP, demo: { anchor: '2026-09-14', days, display: { badge: true, bar: true } } },
      'tracker:demo-paired': (payload) => {
        wishes.push(payload);
        if (wishes.length === 2) return { ok: false, message: 'no calendar' };
        return { ok: true, value: { paired: wishes.length > 2 } };
      },
    }),
  });
  const current = (dayKey: string) =>
    page.until((key) => document.querySelector(`.demo-day.is-current[data-day="${key}"]`) !== null, dayKey);
  await current('2026-09-10');
  assert.deepEqual(
    await page.run(() => [
      document.title,
      ...[...document.querySelectorAll('.demo-bar-week')].map((week) => String(week.childElementCount)),
    ]),
    ['Orvane Novlet – Demo', '2', '1'],
  );
  await page.run(() => document.querySelector<HTMLElement>('[data-day="2026-09-14"]')?.click());
  await current('2026-09-14');

  const press = () => page.run(() => document.querySelector<HTMLElement>('.demo-paired')?.click());
  const switchState = () => page.run(() => document.querySelector('.demo-paired')?.ariaPressed);
  await press();
  while (wishes.length < 2) await switchState();
  assert.equal(await switchState(), 'false', 'a refused change leaves the switch');
  await press();
  await page.until(() => document.querySelector('.demo-paired[aria-pressed="true"]') !== null);
  assert.deepEqual(wishes, [{}, { paired: true }, { paired: true }]);

  page.window.push('tracker:demo-display-changed', { badge: false, bar: false });
  await page.until(() => document.getElementById('demo-bar')?.hidden);
});
