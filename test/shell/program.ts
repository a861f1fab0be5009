// A program on the real shell, started by the smoke test as a process of its own. It says on its output what it hears.
import { fileURLToPath } from 'node:url';
import { createShell } from '../../src/shell/createShell.js';

// The test may be ended without a chance to end this process.
process.stdin.on('end', () => process.exit()).resume();
const say = (text: string) => process.stdout.write(`${text}\n`);
const shell = createShell();
shell.app.setIdentity('orvane-novlet-test');
shell.app.setUserData(process.argv[2] ?? '');
if (shell.instance.tryLock({ from: 'a later start' }) !== 'locked') shell.app.exit(7);
shell.instance.onSecondStart((data) => say(`started again: ${JSON.stringify(data)}`));
await shell.app.ready();
shell.tray.create({ png: [] }, () => {}).setMenu([{ label: 'Öffnen', click: () => say('clicked') }]);
shell.pages.serve(fileURLToPath(new URL('./page', import.meta.url)));
shell.channels.handle('pairing:init', () => ({ platform: process.platform }));
const window = shell.windows.create({
  url: 'app://tracker/index.html',
  bridge: fileURLToPath(new URL('../../src/bridge/pairingBridge.js', import.meta.url)),
  title: 'Orvane Novlet',
  content: { width: 420, height: 340 },
  frame: true,
  resizable: true,
  onCloseRequest: () => 'hide',
});
window.on('loaded', () => say('loaded'));
