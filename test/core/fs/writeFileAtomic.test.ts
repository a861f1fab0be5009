import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { writeFileAtomicSync } from '../../../src/core/fs/writeFileAtomic.js';
import { tempFolder } from '../../support/tempFolder.js';

test('a file is replaced as a whole and readable by its owner only', { skip: process.platform === 'win32' }, (t) => {
  const file = join(tempFolder(t), 'new', 'file.json');
  writeFileAtomicSync(file, 'one');
  writeFileSync(`${file}.${process.pid}.tmp`, 'left behind', { mode: 0o644 });
  writeFileAtomicSync(file, 'zwei – ü');
  assert.equal(readFileSync(file, 'utf8'), 'zwei – ü');
  assert.equal(statSync(file).mode & 0o777, 0o600);
});

test('a failed write throws and leaves nothing behind', (t) => {
  const folder = tempFolder(t);
  const target = join(folder, 'target');
  mkdirSync(target);
  writeFileSync(join(target, 'kept'), '');
  assert.throws(() => writeFileAtomicSync(target, 'text'));
  assert.deepEqual(readdirSync(folder), ['target']);
});
