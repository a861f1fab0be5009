import { setImmediate as nextTurn } from 'node:timers/promises';
import type { UiDay } from '../../shared/bridge/day.js';
import { dayKeyOf } from '../../shared/i18n/formatters.js';
import { getFormatLocale, getLanguage } from '../../shared/i18n/texts.js';
import { completeDay, type DayInput, dayAgentUsage, readDay } from './uiDay.js';
import { UiDayCache } from './uiDayCache.js';

/** Answers the days of the day view. A day in which nothing has changed costs no read. */
export class DayAnswers {
  readonly #cache = new UiDayCache();
  /** By the key of their inputs: who asks twice waits for the same computation. */
  readonly #running = new Map<string, Promise<UiDay>>();

  async answer(input: DayInput): Promise<UiDay> {
    const key = this.#cache.keyOf(inputsOf(input));
    const held = this.#cache.get(input.dayKey, key);
    if (held !== undefined) return { ...held, nowMs: input.now() };
    return this.#running.get(key) ?? this.#start(input, key);
  }

  #start(input: DayInput, key: string): Promise<UiDay> {
    const running = this.#compute(input, key);
    this.#running.set(key, running);
    const forget = () => this.#running.delete(key);
    running.then(forget, forget);
    return running;
  }

  async #compute(input: DayInput, key: string): Promise<UiDay> {
    await input.runtime.loadAgentSessions().catch(() => {
      // The day cannot be read either, and says so.
    });
    const read = readDay(input);
    // Each step has a turn of its own, so that the collectors never wait for their sum. What is written in between
    // makes the next request a miss.
    await nextTurn();
    const [day, agentUsage] = await Promise.all([
      completeDay(input, read),
      nextTurn().then(() => dayAgentUsage(input, read.sessions)),
    ]);
    // Without its usage a day gets no version and is not kept: the next request tries again.
    return agentUsage === undefined ? day : this.#cache.put(key, { ...day, agentUsage });
  }
}

function inputsOf({ runtime, config, repos, dayKey, fromMs, toMs, now }: DayInput) {
  return {
    owners: [runtime, runtime.store],
    generation: runtime.store.generation,
    rest: {
      dayKey,
      fromMs,
      toMs,
      config,
      runtimeConfig: runtime.config,
      repos,
      language: getLanguage(),
      formatLocale: getFormatLocale(),
      // A day's answer changes with the date, not with the minute: costs of a month that has ended are final.
      today: dayKeyOf(now()),
      clockToday: dayKeyOf(Date.now()),
    },
  };
}
