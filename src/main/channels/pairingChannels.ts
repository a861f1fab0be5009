import {
  validateApiChange,
  validateKnownOrigin,
  validateLabel,
  validateNewOrigin,
  validateTokenId,
} from '../../core/ipc/calendarRequests.js';
import { failureText } from '../../core/ipc/failureText.js';
import { fieldOf } from '../../core/ipc/payload.js';
import { defaultTokenLabel, toUiPairing, toUiToken } from '../../core/ipc/uiPairing.js';
import { toUiStatus } from '../../core/ipc/uiStatus.js';
import { validatePairingAnswer } from '../../core/pairing/pairingInput.js';
import { errorText } from '../../shared/base/text.js';
import type { UiPairing } from '../../shared/bridge/pairing.js';
import { isRemovableOrigin, PRODUCTION_ORIGINS } from '../../shared/config/origins.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import { t } from '../../shared/i18n/texts.js';
import { openOutside, refusal } from './answers.js';
import type { ConfigWriter } from './configWriter.js';
import type { IpcContext, TrackerHandlers } from './ipcContext.js';

export const CALENDAR_PATH = '/app/timesheetcalendar';

/** The calendar asks to pair as soon as it is open. No window can name another address. */
const PAIRING_CALENDAR_URL = `${PRODUCTION_ORIGINS[0]}${CALENDAR_PATH}?novlet=pair`;

/** The connection to the calendar: its addresses, its tokens and the API. */
export function pairingChannels(context: IpcContext, config: ConfigWriter) {
  const { demoPairing, host, pairing, shell, telemetry } = context;
  const { tokens } = host;
  const status = () => toUiStatus(host.status());
  const view = (): Promise<UiPairing> =>
    host.read((runtime) => toUiPairing(config.saved, runtime, status(), pairing?.list() ?? []));

  /** Saves what `change` makes of the API's section and answers the new view. */
  const changeApi = async (saved: TrackerConfig, change: Partial<TrackerConfig['api']>) => {
    const written = await config.persist({ ...saved, api: { ...saved.api, ...change } });
    return written.ok ? ({ ok: true, value: await view() } as const) : written;
  };

  return {
    'tracker:pairing': view,

    'tracker:pairing-answer': async (payload) => {
      const answer = validatePairingAnswer(payload);
      if (!answer.ok) return answer;
      return (
        pairing?.answer(answer.request, answer.allow) ??
        refusal(t({ de: 'Koppeln per Klick gibt es hier nicht.', en: 'One-click pairing is not available here.' }))
      );
    },

    'tracker:pairing-open-calendar': () => openOutside(shell.desktop, PAIRING_CALENDAR_URL),

    'tracker:token-create': async (payload) => {
      const origin = validateKnownOrigin(payload, config.saved.api.allowedOrigins);
      if (!origin.ok) return refusal(origin.error.message);
      const label = validateLabel(payload);
      if (!label.ok) return refusal(label.error.message);
      try {
        const created = tokens.create(origin.value, label.value || defaultTokenLabel(tokens.list(), Date.now()));
        telemetry?.track('pairing_changed', { action: 'created' });
        const { apiAddress } = status();
        return {
          ok: true,
          value: { origin: origin.value, token: created.token, record: toUiToken(created.record), apiAddress },
        };
      } catch (error) {
        const what = { de: 'Das Token konnte nicht erstellt werden', en: 'The token could not be created' };
        return refusal(failureText(what, error));
      }
    },

    'tracker:token-revoke': async (payload) => {
      const id = validateTokenId(
        payload,
        tokens.list().map((token) => token.id),
      );
      if (!id.ok) return refusal(id.error.message);
      try {
        tokens.revoke(id.value);
        telemetry?.track('pairing_changed', { action: 'revoked' });
        return { ok: true, value: await view() };
      } catch (error) {
        return refusal(failureText(NOT_REVOKED, error));
      }
    },

    'tracker:demo-paired': (payload) => {
      const paired = fieldOf(payload, 'paired');
      if (demoPairing === undefined) return refusal('Only in the demo.');
      if (paired === undefined) return { ok: true, value: { paired: demoPairing.isPaired() } };
      if (typeof paired !== 'boolean') return refusal('paired must be true or false.');
      try {
        return { ok: true, value: { paired: demoPairing.setPaired(paired) } };
      } catch (error) {
        return refusal(errorText(error));
      }
    },

    'tracker:origin-add': (payload) =>
      config.change(async (saved) => {
        const { allowedOrigins } = saved.api;
        const origin = validateNewOrigin(payload, allowedOrigins);
        if (!origin.ok) return refusal(origin.error.message);
        try {
          // Tokens that outlived an earlier removal of this address would be valid again.
          tokens.revokeForOrigin(origin.value);
        } catch (error) {
          return refusal(failureText(NOT_REVOKED, error));
        }
        return changeApi(saved, { allowedOrigins: [...allowedOrigins, origin.value] });
      }),

    'tracker:origin-remove': (payload) =>
      config.change(async (saved) => {
        const { allowedOrigins } = saved.api;
        const checked = validateKnownOrigin(payload, allowedOrigins);
        if (!checked.ok) return refusal(checked.error.message);
        const origin = checked.value;
        if (!isRemovableOrigin(origin)) {
          return refusal(
            t({ de: 'Diese Adresse von Orvane bleibt erlaubt.', en: 'This address of Orvane stays allowed.' }),
          );
        }
        // The list first: a save that fails then changes nothing, and an address without its tokens is harmless.
        const written = await config.persist({
          ...saved,
          api: { ...saved.api, allowedOrigins: allowedOrigins.filter((allowed) => allowed !== origin) },
        });
        if (!written.ok) return written;
        for (const question of pairing?.list() ?? []) {
          if (question.origin === origin) pairing?.answer(question.request, false);
        }
        const { revokedTokens, problem } = revokeAll(origin);
        const warning = [written.warning, problem].filter(Boolean).join(' ');
        return {
          ok: true,
          value: { revokedTokens, pairing: await view(), ...(warning !== '' && { warning }) },
        };
      }),

    'tracker:api-set': async (payload) => {
      const change = validateApiChange(payload);
      if (!change.ok) return refusal(change.error.message);
      return config.change((saved) => changeApi(saved, change.value));
    },
  } satisfies Partial<TrackerHandlers>;

  function revokeAll(origin: string): { readonly revokedTokens: number; readonly problem?: string } {
    try {
      const revokedTokens = tokens.revokeForOrigin(origin);
      if (revokedTokens > 0) telemetry?.track('pairing_changed', { action: 'revoked' });
      return { revokedTokens };
    } catch (error) {
      return { revokedTokens: 0, problem: `${failureText(NOT_REVOKED, error)}.` };
    }
  }
}

const NOT_REVOKED = { de: 'Das Token konnte nicht widerrufen werden', en: 'The token could not be revoked' };
