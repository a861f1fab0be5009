import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test } from 'node:test';

const from = (file: string): string => JSON.stringify(new URL(`../../src/shell/${file}`, import.meta.url).href);

test('a closed terminal changes nothing, and a request to end runs the orderly quit', async () => {
  const code = `import { ProcessApp } from ${from('processApp.js')};
    import { createLinuxDesktop } from ${from('linux/linuxDesktop.js')};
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
