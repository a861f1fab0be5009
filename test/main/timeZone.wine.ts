import assert from 'node:assert/strict';
import { test } from 'node:test';
import { followTimeZone } from '../../src/main/timeZone.js';
import { WindowsTimeZone } from '../../src/platform/windowsTimeZone.js';
import { FakeShell } from '../../src/shell/fake/fakeShell.js';
import { until } from '../support/until.js';

const hour = () => new Date('2026-01-01T12:00Z').getHours();

// No program can change the zone of Wine, so the journey leads from an invented zone into the real one.
test('the process follows the machine into a new zone, and pins no other program to it', async (t) => {
  const here = [new Intl.DateTimeFormat().resolvedOptions().timeZone, hour()];
  process.env['TZ'] = 'Pacific/Marquesas';
  delete process.env['TZ'];
  await new WindowsTimeZone().catchUp();
  assert.equal(hour(), 2, 'nothing is asked while the setting stays');

  const { power } = new FakeShell();
  const told: unknown[] = [];
  let setting = 'before';
  t.after(
    followTimeZone(power, (zone) => told.push([zone, hour()]), assert.ifError, new WindowsTimeZone(() => setting)),
  );
  setting = 'after';
  power.fire('resume');
  await until(() => told.length > 1);
  assert.deepEqual(told, [['Pacific/Marquesas', 2], here]);
  assert.equal(process.env['TZ'], undefined);
});
