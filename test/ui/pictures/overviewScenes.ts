import type { UiDay } from '../../../src/shared/bridge/day.js';
import { setLanguage, t } from '../../../src/shared/i18n/texts.js';
import { fullDay } from '../../support/fullDay.js';
import { uiDay } from '../../support/uiDay.js';
import { answerTo, proposalFor, WITH_MODEL } from '../assistantPage.js';
import { dayAnswers } from '../dayPage.js';
import type { Scene } from './scenes.js';

type Different = Parameters<typeof dayAnswers>[1];

const THEMEN = '[data-focus="layout:themen"]';
const ASK = ['[data-focus="ask-example-0"]', '[data-focus="ask-submit"]'];
const PROPOSE = '[data-focus="propose"]';

const never = () => new Promise<never>(() => {});

/** A full day that ends with work in the evening and a short call. */
function longDay(dayKey: string): UiDay {
  const day = fullDay(dayKey);
  const evening = (id: string, type: 'user.active' | 'audio.capture', hour: number, minutes: number) => {
    const beginMs = day.fromMs + hour * 3_600_000;
    return { id, type, beginMs, endMs: beginMs + minutes * 60_000, data: { ProcessName: 'Teams' } };
  };
  const more = [evening('call', 'audio.capture', 11, 8), evening('late', 'user.active', 20, 40)];
  return { ...day, signals: [...day.signals, ...more].sort((a, b) => a.beginMs - b.beginMs) };
}

/** Today's overview after the user has clicked these, each as soon as it is there. */
function overviewScene(name: string, clicks: readonly string[], different: Different = {}, dayOf = longDay): Scene {
  return {
    name: `overview-${name}`,
    options: (locale) => {
      setLanguage(locale.language);
      return { answers: dayAnswers(dayOf, { 'tracker:locale': locale, ...different }) };
    },
    prepare: async (page) => {
      // The scenes share one storage.
      await page.run(() => localStorage.clear());
      for (const selector of ['.day-mode-button[data-mode="simple"]', '#tabbutton-heute', ...clicks]) {
        await page.appears(selector);
        await page.run((clicked) => document.querySelector<HTMLElement>(clicked)?.click(), selector);
      }
    },
  };
}

/** Beside the widest side pane, and in English with the longest clock ranges. */
function narrow(scene: Scene): Scene {
  return {
    ...scene,
    sizes: [{ width: 1320, height: 1400 }],
    options: (locale) => scene.options(locale.language === 'en' ? { ...locale, formatLocale: 'en-US' } : locale),
    prepare: async (page) => {
      await scene.prepare?.(page);
      await page.run(() => {
        const widen = { key: 'ArrowLeft', shiftKey: true };
        for (let press = 0; press < 12; press += 1) {
          document.querySelector('.draft-splitter')?.dispatchEvent(new KeyboardEvent('keydown', widen));
        }
      });
    },
  };
}

const assistant = { 'brain:get': WITH_MODEL, 'brain:ask': answerTo, 'brain:propose': proposalFor };

export const OVERVIEW_SCENES: readonly Scene[] = [
  overviewScene('ablauf', ['button.simple-log-line']),
  overviewScene('themen', [THEMEN, '.simple-trow > summary', ...ASK], assistant),
  narrow(overviewScene('narrow-ablauf', ['.simple-fold-open'])),
  narrow(overviewScene('narrow-themen', [THEMEN, '.simple-fold-open'])),
  overviewScene('proposal', ['[data-focus="raster:0"]', PROPOSE], assistant),
  overviewScene('folded', ['.simple-fold-open', '.simple-rules > summary', '.simple-pane-tab']),
  overviewScene('empty', [], { 'brain:get': WITH_MODEL }, (dayKey) => uiDay(dayKey)),
  overviewScene('waiting', [...ASK, PROPOSE], { ...assistant, 'tracker:topic-blocks': never, 'brain:ask': never }),
  overviewScene('failed', ASK, {
    ...assistant,
    'tracker:topic-blocks': () =>
      Promise.reject(
        new Error(t({ de: 'Die Berechnung hat zu lange gedauert.', en: 'The computation took too long.' })),
      ),
    'brain:ask': () => ({
      ok: false,
      problem: 'settings',
      message: t({ de: 'Der Endpoint hat den Schlüssel abgelehnt (401).', en: 'The endpoint refused the key (401).' }),
    }),
  }),
];
