import type { UiAccess, UiPairing } from '../../../src/shared/bridge/pairing.js';
import type { UiLocale } from '../../../src/shared/bridge/status.js';
import { TEST_ENVIRONMENT_ORIGIN } from '../../../src/shared/config/origins.js';
import type { Language } from '../../../src/shared/i18n/texts.js';
import type { PageOptions, StagedPage } from '../../support/pages.js';
import { trackerAnswers } from '../../support/trackerAnswers.js';
import {
  openPairing,
  PREVIEW,
  pairedToken,
  pairingOrigin,
  pairingQuestion,
  pairingView,
  RELEASE,
} from '../pairingPage.js';
import type { Scene } from './scenes.js';

const DAY_MS = 24 * 60 * 60_000;
const OWN = 'https://zeit.intern.beispiel-gmbh.example:8443';

function access(secondsAgo: number, path: string, status: number, outcome: string, from: string | null = RELEASE) {
  return { atMs: Date.now() - secondsAgo * 1000, origin: from, path: `/api/v1${path}`, status, outcome };
}

function busyLog(): UiAccess[] {
  const paths = ['/signals', '/agent-sessions', '/work-blocks', '/topic-blocks', '/notes'];
  return [
    access(4, '/signals', 200, 'ok'),
    access(9, '/work-blocks', 200, 'ok', PREVIEW),
    { ...access(31, '/pairing', 200, 'pairing_granted', TEST_ENVIRONMENT_ORIGIN), detail: 'Chrome' },
    access(64, '/signals', 401, 'unauthorized:unknown_token', OWN),
    access(70, '/info', 403, 'forbidden_origin:missing', null),
    access(75, '/topic-blocks', 503, 'computation_timeout'),
    ...Array.from({ length: 40 }, (_, index) => access(90 + index * 60, paths[index % 5] ?? '', 200, 'ok')),
  ];
}

function paired(language: Language): Partial<UiPairing> {
  const now = Date.now();
  const release = [pairedToken('r', 'Chrome', now - 4000), pairedToken('e', 'Edge', now - DAY_MS)];
  return {
    origins: [
      pairingOrigin(RELEASE, release, language),
      pairingOrigin(PREVIEW, [pairedToken('p', 'Firefox', now - 9000)], language),
      pairingOrigin(TEST_ENVIRONMENT_ORIGIN, [pairedToken('d', 'Kalender (17.12.2026)', null)], language),
      pairingOrigin(OWN, [], language),
    ],
    accessLog: busyLog(),
  };
}

const area = (different: (language: Language) => Partial<UiPairing>) => (locale: UiLocale) => ({
  answers: trackerAnswers({
    'tracker:locale': locale,
    'tracker:pairing': () => pairingView(different(locale.language), locale.language),
    'tracker:token-create': {
      ok: true,
      value: {
        origin: RELEASE,
        token: 'an-invented-token-as-long-as-a-real-one-is0',
        record: pairedToken('n', '', null),
        apiAddress: null,
      },
    },
  }),
});

const prompt =
  (...origins: readonly string[]) =>
  (locale: UiLocale): PageOptions => ({
    page: 'pairing-prompt',
    bridge: 'pairingBridge',
    answers: {
      'pairing:init': {
        locale,
        platform: 'linux',
        requests: origins.map((origin, index) => pairingQuestion('abc'[index] ?? '', origin, locale.language)),
      },
      'pairing:resize': null,
    },
  });

async function openBlocks(page: StagedPage): Promise<void> {
  await openPairing(page);
  await page.run(() => {
    for (const block of document.querySelectorAll<HTMLDetailsElement>('#panel-koppeln details')) block.open = true;
  });
}

async function createToken(page: StagedPage): Promise<void> {
  await openPairing(page);
  await page.run(() => document.querySelector<HTMLElement>('[data-focus="create-token"]')?.click());
}

export const PAIRING_SCENES: readonly Scene[] = [
  { name: 'pairing-ways', options: area(() => ({})), prepare: openPairing },
  {
    name: 'pairing-question',
    options: area((language) => ({
      requests: [pairingQuestion('a', TEST_ENVIRONMENT_ORIGIN, language)],
      accessLog: busyLog(),
    })),
    prepare: openPairing,
  },
  { name: 'pairing-paired', options: area(paired), prepare: openPairing },
  { name: 'pairing-token', options: area(paired), prepare: createToken },
  {
    name: 'pairing-off',
    options: area((language) => ({ ...paired(language), apiEnabled: false, apiAddress: null })),
    prepare: openBlocks,
  },
  { name: 'prompt-one', options: prompt(RELEASE), sizes: [{ width: 420, height: 340 }] },
  { name: 'prompt-two', options: prompt(TEST_ENVIRONMENT_ORIGIN, PREVIEW), sizes: [{ width: 420, height: 760 }] },
];
