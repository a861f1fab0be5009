import type { SignalStore } from '../../src/core/store/contract.js';
import { SqliteStore } from '../../src/core/store/sqliteStore.js';
import { FakeClock } from '../../src/shared/model/clock.js';
import type { SignalData, SignalType } from '../../src/shared/model/signals.js';
import { at } from './at.js';

/** A store, and a clock that a test sets by times such as `09:30`, on the first day of the epoch. */
export function recorder(start = '09:00') {
  const store: SignalStore = SqliteStore.open(':memory:');
  const clock = new FakeClock(at(start));
  return { store, clock, setClock: (time: string) => clock.set(at(time)) };
}

/** The stored rows of a type as lines such as `09:00:00-09:30:05 idle`, in the order of their begins. */
export function recorded(store: SignalStore, type: SignalType, describe: (data: SignalData) => unknown = () => '') {
  return store
    .queryRange({ fromMs: Number.MIN_SAFE_INTEGER, toMs: Number.MAX_SAFE_INTEGER, types: [type] })
    .map(({ beginMs, endMs, data }) =>
      `${time(beginMs)}-${endMs === null ? '' : time(endMs)} ${describe(data)}`.trim(),
    );
}

function time(ms: number): string {
  return new Date(ms).toISOString().slice(11, ms % 1000 === 0 ? 19 : 23);
}
