import { t } from '../../../../shared/i18n/texts.js';
import { GIT_EVENT_KINDS, type GitEventKind } from '../../../../shared/model/signals.js';
import { GIT_EVENT_LABELS } from '../../../shared/gitMarks.js';

export interface LegendSymbolGroup {
  /** The id of its track. */
  readonly key: string;
  readonly title: string;
  readonly symbols: readonly LegendSymbol[];
}

export interface LegendSymbol {
  /** The classes of the element that is drawn. */
  readonly mark: string;
  readonly label: string;
  readonly colour?: string;
  /** It holds the glyph of a note. */
  readonly note?: boolean;
  /** It holds the line symbol of that event. */
  readonly gitEvent?: GitEventKind;
}

/** Stands for the colour of any work context. */
const ANY_CONTEXT = { colour: 'var(--muted)' };

const symbol = (mark: string, de: string, en: string, more: Partial<LegendSymbol> = {}): LegendSymbol => ({
  mark,
  label: t({ de, en }),
  ...more,
});

/** What the marks of the tracks mean, in the order of the tracks. */
export const LEGEND_SYMBOLS: readonly LegendSymbolGroup[] = [
  {
    key: 'aktiv',
    title: t({ de: 'Aktiv', en: 'Active' }),
    symbols: [
      symbol('swatch is-active', 'Eingaben', 'Input'),
      symbol('swatch is-computer', 'Rechner an, keine Eingaben', 'Computer on, no input'),
      symbol('swatch is-locked', 'gesperrt', 'locked'),
      symbol('swatch is-mic', 'Mikrofon aktiv', 'Microphone active'),
    ],
  },
  {
    key: 'notizen',
    title: t({ de: 'Notizen', en: 'Notes' }),
    symbols: [
      symbol('mark note', 'Notiz, in der Farbe ihres Kontexts', 'Note, in the colour of its context', {
        ...ANY_CONTEXT,
        note: true,
      }),
      symbol('swatch is-note-span', 'bis zu ihrem Ende', 'up to its end', ANY_CONTEXT),
    ],
  },
  {
    key: 'fenster',
    title: t({ de: 'Fenster', en: 'Windows' }),
    symbols: [symbol('swatch is-redacted', 'geschwärzt', 'redacted')],
  },
  {
    key: 'claude',
    title: t({ de: 'Claude, Codex und Copilot', en: 'Claude, Codex and Copilot' }),
    symbols: [
      symbol('swatch is-session', 'Session läuft', 'session running', ANY_CONTEXT),
      symbol('swatch is-user', 'du aktiv', 'you active', ANY_CONTEXT),
    ],
  },
  {
    key: 'git',
    title: 'Git',
    symbols: [
      symbol('mark commit', 'Commit (Kontextfarbe)', 'Commit (context colour)', ANY_CONTEXT),
      symbol('mark commit is-small', 'kleiner Commit (bis 20 Zeilen)', 'small commit (up to 20 lines)', ANY_CONTEXT),
      symbol('mark commit is-large', 'großer Commit (ab 200 Zeilen)', 'large commit (200 lines or more)', ANY_CONTEXT),
      symbol('mark', 'Branchwechsel (Kontextfarbe)', 'Branch switch (context colour)', ANY_CONTEXT),
      ...GIT_EVENT_KINDS.map((gitEvent) => {
        return { mark: `mark git-event is-${gitEvent}`, label: GIT_EVENT_LABELS[gitEvent], gitEvent, ...ANY_CONTEXT };
      }),
    ],
  },
  {
    key: 'dateien',
    title: t({ de: 'Dateien', en: 'Files' }),
    symbols: [
      symbol('swatch is-file', 'Datei', 'File'),
      symbol('swatch is-burst', 'viele Änderungen auf einmal', 'many changes at once'),
    ],
  },
  {
    key: 'wlan',
    title: t({ de: 'WLAN', en: 'Wi-Fi' }),
    symbols: [symbol('swatch is-wifi', 'verbunden (ein Grauton je Netz)', 'connected (one shade of grey per network)')],
  },
  {
    key: 'ssh',
    title: 'SSH',
    symbols: [
      symbol('swatch is-ssh', 'angemeldet (entfernter Rechner)', 'logged in (remote computer)'),
      symbol('swatch is-ssh is-open', 'noch angemeldet', 'still logged in'),
    ],
  },
  {
    key: 'tracker',
    title: 'Novlet',
    symbols: [
      symbol('swatch is-paused', 'pausiert', 'paused'),
      symbol('swatch is-error', 'Quelle nicht aufgezeichnet', 'source not recorded'),
      symbol('swatch is-error-brief', 'kurz ausgesetzt (unter einer Minute)', 'briefly interrupted (under a minute)'),
    ],
  },
];
