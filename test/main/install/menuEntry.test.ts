import assert from 'node:assert/strict';
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import type { InstallationOptions } from '../../../src/main/install/installation.js';
import { setEnvironment } from '../../shell/linux/privateBus.js';
import { tempFolder } from '../../support/tempFolder.js';
import { installedCopy } from '../installedCopy.js';

test('the menu leads to the copy that was started last, and keeps what the user made of the entry', (t) => {
  const dataHome = tempFolder(t);
  setEnvironment(t, { XDG_DATA_HOME: dataHome });
  const file = path.join(dataHome, 'applications', 'example.orvane.novlet.desktop');
  const entry = () => readFileSync(file, 'utf8');
  const startOf = (options: Partial<InstallationOptions> = {}) => {
    const { installation, log } = installedCopy(t, { platform: 'linux', ...options });
    return () => installation.enterMenu(log);
  };

  startOf({ isDemo: true })();
  assert.ok(!existsSync(file), 'the demo has no entry');
  const start = startOf();
  start();
  const [, icon = ''] = /^Icon=(.*)$/m.exec(entry()) ?? [];
  assert.equal(readFileSync(icon).toString('latin1', 1, 4), 'PNG');

  appendFileSync(file, 'NoDisplay=true\n');
  start();
  startOf({ profile: { kind: 'name', name: 'trial' } })();
  assert.match(entry(), /NoDisplay/);
  startOf()();
  assert.doesNotMatch(entry(), /NoDisplay/);
  assert.ok(!entry().includes(icon));
});
