import assert from 'node:assert/strict';
import { appendFileSync, cpSync, existsSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { pathToFileURL } from 'node:url';
import { toolFolder } from '../../support/standIn.js';
import { tempFolder } from '../../support/tempFolder.js';

test('a start on a Mac builds what it can, once for each change, and says what is missing', async (t) => {
  const { buildMacHelpers } = await import(pathToFileURL('scripts/macHelpers.mjs').href);
  const root = tempFolder(t);
  cpSync('native', path.join(root, 'native'), { recursive: true });
  const tools = toolFolder(t);
  const start = () => {
    const said: string[] = [];
    buildMacHelpers(root, (sentence: string) => said.push(sentence.split(';')[0] ?? ''));
    return said;
  };
  const built = () =>
    ['desktop-helper', 'window-helper', 'mic-helper', 'Orvane Novlet Wi-Fi.app/Contents/MacOS/wifi-helper'].map(
      (helper) => existsSync(path.join(root, 'resources', helper)),
    );
  const [building, failed] = ['Building the helpers for macOS', 'Not all helpers for macOS could be built'];

  tools.answer('xcode-select', '', 2);
  assert.deepEqual(start(), ['The developer tools are missing']);

  tools.answer('xcode-select', '');
  tools.answer('codesign', '');
  tools.write('lipo', 'cp "$4" "$3"');
  tools.write('swiftc', '[ "$6" != window-helper.swift ] && cp "$6" "$5"');
  assert.deepEqual([start(), start(), built()], [[building, failed], [failed], [true, false, true, true]]);

  tools.write('swiftc', 'cp "$6" "$5"');
  appendFileSync(path.join(root, 'native', 'mac', 'window-helper.swift'), '\n');
  assert.deepEqual([start(), start(), built()], [[building], [], [true, true, true, true]]);
});
