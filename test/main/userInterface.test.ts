import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { DisplaySettings } from '../../src/core/config/displaySettings.js';
import { PairingRequests } from '../../src/core/pairing/pairingRequests.js';
import { QuitState } from '../../src/core/runtime/quitState.js';
import { UpdateService } from '../../src/main/install/updateService.js';
import { startUsageData } from '../../src/main/telemetry/usageData.js';
import { UserInterface } from '../../src/main/userInterface.js';
import type { FakeWindow } from '../../src/shell/fake/fakeWindow.js';
import { openWindow } from './channels/testWindow.js';
import { installedCopy } from './installedCopy.js';

async function userInterface(t: TestContext) {
  const { host, machine } = await openWindow(t);
  const { shell, installation, log } = installedCopy(t, { platform: 'linux' }, false);
  const telemetry = startUsageData({ app: shell.app, host, log, installation });
  const ui = new UserInterface({
    shell,
    host,
    log,
    display: new DisplaySettings(shell.look),
    quitState: new QuitState(),
    pairingRequests: new PairingRequests({
      clock: machine.clock,
      createToken: () => ({ id: '', token: '' }),
      revokeToken: () => {},
    }),
    installation,
    telemetry,
    updates: new UpdateService({
      userDataPath: machine.userDataPath,
      appVersion: '0.0.0',
      isDemo: false,
      createEngine: (source) => installation.createUpdateEngine(source),
      log,
      telemetry,
      quit: () => {},
    }),
  });
  t.after(() => {
    for (const step of ui.teardownSteps()) step();
  });
  return { ui, shell };
}

test('the keys for a note wait for the window that opens first', async (t) => {
  const cases: readonly [string, settle: (window: FakeWindow) => void][] = [
    ['until it is on the screen', (window) => window.fire('firstPaint')],
    ['unless it cannot open', (window) => window.fire('gone', 'no browser')],
  ];
  for (const [name, settle] of cases) {
    await t.test(name, async (t) => {
      const { ui, shell } = await userInterface(t);
      const hasKeys = () => shell.shortcuts.press('CommandOrControl+Alt+N');
      ui.openWindow();
      assert.equal(hasKeys(), false);
      const [window] = shell.windows.all;
      assert(window);
      settle(window);
      assert.equal(hasKeys(), true);
    });
  }
});
