import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type ColourSettings, parseConfig } from '../../../../../src/shared/config/schema.js';
import { hearsAll } from '../../../dayPage.js';
import { openAxisPage } from '../axisPage.js';

/** The settings have a pin that the shown day knows nothing of. */
let colours: ColourSettings = { byContext: { elsewhere: { colour: 'w9', label: 'Elsewhere' } } };
let refusal: string | null = null;

const { page, tracker, count, boxOf, bringNews, fire, focus, hasFocus, press, refresh } = await openAxisPage({
  'tracker:config-get': () => ({ ...parseConfig({}), colours }),
  'tracker:colours-save': (payload: unknown) => {
    if (refusal !== null) return { ok: false, message: refusal };
    ({ colours } = payload as { colours: ColourSettings });
    tracker.change = (day) => ({ ...day, colours });
    return { ok: true, value: colours };
  },
});
const BILLING = '.is-claude .swatch-button[aria-label*="billing"]';
const pins = () => Object.values(colours.byContext).map(({ label, colour }) => `${label} ${colour}`);
const hint = () => page.run(() => document.querySelector('.colour-hint')?.textContent);
const freeColour = () => page.run(() => document.documentElement.style.getPropertyValue('--k0'));

async function type(text: string): Promise<void> {
  await focus('.colour-hex');
  await page.run((value) => {
    Object.assign(document.activeElement ?? {}, { value });
    document.activeElement?.dispatchEvent(new Event('input'));
  }, text);
}

test('the buttons of one context act as one, and the popover stays at the first through a refresh', async () => {
  await page.run(() => document.querySelector('.tl-scroll')?.scrollTo({ left: 120 }));
  await fire('.is-copilot .swatch-button', 'click');
  await refresh();
  assert.equal((await boxOf('#colour-popover')).left, Math.round((await boxOf(BILLING)).left));
  assert.equal(await hasFocus('[data-choice="w0"]'), true);
  await fire('.is-copilot .swatch-button', 'click');
  assert.deepEqual([await count('#colour-popover'), await hasFocus(BILLING)], [0, true]);
});

test('an own colour is warned of, waited for, checked, and saved beside the other pins', async () => {
  await fire(BILLING, 'click');
  await type('#8c4bd9');
  assert.equal(await hint(), 'Sehr ähnlich wie Mikrofon');
  await bringNews();
  await hearsAll(page);
  assert.equal(await count('.today-main.is-old'), 1);
  for (const text of ['w3', '#fff', 'c8102e']) {
    await type(text);
    await press('Enter');
    assert.match((await hint()) ?? '', /^Bitte eine Farbe als #rrggbb/);
  }
  await type('#C8102E');
  await press('Enter');
  await page.appears('.bar.session[data-session="a1"][style*="--k0"]');
  assert.deepEqual(pins(), ['Elsewhere w9', 'billing #c8102e']);
  assert.deepEqual([await count('#colour-popover'), await hasFocus(BILLING)], [0, true]);
  assert.notEqual(await freeColour(), '');
});

test('a write that fails says why, and "Automatisch" takes the pin away', async () => {
  refusal = 'Die Platte ist voll.';
  await fire(BILLING, 'click');
  await fire('.colour-auto', 'click');
  await page.until(
    () => document.querySelector('.colour-hint')?.textContent === 'Nicht gespeichert: Die Platte ist voll.',
  );
  refusal = null;
  await fire('.colour-auto', 'click');
  await page.until(() => !document.querySelector('#colour-popover'));
  assert.deepEqual([pins(), await freeColour()], [['Elsewhere w9'], '']);
});

test('of two saves in quick succession neither undoes the other', async () => {
  await page.run(() => {
    for (const [context, choice] of [
      ['billing', 'w5'],
      ['checkout', 'w6'],
    ]) {
      document.querySelector<HTMLElement>(`.swatch-button[aria-label*="${context}"]`)?.click();
      document.querySelector<HTMLElement>(`[data-choice="${choice}"]`)?.click();
    }
  });
  await page.until(() => !document.querySelector('#colour-popover'));
  assert.deepEqual(pins(), ['Elsewhere w9', 'billing w5', 'checkout w6']);
  assert.deepEqual(page.problems, []);
});
