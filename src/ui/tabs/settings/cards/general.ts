import { t } from '../../../../shared/i18n/texts.js';
import { append, checkbox } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { failureMessage } from '../../../shared/message.js';
import { card } from '../card.js';
import { bound, choiceField, choicesOf, wholeField } from '../fields.js';
import type { Environment, SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';

export function buildGeneral(frame: SettingsFrame): HTMLElement {
  const { config } = frame;
  return append(
    card('general', sectionName('g:general')).card,
    wholeField(frame, {
      ...bound('', config, 'retentionDays'),
      label: { de: 'Signale aufbewahren (Tage)', en: 'Keep signals (days)' },
      hint: { de: 'Ältere Signale werden jede Nacht gelöscht.', en: 'Older signals are deleted every night.' },
      min: 1,
      max: 3650,
    }),
    buildAutostart(frame),
    choiceField(frame, {
      ...bound('usage', config.usage, 'currency'),
      label: { de: 'Währung der KI-Kosten', en: 'Currency of the AI costs' },
      hint: {
        de: 'Nur das Zeichen: die Kosten sind die Listenpreise der Anbieter und werden nicht umgerechnet. Die Abo-Preise der Agenten in dieser Währung eingeben.',
        en: 'Only the sign: the costs are the list prices of the providers and are not converted. Enter the subscription prices of the agents in this currency.',
      },
      choices: choicesOf({
        EUR: { de: 'Euro (€)', en: 'Euro (€)' },
        USD: { de: 'US-Dollar ($)', en: 'US dollar ($)' },
      }),
    }),
  );
}

/** The login item is no value of the configuration: it is switched at once. */
function buildAutostart(frame: SettingsFrame): HTMLElement {
  const { environment } = frame;
  const label = t({ de: 'Mit dem Betriebssystem starten', en: 'Start with the operating system' });
  const { row, input } = checkbox(label, environment.autostart.enabled, autostartHint(environment));
  input.disabled = !environment.autostart.supported;
  keyed(input, 'autostart').addEventListener('change', async () => {
    try {
      environment.autostart = await tracker.setAutostart(input.checked);
      const { hint } = environment.autostart;
      if (hint !== '') frame.message({ kind: 'warn', text: hint });
    } catch (error) {
      frame.message(failureMessage(error));
    }
    frame.render();
  });
  return row;
}

function autostartHint({ autostart, platform, isPackaged }: Environment): string {
  if (autostart.hint !== '') return autostart.hint;
  if (platform === 'linux') return t({ de: 'Unter Linux nicht geprüft.', en: 'Not tested on Linux.' });
  if (isPackaged) return t({ de: 'Gilt sofort, ohne Speichern.', en: 'Takes effect at once, without saving.' });
  return t({ de: 'Nur in der installierten Version verfügbar.', en: 'Only available in the installed version.' });
}
