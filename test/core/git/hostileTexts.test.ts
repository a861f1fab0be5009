import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { readGitDirPointer } from '../../../src/core/git/discoverRepos.js';
import { renamedPath } from '../../../src/core/git/gitShowOutput.js';
import { normalizeRemoteUrl, parseRemoteUrl } from '../../../src/core/git/repoIdentity.js';
import { assertLinear } from '../../support/assertLinear.js';
import { tempFolder } from '../../support/tempFolder.js';

const MANY = 250_000;

test('no name of a file and no address of a remote takes more than linear time', async (t) => {
  await assertLinear(() => renamedPath(`${'{'.repeat(MANY)}${' => '.repeat(MANY)}`));
  await assertLinear(() => renamedPath(`a${' => \\"'.repeat(MANY)}x`));
  for (const unit of ['/', '@', 'a@', 'a:', ':1', 'a'])
    await assertLinear(() => normalizeRemoteUrl(`h${unit.repeat(MANY)}x`));
  await assertLinear(() => parseRemoteUrl(`[remote "origin"]\nurl =${' '.repeat(MANY)}a\rb`));
  const file = path.join(tempFolder(t), '.git');
  writeFileSync(file, `gitdir: a${' '.repeat(MANY)}b`);
  await assertLinear(() => readGitDirPointer('/work', file));
});
