import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { cpSync, existsSync, linkSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { crc32 } from 'node:zlib';
import type { UpdateStatus } from '../../../src/shared/bridge/data.js';
import { WindowsLoginItem } from '../../../src/shell/windows/loginItem.js';
import { end } from '../../shell/windows/user.js';
import { until } from '../../support/until.js';

// The real installer library, in the folders that its installer would have made. They lie beside the translated
// sources, where the packages are found without a copy.

const BUILT = fileURLToPath(new URL('../../..', import.meta.url));
const appData = mkdtempSync(path.join(BUILT, 'Jörg Müller '));
const installed = (...names: string[]) => path.join(appData, 'OrvaneNovlet', ...names);
const NODE = installed('current', 'node.exe');
const MAIN = installed('current', 'dist', 'src', 'main', 'main.js');
const UPDATING = path.join('test', 'main', 'install', 'updatingProgram.js');
const DEAD_FEED = 'http://127.0.0.1:9/';
const userData = path.join(appData, 'orvane-novlet');
const read = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : '');
const log = () => read(path.join(userData, 'tracker.log'));

install();

test('the first run switches the autostart on, an update ends it in order, and the uninstaller clears up', async (t) => {
  assert.deepEqual(await once(start([MAIN, '--veloapp-install', '0.1.0']), 'exit'), [0, null]);
  assert.equal(log(), '');

  const tracker = start([MAIN], { VELOPACK_FIRSTRUN: 'true' });
  t.after(() => end(tracker));
  const exit = once(tracker, 'exit');
  await until(() => tracker.exitCode !== null || / INFO {2}start /.test(log()));
  assert.match(log(), / packaged=true [\s\S]* autostart enabled=true /);
  const startsWithSession = () =>
    new WindowsLoginItem(() => 'orvane-novlet').get({ executable: NODE, args: [MAIN, '--autostart'] });

  assert.deepEqual(await once(start([MAIN, '--veloapp-obsolete', '0.1.0']), 'exit'), [0, null]);
  assert.match(log(), / update lock=/);
  assert.deepEqual(await exit, [0, null]);
  assert.match(log(), / stop reason=quit [\s\S]* stopped exitCode=0\n/);
  assert.equal(startsWithSession(), true);

  assert.deepEqual(await once(start([MAIN, '--veloapp-uninstall', '0.1.0']), 'exit'), [0, null]);
  assert.match(log(), / uninstall lock=free /);
  assert.equal(startsWithSession(), false);
});

test('only a sound package is loaded, and it is handed to the updater on request and at the next start', async (t) => {
  const feeds = [DEAD_FEED, feed('damaged'), feed('sound')];
  const program = start([installed('current', 'dist', UPDATING), ...feeds]);
  const exit = once(program, 'exit');
  const told: UpdateStatus[] = JSON.parse(await text(program.stdout));
  assert.deepEqual(
    told.map(({ phase, currentVersion, availableVersion }) => [phase, currentVersion, availableVersion]),
    [
      ['error', '0.1.0', null],
      ['error', '0.1.0', '0.2.0'],
      ['ready', '0.1.0', '0.2.0'],
      ['ready', '0.1.0', '0.2.0'],
    ],
  );
  assert.match(told[1]?.message ?? '', /Checksum did not match/);
  assert.deepEqual(await exit, [0, null]);
  const handedOver = () => until(() => read(installed('applied')));
  const thePackage = `--package ${installed('packages', 'OrvaneNovlet-0.2.0-full.nupkg')}`;
  assert.equal(await handedOver(), `${thePackage} --waitPid ${program.pid} --silent -- main.js`);

  rmSync(installed('applied'));
  const next = start([MAIN]);
  t.after(() => end(next));
  assert.deepEqual(await once(next, 'exit'), [0, null]);
  assert.ok((await handedOver()).startsWith(`${thePackage} --waitPid `));
});

function start(args: readonly string[], environment = {}) {
  const env = {
    ...process.env,
    APPDATA: appData,
    LOCALAPPDATA: appData,
    NOVLET_UPDATE_SOURCE: DEAD_FEED,
    ...environment,
  };
  return spawn(NODE, args, { env, stdio: ['ignore', 'pipe', 'ignore'] });
}

function install(): void {
  const isNeeded = (file: string) => !file.endsWith('.map') && path.basename(file) !== 'ui';
  for (const part of ['src', UPDATING]) {
    cpSync(path.join(BUILT, part), installed('current', 'dist', part), { recursive: true, filter: isNeeded });
  }
  writeFileSync(installed('current', 'package.json'), JSON.stringify({ type: 'module', version: '0.1.0' }));
  writeFileSync(installed('current', 'sq.version'), manifest('0.1.0'));
  linkSync(process.execPath, NODE);
  // The updater is called with the word `apply`, which Node.js takes for its script.
  linkSync(process.execPath, installed('Update.exe'));
  writeFileSync(installed('package.json'), '{}');
  writeFileSync(
    installed('apply'),
    `require('fs').writeFileSync(__dirname + '/applied', process.argv.slice(2).join(' '))`,
  );
  mkdirSync(installed('packages'));
  mkdirSync(userData);
  writeFileSync(path.join(userData, 'config.json'), JSON.stringify({ api: { enabled: false } }));
}

function manifest(version: string): string {
  return `<package><metadata><id>OrvaneNovlet</id><version>${version}</version><title>Orvane Novlet</title>
    <mainExe>node.exe</mainExe><os>win</os><channel>win</channel></metadata></package>`;
}

/** A folder that offers the version 0.2.0. */
function feed(kind: 'sound' | 'damaged'): string {
  const folder = path.join(appData, kind);
  const FileName = 'OrvaneNovlet-0.2.0-full.nupkg';
  const bytes = zipOf('OrvaneNovlet.nuspec', manifest('0.2.0'));
  const [SHA1, SHA256] = ['sha1', 'sha256'].map((hash) => createHash(hash).update(bytes).digest('hex').toUpperCase());
  const asset = {
    PackageId: 'OrvaneNovlet',
    Version: '0.2.0',
    Type: 'Full',
    FileName,
    SHA1,
    SHA256,
    Size: bytes.length,
  };
  mkdirSync(folder);
  writeFileSync(path.join(folder, 'releases.win.json'), JSON.stringify({ Assets: [asset] }));
  writeFileSync(
    path.join(folder, FileName),
    kind === 'sound' ? bytes : zipOf('OrvaneNovlet.nuspec', manifest('0.6.6')),
  );
  return folder;
}

/** An archive of one ASCII file, not compressed: its header, its content, the directory and the directory's end. */
function zipOf(name: string, content: string): Buffer {
  const words = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
  const facts = Buffer.concat([Buffer.alloc(10), words(crc32(content), content.length, content.length, name.length)]);
  const file = Buffer.concat([words(0x04034b50), facts, Buffer.from(name + content)]);
  const directory = Buffer.concat([words(0x02014b50), Buffer.alloc(2), facts, Buffer.alloc(14), Buffer.from(name)]);
  return Buffer.concat([
    file,
    directory,
    words(0x06054b50, 0, 0x1_0001, directory.length, file.length),
    Buffer.alloc(2),
  ]);
}
