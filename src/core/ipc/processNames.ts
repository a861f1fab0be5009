import { startOfLocalDay } from '../../shared/attribution/localDays.js';
import type { UiProcessName } from '../../shared/bridge/trackerApi.js';
import { collator } from '../../shared/i18n/texts.js';
import type { SignalStore } from '../store/contract.js';
import { MAX_DAY_SIGNALS } from './uiDay.js';

/** The applications that were in front today, the most used first. */
export function todaysProcessNames(store: Pick<SignalStore, 'queryRange'>, nowMs: number): UiProcessName[] {
  const byName = new Map<string, UiProcessName>();
  const rows = store.queryRange({
    fromMs: startOfLocalDay(nowMs),
    toMs: nowMs + 1,
    types: ['window.active'],
    limit: MAX_DAY_SIGNALS,
  });
  for (const { beginMs, endMs, data } of rows) {
    const name = data['ProcessName'];
    if (typeof name !== 'string' || name === '') continue;
    const known = byName.get(name);
    byName.set(name, {
      name,
      segments: (known?.segments ?? 0) + 1,
      totalMs: (known?.totalMs ?? 0) + Math.max(0, (endMs ?? beginMs) - beginMs),
      redacted: (known?.redacted ?? true) && data['redacted'] === true,
    });
  }
  const { compare } = collator();
  return [...byName.values()].sort((a, b) => b.totalMs - a.totalMs || compare(a.name, b.name));
}
