import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SilentFolders } from '../../../src/core/fs/silentFolders.js';

test('a drive that is gone costs two operations, and is asked again once they end', async () => {
  const folders = new SilentFolders(1);
  const { promise: hanging, resolve: comeBack } = Promise.withResolvers<string>();
  const begun: string[] = [];
  const ask = (file: string) =>
    folders.ask(file, () => {
      begun.push(file);
      return file.startsWith('/nas/') ? hanging : Promise.resolve('here');
    });
  for (const file of ['/nas/a/HEAD', '/nas/a/HEAD', '/nas/b/HEAD', '/nas/c/HEAD']) {
    await assert.rejects(ask(file), { code: 'ETIMEDOUT' });
  }
  assert.equal(await ask('/nashville/HEAD'), 'here');
  assert.deepEqual(begun, ['/nas/a/HEAD', '/nas/b/HEAD', '/nashville/HEAD']);
  comeBack('back');
  await hanging;
  assert.equal(await ask('/nas/c/HEAD'), 'back');
});
