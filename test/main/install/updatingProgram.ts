// Runs inside an installation: looks at each feed that it is given, says what came of it, and applies what was loaded.
import { Updater } from '../../../src/core/update/updater.js';
import { createVelopackEngine } from '../../../src/main/install/velopack.js';
import { systemClock } from '../../../src/shared/model/clock.js';

let source = '';
function createUpdater(): Updater {
  const { engine, reason } = createVelopackEngine({
    source: () => source,
    platform: 'win32',
    restartArgs: ['main.js'],
  });
  return new Updater({ engine, unavailableReason: reason, appVersion: '', clock: systemClock });
}

const told = [];
for (source of process.argv.slice(2)) told.push(await createUpdater().check());
// As after a restart: this one has only what lies on the disk.
const later = createUpdater();
process.stdout.write(JSON.stringify([...told, later.status()]), () => {
  process.exit(later.applyAndRestart(() => {}) ? 0 : 1);
});
