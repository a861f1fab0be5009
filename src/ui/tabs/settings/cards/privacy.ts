import { t } from '../../../../shared/i18n/texts.js';
import { append, checkbox, el } from '../../../shared/elements.js';
import { focusByKey, keyed } from '../../../shared/focusKeys.js';
import { failureMessage } from '../../../shared/message.js';
import { card } from '../card.js';
import type { SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';

const CONSENT_KEY = 'telemetry';

const LEAD = {
  de: 'Was Novlet aufzeichnet, bleibt auf diesem Rechner. Wenn du zustimmst, sendet es außerdem grobe Nutzungsdaten an Velmarin: welche Version läuft, welche Funktionen eingeschaltet sind und welche Fehler auftreten, dazu eine zufällige Installations-ID. Nur Metadaten, nie deine Daten: keine Fenstertitel, Dateien, Projekte, Zeiten oder Inhalte.',
  en: 'What Novlet records stays on this computer. If you agree, it also sends coarse usage data to Velmarin: which version runs, which features are switched on and which errors occur, plus a random install ID. Metadata only, never your data: no window titles, files, projects, times or content.',
};
const AT_ONCE = {
  de: 'Gilt sofort, ohne Speichern. Ausschalten löscht auch, was noch nicht gesendet wurde.',
  en: 'Takes effect at once, without saving. Switching it off also deletes what has not been sent yet.',
};
const UNDECIDED = {
  de: 'Du hast noch nicht entschieden; bis dahin wird nichts gesendet.',
  en: 'You have not decided yet; until then, nothing is sent.',
};
const DEVELOPMENT = {
  de: 'Eine Entwicklungsversion sendet nur, wenn NOVLET_TELEMETRY_CONNECTION_STRING gesetzt ist.',
  en: 'A development build only sends when NOVLET_TELEMETRY_CONNECTION_STRING is set.',
};

export function buildPrivacy(frame: SettingsFrame): HTMLElement {
  const { enabled, asked } = frame.config.telemetry;
  const { row, input } = checkbox(t({ de: 'Nutzungsdaten senden', en: 'Send usage data' }), enabled, t(AT_ONCE));
  keyed(input, CONSENT_KEY).addEventListener('change', async () => {
    input.disabled = true;
    await saveConsent(frame, input.checked);
    // Being disabled cost the switch the focus.
    if (document.activeElement === document.body) focusByKey(document.body, CONSENT_KEY);
  });
  return append(
    card('privacy', sectionName('g:privacy'), enabled).card,
    el('p', 'hint card-lead', t(LEAD)),
    row,
    !asked && el('p', 'hint', t(UNDECIDED)),
    !frame.environment.isPackaged && el('p', 'hint', t(DEVELOPMENT)),
  );
}

/** At once: a consent, or its withdrawal, must not be forgotten in an unsaved form. The drawing shows what holds. */
async function saveConsent(frame: SettingsFrame, wanted: boolean): Promise<void> {
  try {
    const answer = await tracker.setTelemetryConsent(wanted);
    frame.message(answer.ok ? null : { kind: 'error', text: answer.message });
    if (answer.ok) return frame.consentSaved(answer.value);
  } catch (error) {
    frame.message(failureMessage(error));
  }
  frame.render();
}
