import assert from 'node:assert/strict';
import { chmodSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { LinuxDialogs } from '../../../src/shell/linux/dialogs.js';
import { openPath, openUrl } from '../../../src/shell/linux/openers.js';
import { tempFolder } from '../../support/tempFolder.js';
import { setEnvironment } from './privateBus.js';

/** Puts a program of the desktop in place that notes its arguments and ends with this code; answers the notes. */
function tool(t: TestContext, name: string, exitCode: number, output = ''): () => string[] {
  const folder = tempFolder(t);
  const notes = path.join(folder, 'notes');
  writeFileSync(
    path.join(folder, name),
    `#!/bin/sh\nprintf '%s\\n' "$@" > ${notes}\necho ${output}\nexit ${exitCode}\n`,
  );
  chmodSync(path.join(folder, name), 0o755);
  setEnvironment(t, { PATH: `${folder}:${process.env['PATH']}` });
  return () => readFileSync(notes, 'utf8').trimEnd().split('\n');
}

test('an address reaches its program as it is, and a failure comes back with its reason', async (t) => {
  const opened = tool(t, 'xdg-open', 0);
  await openUrl('https://example.org/?a=$(id)&b=%20');
  assert.deepEqual(opened(), ['https://example.org/?a=$(id)&b=%20']);
  await assert.rejects(openUrl('--help'));
  tool(t, 'xdg-open', 3);
  await assert.rejects(openUrl('https://example.org/'), /Es ist kein Browser eingerichtet/);
  assert.match(await openPath(tempFolder(t)), /kein Programm/);
  assert.match(await openPath('/nowhere'), /fehlt/);
});

test("an application's address is opened only where a program has registered its scheme", async (t) => {
  const opened = tool(t, 'xdg-open', 0);
  const asked = tool(t, 'xdg-mime', 0);
  await assert.rejects(openUrl('codex://threads/1'), /kein Programm/);
  assert.deepEqual(asked(), ['query', 'default', 'x-scheme-handler/codex']);
  tool(t, 'xdg-mime', 0, 'codex.desktop');
  await openUrl('codex://threads/1');
  assert.deepEqual(opened(), ['codex://threads/1']);
});

test('an error box waits for the dialog program', (t) => {
  const shown = tool(t, 'zenity', 0);
  setEnvironment(t, { DISPLAY: ':99' });
  new LinuxDialogs().errorBox('Orvane Novlet', 'Line 1\n<Line 2>');
  assert.deepEqual(shown().slice(-3), ['--title=Orvane Novlet', '--text=Line 1', '<Line 2>']);
});
