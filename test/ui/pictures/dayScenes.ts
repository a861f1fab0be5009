import type { UiDay } from '../../../src/shared/bridge/day.js';
import type { AgentUsageRequest } from '../../../src/shared/bridge/trackerApi.js';
import { shiftDayKey, todayKey } from '../../../src/shared/i18n/formatters.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { fullDay } from '../../support/fullDay.js';
import type { StagedPage } from '../../support/pages.js';
import { usageOf } from '../../support/panelDay.js';
import { uiDay } from '../../support/uiDay.js';
import { dayAnswers, openDetails } from '../dayPage.js';
import type { Scene } from './scenes.js';

const openDay = (page: StagedPage, dayKey: string) =>
  page.run((value) => {
    const picker = document.querySelector<HTMLInputElement>('.week-picker-input');
    if (!picker) return;
    picker.value = value;
    picker.dispatchEvent(new Event('change'));
  }, dayKey);

/** The window opens on today. */
function dayScene(name: string, dayOf: (dayKey: string) => UiDay, dayKey?: string): Scene {
  return {
    name: `day-${name}`,
    options: (locale) => {
      setLanguage(locale.language);
      const usage = (request: unknown) => usageOf(dayOf(dayKey ?? todayKey()), request as AgentUsageRequest);
      return { answers: dayAnswers(dayOf, { 'tracker:locale': locale, 'tracker:agent-usage': usage }) };
    },
    prepare: async (page) => {
      await openDetails(page);
      if (dayKey !== undefined) await openDay(page, dayKey);
    },
  };
}

/** Today, after the user has clicked these. */
function clickedScene(name: string, ...selectors: readonly string[]): Scene {
  return {
    ...dayScene(name, (dayKey) => fullDay(dayKey, '18:40')),
    prepare: async (page) => {
      await openDetails(page);
      for (const selector of selectors) {
        await page.run((clicked) => document.querySelector<HTMLElement>(clicked)?.click(), selector);
      }
    },
  };
}

export const DAY_SCENES: readonly Scene[] = [
  {
    name: 'day-loading',
    options: (locale) => ({
      answers: dayAnswers(fullDay, { 'tracker:locale': locale, 'tracker:day': () => new Promise(() => {}) }),
    }),
  },
  {
    ...dayScene('newcomer', (dayKey) => fullDay(dayKey, '10:20')),
    prepare: async (page) => {
      await page.run(() => {
        localStorage.clear();
        document.body.replaceChildren();
        location.reload();
      });
      await openDetails(page, { isNewcomer: true });
    },
  },
  clickedScene('symbols', '.tl-help'),
  clickedScene('band', '.bar.session[data-session="a2"]', '[data-highlight-id^="app:"]'),
  clickedScene('colour', '.swatch-button'),
  clickedScene('selected', '.bar.session', '.is-legend-head[data-legend-lane="fenster"]'),
  dayScene('full', (dayKey) => fullDay(dayKey), shiftDayKey(todayKey(), -1)),
  dayScene('one-machine', (dayKey) => {
    const day = fullDay(dayKey);
    const signals = day.signals.filter(({ source, type }) => !source && !type.startsWith('tracker.'));
    return { ...day, signals, sessions: day.sessions.filter(({ source }) => !source), sources: [] };
  }),
  dayScene('growing', (dayKey) => fullDay(dayKey, '14:20')),
  dayScene('clock-change', (dayKey) => fullDay(dayKey), '2026-10-25'),
  dayScene('quiet', (dayKey) => uiDay(dayKey, { nowMs: Date.now() })),
  dayScene('wayland', (dayKey) => {
    const day = uiDay(dayKey, { nowMs: Date.now() });
    const setup = day.recordingSetup;
    return { ...day, ...(setup && { recordingSetup: { ...setup, windows: 'unsupported' } }) };
  }),
  dayScene('off', (dayKey) => {
    const day = uiDay(dayKey, { truncated: true });
    const recordingSetup = {
      windows: 'off',
      windowTitles: false,
      files: 'noFolder',
      git: 'noFolder',
      claude: 'off',
      codex: 'off',
      copilot: 'off',
      wifi: 'off',
      microphone: 'off',
      noteShortcut: '',
    } as const;
    return { ...day, recordingSetup };
  }),
];
