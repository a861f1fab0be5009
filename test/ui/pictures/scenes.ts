import type { UiBootstrap, UiDemo, UiLocale } from '../../../src/shared/bridge/status.js';
import type { Size } from '../../../src/shell/contract.js';
import { fullDay } from '../../support/fullDay.js';
import type { PageOptions, StagedPage } from '../../support/pages.js';
import { BOOTSTRAP, STATUS, trackerAnswers } from '../../support/trackerAnswers.js';
import { dayAnswers } from '../dayPage.js';
import { AGENTS_SCENES } from './agentsScenes.js';
import { DATA_SCENES } from './dataScenes.js';
import { DAY_SCENES } from './dayScenes.js';
import { INSIGHTS_SCENES } from './insightsScenes.js';
import { showKit } from './kit.js';
import { NOTE_SCENES } from './noteScenes.js';
import { OVERVIEW_SCENES } from './overviewScenes.js';
import { PAIRING_SCENES } from './pairingScenes.js';
import { PANEL_SCENES } from './panelScenes.js';
import { REMOTE_SCENES } from './remoteScenes.js';
import { SETTINGS_SCENES } from './settingsScenes.js';
import { UPDATE_SCENES } from './updateScenes.js';

/** One state of a page that is worth looking at, in every theme, language and width. */
export interface Scene {
  readonly name: string;
  options(locale: UiLocale): PageOptions;
  /** Brings the page to that state, when it is not the one it opens in. */
  prepare?(page: StagedPage): Promise<unknown>;
  /** For a window that has a size of its own. */
  readonly sizes?: readonly Size[];
}

const DAY_MS = 24 * 60 * 60 * 1000;

const start = (bootstrap: Partial<UiBootstrap>) => (locale: UiLocale) => ({
  answers: dayAnswers(fullDay, { 'tracker:locale': locale, 'tracker:bootstrap': { ...BOOTSTRAP, ...bootstrap } }),
});

const dayDrawn = (page: StagedPage) => page.appears('.simple-log-line, .today-main');

const demoDay = (date: string, de: string, en: string) => ({
  id: date,
  date,
  title: { de, en },
  pitch: { de: 'Ein Tag mit drei Agenten, einer langen Besprechung und vielen kleinen Wechseln.', en: 'A busy day.' },
  featured: true,
});

const DEMO: UiDemo = {
  anchor: '2026-09-16',
  days: [
    demoDay('2026-09-07', 'Onboarding', 'Onboarding'),
    demoDay('2026-09-08', 'Drei Agenten', 'Three agents'),
    demoDay('2026-09-10', 'Besprechungstag', 'Meetings'),
    demoDay('2026-09-14', 'Fokus am Vormittag', 'Morning focus'),
    demoDay('2026-09-15', 'Unterwegs', 'On the road'),
    demoDay('2026-09-16', 'Heute', 'Today'),
  ],
  display: { badge: true, bar: true },
};

export const SCENES: readonly Scene[] = [
  { name: 'shell', options: start({}), prepare: dayDrawn },
  {
    name: 'shell-consent',
    prepare: dayDrawn,
    options: start({
      config: { ...BOOTSTRAP.config, telemetry: { enabled: false, asked: false } },
      status: { ...STATUS, paused: true, recording: false, pausedUntilMs: STATUS.nowMs + 3_600_000 },
    }),
  },
  {
    name: 'shell-error-hint',
    prepare: dayDrawn,
    options: (locale) => {
      const error = { code: 'read_failed', beginMs: STATUS.nowMs };
      const errors = [
        { collector: 'git', ...error },
        { collector: 'claude', ...error },
      ];
      return {
        answers: {
          ...start({ status: { ...STATUS, errors } })(locale).answers,
          'tracker:pairing': trackerAnswers()['tracker:pairing'],
          'tracker:data-info': { oldestMs: Date.now() - 3 * DAY_MS },
        },
      };
    },
  },
  {
    name: 'demo',
    prepare: dayDrawn,
    options: (locale) => {
      const { answers } = start({ demo: DEMO })(locale);
      return { answers: { ...answers, 'tracker:demo-paired': { ok: true, value: { paired: false } } } };
    },
  },
  { name: 'kit', options: start({}), prepare: (page) => dayDrawn(page).then(() => page.run(showKit)) },
  {
    name: 'fatal',
    options: (locale) => ({
      answers: {
        ...trackerAnswers({ 'tracker:locale': locale }),
        'tracker:bootstrap': () => {
          throw new Error('SQLITE_CANTOPEN: unable to open database file');
        },
      },
    }),
  },
  ...UPDATE_SCENES,
  ...DAY_SCENES,
  ...PANEL_SCENES,
  ...AGENTS_SCENES,
  ...INSIGHTS_SCENES,
  ...OVERVIEW_SCENES,
  ...PAIRING_SCENES,
  ...NOTE_SCENES,
  ...SETTINGS_SCENES,
  ...REMOTE_SCENES,
  ...DATA_SCENES,
];
