import { formatCount } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { BoardSnapshot } from '../../../shared/taskboard/board.js';
import { append, el } from '../../shared/elements.js';
import { decoration, warning } from './pieces.js';

// What the area says about the list as a whole.

const HAS_GAPS = {
  de: 'Einige Sitzungen konnten gerade nicht gelesen werden, etwa weil ihr Ordner gesperrt ist oder sein Laufwerk nicht antwortet. Sie fehlen hier, bis sie wieder lesbar sind.',
  en: 'Some sessions could not be read just now, for example because their folder is locked or its drive does not answer. They are missing here until they can be read.',
};

export function errorBanner(text: string): HTMLElement {
  const banner = el('div', 'banner is-error', text);
  banner.role = 'alert';
  return banner;
}

/** In place of the list while no session is known, else a line above it. */
export function busyView(loading: BoardSnapshot['loading'], isAlone: boolean): HTMLElement {
  const box = el('div', isAlone ? 'card agents-busy' : 'agents-notice');
  box.role = 'status';
  return append(
    box,
    decoration(isAlone ? 'ins-spinner is-large' : 'ins-spinner'),
    el('span', '', busyText(loading, isAlone)),
  );
}

/** What is switched off or cannot be read, so that an empty board is not taken for the whole truth. */
export function gapNotices({ sources, unreadable, hasGaps }: BoardSnapshot): HTMLElement[] {
  const notices = sources
    .filter(({ state }) => state === 'unavailable')
    .map(({ provider }) => {
      const name = provider === 'claude' ? 'Claude Code' : 'Codex';
      return warning(
        t({
          de: `Die Sitzungen von ${name} konnten nicht gelesen werden. Ist ${name} auf diesem Rechner eingerichtet?`,
          en: `The sessions of ${name} could not be read. Is ${name} set up on this computer?`,
        }),
      );
    });
  if (sources.length > 0 && sources.every(({ state }) => state === 'disabled')) {
    const allOff = {
      de: 'Claude Code und Codex sind in den Einstellungen ausgeschaltet. Schalte eine der Quellen ein, um ihre Sitzungen hier zu sehen.',
      en: 'Claude Code and Codex are switched off in the settings. Switch one of the sources on to see its sessions here.',
    };
    notices.push(warning(t(allOff)));
  }
  // No live region: it would be read out with every drawing.
  if (unreadable.length > 0) notices.push(el('p', 'agents-notice', unreadableText(unreadable.length)));
  else if (hasGaps) notices.push(el('p', 'agents-notice', t(HAS_GAPS)));
  return notices;
}

export function noSessionsNotice(lookbackDays: number): HTMLElement {
  const days = formatCount(lookbackDays);
  const text = {
    de: `Keine Sitzungen in den letzten ${days} Tagen. Starte eine Sitzung in Claude Code oder Codex, dann erscheint sie hier.`,
    en: `No sessions in the last ${days} days. Start a session in Claude Code or Codex and it shows up here.`,
  };
  return el('p', 'empty', t(text));
}

export function privacyNote(): HTMLElement {
  const text = {
    de: 'Deine Sitzungen in Claude Code und Codex auf diesem Rechner. Live aus deren Dateien gelesen, nichts davon wird gespeichert oder gesendet.',
    en: 'Your sessions in Claude Code and Codex on this computer. Read live from their files; none of it is stored or sent.',
  };
  return el('p', 'hint agents-privacy', t(text));
}

function busyText(loading: BoardSnapshot['loading'], isAlone: boolean): string {
  if (!loading?.total) return t({ de: 'Deine Sitzungen werden gesucht …', en: 'Looking for your sessions …' });
  const [done, total] = [formatCount(loading.done), formatCount(loading.total)];
  return isAlone
    ? t({
        de: `Deine Sitzungen werden gelesen … ${done} von ${total}`,
        en: `Reading your sessions … ${done} of ${total}`,
      })
    : t({
        de: `Die neuesten Sitzungen sind da, ältere werden noch gelesen … ${done} von ${total}`,
        en: `The newest sessions are here; older ones are still being read … ${done} of ${total}`,
      });
}

function unreadableText(count: number): string {
  if (count === 1) {
    return t({
      de: 'Eine Sitzung konnte gerade nicht gelesen werden, etwa weil ein Virenscanner ihre Datei sperrt. Bis sie wieder lesbar ist, steht sie mit ihrem letzten bekannten Stand da oder fehlt.',
      en: 'One session could not be read just now, for example because a virus scanner locks its file. Until it can be read, it shows its last known state or is missing.',
    });
  }
  return t({
    de: `${formatCount(count)} Sitzungen konnten gerade nicht gelesen werden, etwa weil ein Virenscanner ihre Dateien sperrt. Bis sie wieder lesbar sind, stehen sie mit ihrem letzten bekannten Stand da oder fehlen.`,
    en: `${formatCount(count)} sessions could not be read just now, for example because a virus scanner locks their files. Until they can be read, they show their last known state or are missing.`,
  });
}
