import type { UiDataInfo } from '../../../shared/bridge/data.js';
import { formatBytes, formatCount, formatDateTime, signalLabel } from '../../../shared/i18n/formatters.js';
import { type BilingualText, t, tf } from '../../../shared/i18n/texts.js';
import { append, breakableEl, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { DAYS } from '../../shared/retentionText.js';

const EXPIRY = {
  de: (days: string) => `Signale, die älter als ${days} sind, werden täglich gelöscht.`,
  en: (days: string) => `Signals older than ${days} are deleted daily.`,
};
const BACKUPS = {
  de: 'Einmal täglich wird eine geprüfte Kopie der Datenbank in den Sicherungsordner geschrieben; die sieben neuesten bleiben liegen. Wer Daten löscht, löscht die Sicherungen, die sie enthalten, mit. Zurückkopieren ist Handarbeit: Novlet beenden, signals.sqlite ersetzen. Ist die Datenbank beim Start beschädigt, wird sie in einen Ordner „corrupt-<Zeitpunkt>“ verschoben und neu aufgebaut – nichts wird gelöscht.',
  en: 'Once a day, a verified copy of the database is written to the backup folder; the seven newest are kept. Deleting data deletes the backups that contain it as well. Restoring is manual: quit Novlet, replace signals.sqlite. If the database is damaged at start-up, it is moved to a folder “corrupt-<time>” and rebuilt – nothing is deleted.',
};

/** The content of the card about the database. */
export function buildDatabaseFacts(info: UiDataInfo): HTMLElement[] {
  const facts = listFacts(info).flatMap(([label, value]) => [
    el('dt', '', t(label)),
    breakableEl('dd', 'is-selectable', value),
  ]);
  const chips = countedTypes(info).map(([type, count]) =>
    append(el('span', 'chip'), signalLabel(type), el('b', '', formatCount(count))),
  );
  const open = keyedButton('btn', t({ de: 'Datenordner öffnen', en: 'Open data folder' }), 'data-folder', () => {
    tracker.openDataFolder().catch(() => {
      // The path stands above the button.
    });
  });
  return [
    el('h2', '', t({ de: 'Datenbank', en: 'Database' })),
    append(el('dl', 'facts'), ...facts),
    append(el('div', 'actions'), open),
    el('h3', '', t({ de: 'Zeilen je Typ', en: 'Rows per type' })),
    chips.length > 0
      ? append(el('div', 'chips'), ...chips)
      : el('p', 'hint', t({ de: 'Die Datenbank ist leer.', en: 'The database is empty.' })),
    el('p', 'hint', tf(EXPIRY, tf(DAYS, info.retentionDays))),
    el('p', 'hint', t(BACKUPS)),
  ];
}

/** The types that have rows, largest first. */
export function countedTypes({ countsByType }: UiDataInfo): (readonly [type: string, count: number])[] {
  return Object.entries(countsByType)
    .filter(([, count]) => count > 0)
    .sort(([, a], [, b]) => b - a);
}

function listFacts(info: UiDataInfo): (readonly [label: BilingualText, value: string])[] {
  const backup = info.latestBackup;
  return [
    [{ de: 'Datei', en: 'File' }, info.databasePath],
    [{ de: 'Größe', en: 'Size' }, `${formatBytes(info.databaseBytes)} (+ ${formatBytes(info.walBytes)} WAL)`],
    [{ de: 'Journal', en: 'Journal' }, info.journalMode || '–'],
    [{ de: 'Zeilen', en: 'Rows' }, formatCount(info.totalRows)],
    [{ de: 'Älteste Zeile', en: 'Oldest row' }, formatDateTime(info.oldestMs)],
    [{ de: 'Neueste Zeile', en: 'Newest row' }, formatDateTime(info.newestMs)],
    [{ de: 'Aufbewahrung', en: 'Retention' }, tf(DAYS, info.retentionDays)],
    [{ de: 'Zustände (kv)', en: 'States (kv)' }, formatCount(info.stateKeys)],
    [
      { de: 'Letzte Sicherung', en: 'Latest backup' },
      backup ? `${backup.dayKey} (${formatBytes(backup.bytes)})` : t({ de: 'keine', en: 'none' }),
    ],
    [{ de: 'Sicherungen', en: 'Backups' }, info.backupsPath],
  ];
}
