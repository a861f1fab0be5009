import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { findLegacyMacCopies } from '../../../src/core/update/legacyMacCopies.js';
import { findCopiesOnThisMac, LegacyMacCopies } from '../../../src/main/install/legacyMacCopies.js';
import { MAC_BUNDLE_ID } from '../../../src/shared/config/distribution.js';
import { toolFolder } from '../../support/standIn.js';

const plist = (id: string) => `<dict>\n<key>CFBundleIdentifier</key>\n\t<string> ${id} </string></dict>`;

test('an old copy is ours, does not update itself and is not the running one by another name', async (t) => {
  // Not below /tmp, where nothing counts as installed.
  const home = realpathSync(mkdtempSync('/var/tmp/orvane-test-'));
  t.after(() => rmSync(home, { recursive: true }));
  const bundle = (name: string, info = plist(MAC_BUNDLE_ID)) => {
    mkdirSync(path.join(home, name, 'Contents/MacOS'), { recursive: true });
    writeFileSync(path.join(home, name, 'Contents/Info.plist'), info);
    return path.join(home, name);
  };
  const link = (target: string, name: string) => {
    symlinkSync(target, path.join(home, name));
    return path.join(home, name);
  };
  const [own, old, usual, updating] = [
    bundle('Own.app'),
    bundle('Old.app'),
    bundle('Applications/Orvane Novlet.app'),
    bundle('New.app'),
  ];
  writeFileSync(path.join(updating, 'Contents/MacOS/UpdateMac'), '');
  const others = [bundle('Other.app', plist('other')), bundle('Binary.app', 'bplist00'), bundle('.Trash/Old.app')];
  const indexed = [
    own,
    link(own, 'Link.app'),
    ` ${old} `,
    '',
    link(old, 'Twice.app'),
    updating,
    ...others,
    '/gone.app',
  ];
  const executable = path.join(link(own, 'Started.app'), 'Contents/MacOS/novlet');

  const tools = toolFolder(t);
  tools.answer('mdfind', indexed.join('\n'));
  assert.deepEqual(await findCopiesOnThisMac(executable, home), [old, usual]);
  tools.answer('mdfind', old, 1);
  assert.deepEqual(await findCopiesOnThisMac(executable, home), [usual]);
});

test('a mounted disk image and a temporary folder hold no installation', () => {
  const candidates = [
    '/Volumes/Novlet/N.app',
    '/private/var/folders/x/N.app',
    '/Users/m/Library/Caches/N.app',
    '/tmpl/N.app',
  ];
  const probe = {
    exists: (file: string) => file.endsWith('.app'),
    realpath: (file: string) => file,
    readText: () => plist(MAC_BUNDLE_ID),
  };
  assert.deepEqual(findLegacyMacCopies({ candidates, ownBundle: '/Own.app', home: '/Users/m', probe }), [
    '/tmpl/N.app',
  ]);
});

test('only what a fresh look finds goes to the trash', async () => {
  const onDisk = new Set(['/A.app', '/B.app', '/Locked.app']);
  const deps = {
    find: async () => [...onDisk],
    trashItem: async (copy: string) =>
      void (copy === '/Locked.app' ? assert.fail('locked') : onDisk.delete(copy) || assert.fail('foreign')),
  };
  assert.deepEqual(await new LegacyMacCopies(false, deps).list(), []);
  const copies = new LegacyMacCopies(true, deps);
  assert.equal(copies.list(), copies.list());
  onDisk.delete('/B.app');
  for (const unknown of ['/B.app', '/Users/mara']) assert.match((await copies.trash(unknown)).error, /nicht mehr da/);
  assert.match((await copies.trash('/Locked.app')).error, /Papierkorb.*: locked/);
  assert.deepEqual(await copies.trash('/A.app'), { copies: ['/Locked.app'], error: '' });
  assert.deepEqual(await copies.list(), ['/Locked.app']);
});
