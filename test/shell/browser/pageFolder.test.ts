import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { PageFolder } from '../../../src/shell/browser/pageFolder.js';
import { tempFolder } from '../../support/tempFolder.js';

test('pages come from their own folder and from nowhere else', async (t) => {
  const folder = tempFolder(t);
  mkdirSync(path.join(folder, 'ui', 'a b'), { recursive: true });
  for (const file of ['ui/index.html', 'ui/a b/boot.js', 'ui/notes.sqlite', 'secret.js', 'ui-old.js']) {
    writeFileSync(path.join(folder, file), file);
  }
  const pages = new PageFolder();
  assert.equal(await pages.read('/index.html'), null);
  pages.serve(path.join(folder, 'ui'));

  assert.equal((await pages.read('/index.html'))?.type, 'text/html; charset=utf-8');
  assert.equal((await pages.read('/a%20b/boot.js'))?.body.toString(), 'ui/a b/boot.js');
  for (const outside of [
    '/../secret.js',
    '/%2e%2e/secret.js',
    '/a%20b%2f..%2f..%2fsecret.js',
    '/../ui-old.js',
    '/notes.sqlite',
    '/missing.js',
    '/%E0%A4%A.js',
  ]) {
    assert.equal(await pages.read(outside), null, outside);
  }
});
