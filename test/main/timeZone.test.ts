import assert from 'node:assert/strict';
import { execFileSync, spawnSync } from 'node:child_process';
import { symlinkSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { followTimeZone } from '../../src/main/timeZone.js';
import { FakeShell } from '../../src/shell/fake/fakeShell.js';
import { tempFolder } from '../support/tempFolder.js';

/** Travels from Vienna to Auckland while asleep, and prints what it was told. */
const TRAVELLER = `
  import { rmSync, symlinkSync } from 'node:fs';
  import { followTimeZone } from ${JSON.stringify(new URL('../../src/main/timeZone.js', import.meta.url).href)};
  let resume;
  const power = { on: (_event, run) => { resume = run; } };
  followTimeZone(power, (zone, isChange) => console.log(zone, isChange, new Date('2026-01-01T12:00Z').getHours()));
  resume();
  rmSync('/etc/localtime');
  symlinkSync('/usr/share/zoneinfo/Pacific/Auckland', '/etc/localtime');
  resume();`;

const skip = spawnSync('unshare', ['--mount', 'true']).status !== 0 && 'needs a mount namespace for its own /etc';

test('the process follows the zone of the machine, unless the user has set one', { skip }, (t) => {
  const travelled = 'Europe/Vienna false 13\nPacific/Auckland true 1\n';
  for (const [zone, told] of [
    [undefined, travelled],
    [':/etc/localtime', travelled],
    ['Asia/Tokyo', 'Asia/Tokyo false 21\n'],
    [':/usr/share/zoneinfo/Asia/Tokyo', 'Asia/Tokyo false 21\n'],
  ]) {
    const etc = tempFolder(t);
    symlinkSync('/usr/share/zoneinfo/Europe/Vienna', path.join(etc, 'localtime'));
    const script = 'mount --bind "$0" /etc && exec "$1" --input-type=module -e "$2"';
    const args = ['--mount', 'sh', '-c', script, etc, process.execPath, TRAVELLER];
    assert.equal(execFileSync('unshare', args, { env: { ...process.env, TZ: zone }, encoding: 'utf8' }), told, zone);
  }
});

test('a zone that cannot be asked for is told once, until a look has worked', async (t) => {
  const zone = process.env['TZ'];
  delete process.env['TZ'];
  t.after(() => zone !== undefined && Object.assign(process.env, { TZ: zone }));
  const { power } = new FakeShell();
  const told: unknown[] = [];
  let failure: string | null = null;
  const catchUp = () => (failure === null ? Promise.resolve() : Promise.reject(failure));
  t.after(
    followTimeZone(
      power,
      () => {},
      (error) => told.push(error),
      { catchUp },
    ),
  );
  for (failure of ['first', 'again', null, 'anew']) {
    power.fire('resume');
    await nextTurn();
  }
  assert.deepEqual(told, ['first', 'anew']);
});
