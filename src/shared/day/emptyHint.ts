import type { RecordingSetup } from '../config/recordingSetup.js';
import { collectorStateExplanation, collectorStateLabel } from '../i18n/formatters.js';
import { type BilingualText, t, tf } from '../i18n/texts.js';

/** What an empty track or panel section says instead of staying blank. */
export interface EmptyHint {
  /** Switched off; no folder chosen yet; on and nothing came so far today; nothing on that day. */
  readonly state: 'off' | 'noFolder' | 'waiting' | 'none';
  /** A word or two for a column head. */
  readonly short: string;
  readonly text: string;
  /** The settings section that changes it, and the label of the link that opens it. */
  readonly settingsSection: string | null;
  readonly actionLabel: string | null;
}

export type HintSource = RecordedSource | 'windowTitles' | 'notes';

export interface HintContext {
  /** Whether the shown day is still running. */
  readonly today: boolean;
  /** The note shortcut as the window writes it; empty for none. */
  readonly noteShortcut: string;
  /** The platform id of the main process. */
  readonly platform: string;
}

type RecordedSource = 'windows' | 'files' | 'git' | 'claude' | 'wifi';

interface PlainHint {
  readonly short: BilingualText;
  readonly text: BilingualText;
}

interface SourceHints {
  readonly off: BilingualText;
  /** Only for sources that record nothing until a folder is chosen. */
  readonly noFolder?: BilingualText;
  readonly waiting: PlainHint;
  readonly none: PlainHint;
}

const NOTHING_YET: BilingualText = { de: 'noch nichts', en: 'nothing yet' };

const HINTS: Readonly<Record<RecordedSource, SourceHints>> = {
  windows: {
    off: {
      de: 'Fenster werden zurzeit nicht aufgezeichnet.',
      en: 'Windows are not being recorded at the moment.',
    },
    waiting: {
      short: NOTHING_YET,
      text: {
        de: 'Noch kein Fenster aufgezeichnet. Hier erscheint, in welchen Anwendungen du arbeitest, sobald ein Fenster eine Weile im Vordergrund war.',
        en: 'No window recorded yet. The applications you work in appear here once a window has been in the foreground for a while.',
      },
    },
    none: {
      short: { de: 'keine Fenster', en: 'no windows' },
      text: { de: 'Keine Anwendung an diesem Tag.', en: 'No application on this day.' },
    },
  },
  files: {
    off: {
      de: 'Dateiänderungen werden zurzeit nicht aufgezeichnet.',
      en: 'File changes are not being recorded at the moment.',
    },
    noFolder: {
      de: 'Dateiänderungen werden erst aufgezeichnet, wenn du Ordner auswählst – nur Pfade und Zeitpunkte, nie Inhalte.',
      en: 'File changes are only recorded once you choose folders – paths and times only, never contents.',
    },
    waiting: {
      short: NOTHING_YET,
      text: {
        de: 'Noch keine Dateiänderung heute. Sie erscheint, sobald in einem der gewählten Ordner eine Datei gespeichert wird.',
        en: 'No file change today yet. It appears as soon as a file is saved in one of the chosen folders.',
      },
    },
    none: {
      short: { de: 'keine Änderungen', en: 'no changes' },
      text: { de: 'Keine Dateiänderungen an diesem Tag.', en: 'No file changes on this day.' },
    },
  },
  git: {
    off: { de: 'Git wird zurzeit nicht gelesen.', en: 'Git is not being read at the moment.' },
    noFolder: {
      de: 'Git wird erst gelesen, wenn du Ordner mit deinen Repositorys auswählst. Dann erscheinen hier Commits und Branchwechsel.',
      en: 'Git is only read once you choose the folders with your repositories. Commits and branch switches then appear here.',
    },
    waiting: {
      short: NOTHING_YET,
      text: {
        de: 'Noch kein Commit und kein Branchwechsel heute. Sie erscheinen, sobald du in einem der gewählten Repositorys committest oder den Branch wechselst.',
        en: 'No commit and no branch switch today yet. They appear as soon as you commit or switch branches in one of the chosen repositories.',
      },
    },
    none: {
      short: { de: 'keine Commits', en: 'no commits' },
      text: { de: 'Keine Commits und Branchwechsel an diesem Tag.', en: 'No commits and branch switches on this day.' },
    },
  },
  claude: {
    off: {
      de: 'Claude-Code-Sessions werden zurzeit nicht aufgezeichnet.',
      en: 'Claude Code sessions are not being recorded at the moment.',
    },
    waiting: {
      short: { de: 'noch keine Session', en: 'no session yet' },
      text: {
        de: 'Noch keine Claude-Code-Session heute. Sie erscheint, sobald du Claude Code verwendest.',
        en: 'No Claude Code session today yet. It appears as soon as you use Claude Code.',
      },
    },
    none: {
      short: { de: 'keine Sessions', en: 'no sessions' },
      text: { de: 'Keine Sessions an diesem Tag', en: 'No sessions on this day' },
    },
  },
  wifi: {
    off: {
      de: 'WLANs werden zurzeit nicht aufgezeichnet.',
      en: 'Wi-Fi networks are not being recorded at the moment.',
    },
    waiting: {
      short: { de: 'noch keine Daten', en: 'no data yet' },
      text: {
        de: 'Noch keine WLAN-Daten heute. Sie erscheinen, sobald novlet das WLAN zum ersten Mal abgefragt hat.',
        en: 'No Wi-Fi data today yet. It appears as soon as novlet has checked the Wi-Fi for the first time.',
      },
    },
    none: {
      short: { de: 'keine WLAN-Daten', en: 'no Wi-Fi data' },
      text: { de: 'Für diesen Tag gibt es keine WLAN-Daten.', en: 'There is no Wi-Fi data for this day.' },
    },
  },
};

const TITLE_HINTS: Readonly<Record<'waiting' | 'none', PlainHint>> = {
  waiting: {
    short: NOTHING_YET,
    text: {
      de: 'Noch kein Fenstertitel aufgezeichnet. Die Titel erscheinen mit dem ersten Fenster, das eine Weile im Vordergrund war.',
      en: 'No window title recorded yet. The titles appear with the first window that has been in the foreground for a while.',
    },
  },
  none: {
    short: { de: 'keine Titel', en: 'no titles' },
    text: { de: 'Kein Fenstertitel an diesem Tag.', en: 'No window title on this day.' },
  },
};

/**
 * Says why a source has nothing for the shown day, and where a setting would change that. Without a recording setup, as
 * in the answer of an older main process, the hint claims no reason.
 */
export function emptyHint(
  source: HintSource,
  setup: RecordingSetup | null | undefined,
  context: HintContext,
): EmptyHint {
  if (source === 'notes') return notesHint(context.noteShortcut);
  const isAboutWindows = source === 'windows' || source === 'windowTitles';
  if (isAboutWindows && context.today && setup?.windows === 'unsupported') return unseenWindowsHint(context.platform);
  if (source === 'windowTitles') return windowTitlesHint(setup, context.today);
  return recordedHint(source, setup, context.today);
}

function recordedHint(source: RecordedSource, setup: RecordingSetup | null | undefined, today: boolean): EmptyHint {
  const hints = HINTS[source];
  const state = stateOf(setup?.[source], today);
  if (state === 'noFolder' && hints.noFolder) {
    return {
      state,
      short: t({ de: 'kein Ordner', en: 'no folder' }),
      text: t(hints.noFolder),
      settingsSection: source,
      actionLabel: t({ de: 'Ordner wählen', en: 'Choose folders' }),
    };
  }
  if (state === 'off' || state === 'noFolder') {
    return {
      state: 'off',
      short: t({ de: 'aus', en: 'off' }),
      text: t(hints.off),
      settingsSection: source,
      actionLabel: t({ de: 'In den Einstellungen einschalten', en: 'Switch on in the settings' }),
    };
  }
  return plainHint(state, hints[state]);
}

/** Today none will come. An earlier day may have been spent in a session that tells. */
function unseenWindowsHint(platform: string): EmptyHint {
  return {
    state: 'none',
    short: collectorStateLabel('unsupported'),
    text: collectorStateExplanation('unsupported', platform, 'windows'),
    settingsSection: null,
    actionLabel: null,
  };
}

/** Titles come with the windows: where those are off, that is the reason to name. */
function windowTitlesHint(setup: RecordingSetup | null | undefined, today: boolean): EmptyHint {
  const state = stateOf(setup?.windows, today);
  if (state === 'off' || state === 'noFolder') return recordedHint('windows', setup, today);
  if (setup?.windowTitles === false) {
    return {
      state: 'off',
      short: t({ de: 'ohne Titel', en: 'no titles' }),
      text: t({
        de: 'Fenstertitel werden nicht mitgeschrieben – aufgezeichnet wird nur, welche Anwendung im Vordergrund war.',
        en: 'Window titles are not recorded – only which application was in the foreground.',
      }),
      settingsSection: 'windows',
      actionLabel: t({ de: 'In den Einstellungen ändern', en: 'Change in the settings' }),
    };
  }
  return plainHint(state, TITLE_HINTS[state]);
}

/** Notes are the user's own: an empty day only needs to say how one is made. */
function notesHint(shortcut: string): EmptyHint {
  const text: BilingualText = {
    de: 'Keine Notizen an diesem Tag. Eine Notiz hält in eigenen Worten fest, woran du gerade arbeitest – über „Notiz…“ im Menü von novlet im Infobereich.',
    en: 'No notes on this day. A note keeps in your own words what you are working on – via “Note…” in the novlet menu in the notification area.',
  };
  const textWithShortcut = {
    de: (keys: string) =>
      `Keine Notizen an diesem Tag. Mit ${keys} hältst du jederzeit in eigenen Worten fest, woran du gerade arbeitest.`,
    en: (keys: string) =>
      `No notes on this day. ${keys} lets you note in your own words what you are working on, at any time.`,
  };
  return {
    state: 'none',
    short: t({ de: 'keine Notizen', en: 'no notes' }),
    text: shortcut === '' ? t(text) : tf(textWithShortcut, shortcut),
    settingsSection: null,
    actionLabel: null,
  };
}

function plainHint(state: 'waiting' | 'none', { short, text }: PlainHint): EmptyHint {
  return { state, short: t(short), text: t(text), settingsSection: null, actionLabel: null };
}

function stateOf(setting: RecordingSetup[RecordedSource] | undefined, today: boolean): EmptyHint['state'] {
  if (setting === 'off' || setting === 'noFolder') return setting;
  return setting === 'on' && today ? 'waiting' : 'none';
}
