import assert from 'node:assert/strict';
import { test } from 'node:test';
import { UiDayCache } from '../../../src/core/ipc/uiDayCache.js';
import type { UiDay } from '../../../src/shared/bridge/day.js';

test('three days are held, and none once nobody has asked for a minute', (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const cache = new UiDayCache();
  const isHeld = (dayKey: string) => cache.get(dayKey, 'key') !== undefined;
  for (const dayKey of ['a', 'b', 'c']) cache.put('key', { dayKey } as UiDay);
  assert.ok(isHeld('a'));
  cache.put('key', { dayKey: 'd' } as UiDay);
  assert.deepEqual(['a', 'b', 'c', 'd'].map(isHeld), [true, false, true, true]);

  t.mock.timers.tick(59_999);
  assert.ok(isHeld('a'));
  t.mock.timers.tick(60_000);
  assert.ok(!isHeld('a'));
});
