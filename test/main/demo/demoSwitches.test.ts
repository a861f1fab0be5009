import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { DEMO_PRESETS } from '../../../src/core/demo/launch.js';
import { DemoSwitches } from '../../../src/main/demo/demoSwitches.js';
import { TrackerTray } from '../../../src/main/tray.js';
import { PRODUCTION_ORIGINS, TEST_ENVIRONMENT_ORIGIN } from '../../../src/shared/config/origins.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { openWindow } from '../channels/testWindow.js';

async function demoTray(t: TestContext, allowedOrigins: string[]) {
  const { host, machine, shell } = await openWindow(t);
  const told: unknown[] = [];
  const switches = new DemoSwitches(
    { anchor: '2026-03-04', days: [], display: DEMO_PRESETS.live },
    {
      host: { tokens: host.tokens, config: { ...host.config, api: { ...host.config.api, allowedOrigins } } },
      log: { write: (level, _event, message) => void (level === 'warn' && told.push(message)) },
      toWindow: (channel, payload) => told.push([channel, payload]),
      onChange: () => tray.refresh(),
    },
  );
  const nothing = () => {};
  const actions = { onOpenWindow: nothing, onOpenPairing: nothing, onQuit: nothing, onActionFailed: assert.ifError };
  const tray = new TrackerTray({ shell, host, ...actions, demoMenu: () => switches.menu() });
  tray.create();
  t.after(() => tray.destroy());
  const items = () =>
    (shell.tray.icon?.menu ?? [])
      .flatMap((item) => (item.type === 'submenu' ? item.items : [item]))
      .filter((item) => item.type !== 'separator' && item.type !== 'submenu');
  const click = async (label: string) => {
    items()
      .find((item) => item.label === label)
      ?.click?.();
    await machine.pass(0);
    return items()
      .filter(({ checked }) => checked)
      .map((item) => item.label);
  };
  return { tokens: host.tokens, switches, items, click, told };
}

test('the tray of the demo has no pause, and switches the marks of the window', async (t) => {
  const { switches, items, click, told } = await demoTray(t, []);
  const { description } = switches;
  assert.equal(items()[0]?.label, 'Demo – nothing is recorded');
  assert.ok(!items().some(({ label }) => label === '15 min'));
  assert.deepEqual(await click('Demo badge'), ['Demo days strip']);
  assert.deepEqual(await click('Website screenshots'), ['Website screenshots']);
  assert.deepEqual(told.at(-1), ['tracker:demo-display-changed', DEMO_PRESETS.website]);
  assert.deepEqual(description.display, DEMO_PRESETS.website);
});

test('the calendar looks paired through one token, in whichever language, beside those that are real', async (t) => {
  const [release = ''] = PRODUCTION_ORIGINS;
  const { tokens, switches, click, told } = await demoTray(t, [TEST_ENVIRONMENT_ORIGIN, release]);
  const real = tokens.create(release, 'Real').record;
  setLanguage('de');
  switches.setPaired(true);
  setLanguage('en');
  switches.setPaired(true);
  assert.deepEqual(
    tokens
      .list()
      .filter(({ id }) => id !== real.id)
      .map(({ origin, label }) => [origin, label]),
    [[release, 'Orvane Kalender']],
  );
  assert.ok(!(await click('Calendar paired')).includes('Calendar paired'));
  assert.deepEqual([tokens.list(), told], [[real], [['tracker:demo-paired-changed', false]]]);
});

test('without an allowed address the switch stays off and says why', async (t) => {
  const { switches, click, told } = await demoTray(t, []);
  assert.throws(() => switches.setPaired(true), /No calendar address is allowed/);
  await click('Calendar paired');
  assert.match(String(told[0]), /^pairing=.*No calendar address/);
  assert.deepEqual(told[1], ['tracker:demo-paired-changed', false]);
});
