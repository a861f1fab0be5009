import { formatDuration } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { advanced, card } from '../card.js';
import { bound, scaledField, switchField, wholeField } from '../fields.js';
import type { Counts, SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';
import { buildExclusions } from './exclusions.js';

const PRESENCE_LEAD = {
  de: 'Wann du am Rechner arbeitest und wann er gesperrt ist, abgeleitet aus der Zeit seit der letzten Eingabe. Welche Taste du drückst, wird nie gespeichert.',
  en: 'When you work at the computer and when it is locked, derived from the time since the last input. Which key you press is never stored.',
};

const BREAK_HINT = {
  de: (duration: string) =>
    `Nach ${duration} ohne Eingabe endet die aktive Zeit, zurückdatiert auf die letzte Eingabe.`,
  en: (duration: string) => `After ${duration} without input, the active time ends, backdated to the last input.`,
};

const NEARBY_HINT = {
  de: (minutes: number) =>
    `Alle ${minutes} Minuten die Namen der WLANs in Reichweite und ihre Signalstärke. In der „Tagesansicht“ zeigt eine Auswahl im Zeitstrahl, welche davon zu sehen waren.`,
  en: (minutes: number) =>
    `${minutes === 1 ? 'Every minute' : `Every ${minutes} minutes`}, the names of the Wi-Fi networks in range and their signal strength. In “Day view”, a selection on the timeline shows which of them were visible.`,
};

export function buildPresence(frame: SettingsFrame): HTMLElement {
  const { userActive } = frame.config;
  return append(
    card('presence', sectionName('presence'), 'always').card,
    el('p', 'hint card-lead', t(PRESENCE_LEAD)),
    scaledField(frame, {
      ...bound('userActive', userActive, 'idleThresholdSec'),
      label: { de: 'Pause ab (Minuten ohne Eingabe)', en: 'Break after (minutes without input)' },
      hint: tf(BREAK_HINT, formatDuration(userActive.idleThresholdSec * 1000)),
      factor: 60,
      min: 0.5,
      max: 120,
      step: 0.5,
    }),
    advanced(
      wholeField(frame, {
        ...bound('userActive', userActive, 'pollSec'),
        label: { de: 'Eingaben prüfen alle (Sekunden)', en: 'Check input every (seconds)' },
        min: 1,
        max: 60,
      }),
    ),
  );
}

export function buildWindows(frame: SettingsFrame, counts: Counts): HTMLElement {
  const { windows } = frame.config;
  const source = card('windows', sectionName('windows'), windows.enabled);
  const record = switchField({
    ...bound('windows', windows, 'enabled'),
    label: { de: 'Vordergrundfenster aufzeichnen', en: 'Record the foreground window' },
    hint: { de: 'Welche Anwendung vorne ist und wie lange.', en: 'Which application is in front, and for how long.' },
    changed: source.setOn,
  });
  const titles = switchField({
    ...bound('windows', windows, 'recordTitles'),
    label: { de: 'Fenstertitel mitschreiben', en: 'Record window titles' },
    hint: {
      de: 'Aus: es bleibt der Anwendungsname, die Zeiten bleiben vollständig.',
      en: 'Off: the application name stays, the times stay complete.',
    },
  });
  enableWith(record.input, titles.input);
  return append(
    source.card,
    record.row,
    titles.row,
    advanced(
      wholeField(frame, {
        ...bound('windows', windows, 'minSegmentSec'),
        label: { de: 'Kürzeste Fensterzeit (Sekunden)', en: 'Shortest window time (seconds)' },
        hint: { de: 'Kürzere Wechsel werden nicht gespeichert.', en: 'Shorter switches are not stored.' },
        min: 1,
        max: 600,
      }),
      wholeField(frame, {
        ...bound('windows', windows, 'mergeGapSec'),
        label: { de: 'Zusammenfassen bei Rückkehr innerhalb von (Sekunden)', en: 'Merge on return within (seconds)' },
        hint: {
          de: 'Kehrst du so schnell zum selben Fenster zurück, bleibt es ein Abschnitt.',
          en: 'If you return to the same window this quickly, it stays one segment.',
        },
        min: 0,
        max: 600,
      }),
    ),
    buildExclusions(frame, counts),
  );
}

export function buildMicrophone(frame: SettingsFrame): HTMLElement {
  const { microphone } = frame.config;
  const source = card('microphone', sectionName('mic'), microphone.enabled);
  return append(
    source.card,
    switchField({
      ...bound('microphone', microphone, 'enabled'),
      label: {
        de: 'Mikrofonnutzung aufzeichnen (welche App, nie Audio)',
        en: 'Record microphone use (which app, never audio)',
      },
      hint: {
        de: 'Nur, welche Anwendung das Mikrofon benutzt – nie der Ton. So wird auch eine Besprechung sichtbar, in der du nichts tippst.',
        en: 'Only which application is using the microphone – never the sound. This makes a meeting visible in which you type nothing.',
      },
      changed: source.setOn,
    }).row,
    advanced(
      scaledField(frame, {
        ...bound('microphone', microphone, 'pollIntervalMs'),
        label: { de: 'Nachsehen alle (Sekunden)', en: 'Check every (seconds)' },
        hint: {
          de: 'Eine Anwendung zählt erst nach zwei Abfragen hintereinander als aktiv, ein kurzer Mikrofontest hinterlässt also nichts.',
          en: 'An application only counts as active after two checks in a row, so a short microphone test leaves nothing behind.',
        },
        factor: 1000,
        min: 0.5,
        max: 600,
        step: 0.5,
      }),
    ),
  );
}

export function buildWifi({ config: { wifi }, environment }: SettingsFrame): HTMLElement {
  const source = card('wifi', sectionName('wifi'), wifi.enabled);
  const record = switchField({
    ...bound('wifi', wifi, 'enabled'),
    label: {
      de: 'WLAN aufzeichnen (nur Netzwerknamen, keine Hardware-Adressen)',
      en: 'Record Wi-Fi (network names only, no hardware addresses)',
    },
    hint: {
      de: 'Mit welchem WLAN der Rechner verbunden ist – nur der Name, nie die Adresse eines Zugangspunkts. Der gekoppelte Kalender liest die Netzwerknamen wie jedes andere Signal.',
      en: 'Which Wi-Fi network the computer is connected to – only its name, never the address of an access point. The paired calendar reads the network names like every other signal.',
    },
    changed: source.setOn,
  });
  const nearby = switchField({
    ...bound('wifi', wifi, 'recordNearby'),
    label: { de: 'Umliegende WLANs aufzeichnen', en: 'Record nearby Wi-Fi networks' },
    hint: tf(NEARBY_HINT, Math.round(wifi.scanSec / 60)),
  });
  enableWith(record.input, nearby.input);
  // Only the connected network is read on macOS.
  return append(source.card, record.row, environment.platform !== 'darwin' && nearby.row);
}

function enableWith(main: HTMLInputElement, dependent: HTMLInputElement): void {
  const follow = () => {
    dependent.disabled = !main.checked;
  };
  follow();
  main.addEventListener('change', follow);
}
