import type { UiUpdateStatus } from '../../shared/bridge/data.js';
import { formatClock } from '../../shared/i18n/formatters.js';
import { t } from '../../shared/i18n/texts.js';

export interface UpdateLine {
  readonly version: string;
  /** Empty while there is nothing to know. */
  readonly state: string;
  readonly tone: 'plain' | 'warn';
}

/** The foot of the rail. A look that the user did not ask for shows only when it finds something or fails. */
export function updateLineText(update: UiUpdateStatus | null, appVersion: string, startedByUser: boolean): UpdateLine {
  return {
    version: `novlet ${update?.currentVersion ?? appVersion}`,
    state: update === null ? '' : lineState(update, startedByUser),
    tone: update?.phase === 'error' ? 'warn' : 'plain',
  };
}

function lineState({ phase, availableVersion, progress }: UiUpdateStatus, startedByUser: boolean): string {
  switch (phase) {
    case 'checking':
      return startedByUser ? t({ de: 'sucht …', en: 'looking …' }) : '';
    case 'up-to-date':
      return startedByUser ? t({ de: 'aktuell', en: 'up to date' }) : '';
    case 'downloading':
      return `${t({ de: 'lädt', en: 'loads' })} ${availableVersion ?? ''} · ${progress ?? 0} %`;
    case 'error':
      return t({ de: 'Update fehlgeschlagen', en: 'Update failed' });
    default:
      return '';
  }
}

/** The last line of the menu. */
export function updateStatusText(update: UiUpdateStatus | null): string {
  if (update === null) return t({ de: 'Wird geladen …', en: 'Loading …' });
  const version = update.availableVersion ?? '';
  const percent = update.progress ?? 0;
  const lastLook = lastLookText(update.lastCheckMs);
  switch (update.phase) {
    case 'unavailable':
      return update.message ?? t({ de: 'Keine Updates.', en: 'No updates.' });
    case 'idle':
      return t({
        de: 'Sucht eine Minute nach dem Start und dann alle vier Stunden nach einer neuen Version.',
        en: 'Looks for a new version one minute after the start and then every four hours.',
      });
    case 'checking':
      return t({ de: 'Sucht nach einer neuen Version …', en: 'Looking for a new version …' });
    case 'up-to-date':
      return t({
        de: `Aktuell${lastLook}. Sucht alle vier Stunden.`,
        en: `Up to date${lastLook}. Looks every four hours.`,
      });
    case 'downloading':
      return t({
        de: `Version ${version} wird geladen … ${percent} %`,
        en: `Downloading version ${version} … ${percent} %`,
      });
    case 'ready':
      return t({
        de: `Version ${version} ist geladen und wird beim nächsten Start installiert.`,
        en: `Version ${version} is downloaded and is installed on the next start.`,
      });
    case 'error':
      return (update.message ?? t(LOOK_FAILED)) + lastLook;
  }
}

const LOOK_FAILED = { de: 'Die Suche nach Updates ist fehlgeschlagen.', en: 'Looking for updates failed.' };

function lastLookText(lastCheckMs: number | null): string {
  if (lastCheckMs === null) return '';
  const time = formatClock(lastCheckMs);
  return t({ de: ` · zuletzt gesucht ${time}`, en: ` · last checked ${time}` });
}

/** What the switch for pre-release versions does, or why it is stuck. */
export function previewHint({ feedOverridden, feed, phase }: UiUpdateStatus): string {
  if (feedOverridden) {
    return t({
      de: `NOVLET_UPDATE_SOURCE ist gesetzt: Updates kommen aus ${feed}.`,
      en: `NOVLET_UPDATE_SOURCE is set: updates come from ${feed}.`,
    });
  }
  if (phase === 'ready') {
    return t({
      de: 'Umschalten geht erst wieder, wenn das geladene Update installiert ist.',
      en: 'Switching is possible again once the downloaded update is installed.',
    });
  }
  return t({
    de: 'Neue Versionen schon vor der allgemeinen Freigabe. Zurück auf die freigegebenen Versionen geht es mit der nächsten Freigabe, die neuer ist als die installierte Version.',
    en: 'New versions before their general release. You get back to the released versions with the next release that is newer than the installed version.',
  });
}

/** Keeps an answer that was long under way from replacing a newer state. */
export class AnswerOrder {
  #asked = 0;
  #shown = 0;

  /** The number of a request that is sent now. */
  ask(): number {
    this.#asked += 1;
    return this.#asked;
  }

  /** Whether the answer to that request may still be shown; if so, it counts as shown. */
  accept(request: number): boolean {
    if (request < this.#shown) return false;
    this.#shown = request;
    return true;
  }

  /** A state is known without asking: whatever was asked before is older. */
  now(): void {
    this.#shown = this.ask();
  }
}
