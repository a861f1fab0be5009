import assert from 'node:assert/strict';
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { test } from 'node:test';
import { tempFolder } from '../support/tempFolder.js';

const from = (file: string): string => JSON.stringify(new URL(`../../src/shell/${file}`, import.meta.url).href);

test('a closed terminal changes nothing, and a request to end runs the orderly quit, which no blocked read holds up', async (t) => {
  const pipe = path.join(tempFolder(t), 'never answers');
  execFileSync('mkfifo', [pipe]);
  const code = `import { ProcessApp } from ${from('processApp.js')};
    import { createLinuxDesktop } from ${from('linux/linuxDesktop.js')};
    import { readFile } from 'node:fs/promises';
    void readFile(${JSON.stringify(pipe)});
    const app = new ProcessApp(createLinuxDesktop(() => {}));
    app.onBeforeQuit(() => {
      console.log('quit');
      setTimeout(() => app.exit(3));
    });
    setInterval(() => {}, 1000);
    console.log('running');`;
  const program = spawn(process.execPath, ['--input-type=module', '-e', code], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  t.after(() => program.kill('SIGKILL'));
  let said = '';
  program.stdout.on('data', (text) => {
    said += text;
  });
  await once(program.stdout, 'data');
  program.kill('SIGHUP');
  program.kill('SIGTERM');
  assert.deepEqual(await once(program, 'close'), [3, null]);
  assert.equal(said, 'running\nquit\n');
});
