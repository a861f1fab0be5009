import assert from 'node:assert/strict';
import { statSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { NO_DEV_PROFILE } from '../../src/main/commandLine.js';
import { applyAppIdentity } from '../../src/main/userDataFolder.js';
import type { ShellPaths } from '../../src/shell/contract.js';
import { tempFolder } from '../support/tempFolder.js';

test('nobody else on the machine may look into a new data folder', (t) => {
  const appData = tempFolder(t);
  let userData = '';
  const app = {
    packaged: true,
    setIdentity: () => {},
    path: () => appData,
    setUserData: (folder: string) => {
      userData = folder;
    },
  };
  applyAppIdentity(app as unknown as ShellPaths, NO_DEV_PROFILE);
  assert.equal(userData, path.join(appData, 'orvane-novlet'));
  assert.equal(statSync(userData).mode & 0o777, 0o700);
});
