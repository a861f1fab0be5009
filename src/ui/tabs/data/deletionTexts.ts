import type { DataCount, DeleteScope, DeletionReport } from '../../../shared/bridge/data.js';
import type { MsRange } from '../../../shared/bridge/trackerApi.js';
import { formatCount } from '../../../shared/i18n/formatters.js';
import { type BilingualText, dateTimeFormat, getLanguage, t } from '../../../shared/i18n/texts.js';
import type { Message } from '../../shared/message.js';

const WHERE: Readonly<Record<DeleteScope, BilingualText>> = {
  today: { de: 'des heutigen Tages', en: 'of today' },
  range: { de: 'im gewählten Zeitraum', en: 'in the chosen period' },
  all: { de: 'aus der gesamten Datenbank', en: 'from the whole database' },
};
const ALL_BACKUPS = {
  de: 'Alle täglichen Sicherungen werden ebenfalls gelöscht; gleich danach entsteht eine neue ohne die gelöschten Daten.',
  en: 'All daily backups are deleted as well; a new one without the deleted data is written right after.',
};
const LATER_BACKUPS = {
  de: 'Die täglichen Sicherungen ab dem ersten gelöschten Tag werden ebenfalls gelöscht; gleich danach entsteht eine neue ohne die gelöschten Daten.',
  en: 'The daily backups from the first deleted day on are deleted as well; a new one without the deleted data is written right after.',
};
const READ_MARKS = {
  de: 'Zusätzlich werden die Lesemarken der Claude-Transkripte, der Codex- und der Copilot-Sessions und der Git-Reflogs auf „jetzt“ gesetzt, damit nichts davon erneut eingelesen wird. Auch später gefundene Repositorys beginnen dann bei „jetzt“.',
  en: 'The read marks of the Claude transcripts, the Codex and the Copilot sessions and the git reflogs are also set to “now”, so that none of it is read in again. Repositories found later then start at “now” as well.',
};
const MARKS_SET = {
  de: 'Die Lesemarken stehen jetzt am Ende der Dateien.',
  en: 'The read marks are now at the end of the files.',
};
const MARKS_NOT_SET = {
  de: 'Achtung: die Lesemarken konnten nicht gesetzt werden, der nächste Durchlauf liest die Quellen erneut ein.',
  en: 'Note: the read marks could not be set; the next pass reads the sources in again.',
};
export const STILL_IN_FILE = {
  de: 'Das Gelöschte steht noch in der Datenbankdatei, vermutlich weil ein anderes Programm sie gerade liest. Novlet entfernt es dort, sobald es geht.',
  en: 'What was deleted is still in the database file, probably because another program is reading it. Novlet removes it there as soon as it can.',
};

/** Names all that would go, in paragraphs. */
export function deletionQuestion(
  scope: DeleteScope,
  count: DataCount,
  withNotes: boolean,
  { fromMs, toMs }: Partial<MsRange> = {},
): string {
  const question = {
    de: `${formatCount(count.rows)} Zeilen ${WHERE[scope].de} endgültig löschen?`,
    en: `Permanently delete ${counted(count.rows, 'row', 'rows')} ${WHERE[scope].en}?`,
  };
  const besides = scope === 'all' ? [ALL_BACKUPS, READ_MARKS] : [LATER_BACKUPS];
  const days = scope === 'range' && fromMs !== undefined && toMs !== undefined ? [periodInWords({ fromMs, toMs })] : [];
  return [question, ...days, notesToGo(withNotes, count.notes), ...besides].map(t).join('\n\n');
}

export function deletionOutcome(scope: DeleteScope, report: Omit<DeletionReport, 'info'>): Message {
  const { deletedRows: rows, clearedStateKeys: states, deletedBackups: backups, deletedNotes, seededAtNow } = report;
  const sentences: BilingualText[] = [
    {
      de: `${formatCount(rows)} Zeilen gelöscht, ${formatCount(states)} Zustände und ${counted(backups, 'Sicherung', 'Sicherungen')} entfernt.`,
      en: `${counted(rows, 'row', 'rows')} deleted, ${counted(states, 'state', 'states')} and ${counted(backups, 'backup', 'backups')} removed.`,
    },
  ];
  const notes = countedNotes(deletedNotes);
  if (deletedNotes > 0) sentences.push({ de: `${notes} gelöscht.`, en: `${notes} deleted.` });
  const willComeBack = scope === 'all' && seededAtNow === false;
  if (seededAtNow) sentences.push(MARKS_SET);
  if (willComeBack) sentences.push(MARKS_NOT_SET);
  if (report.isStillInFile) sentences.push(STILL_IN_FILE);
  return { kind: willComeBack || report.isStillInFile ? 'warn' : 'ok', text: sentences.map(t).join(' ') };
}

/** With the month by name: whoever typed day and month in another region's order sees it here. */
function periodInWords({ fromMs, toMs }: MsRange): BilingualText {
  const days = dateTimeFormat({ dateStyle: 'long' }, getLanguage()).formatRange(fromMs, toMs - 1);
  return { de: `Zeitraum: ${days}`, en: `Period: ${days}` };
}

function notesToGo(withNotes: boolean, count: number): BilingualText {
  if (!withNotes) return { de: 'Deine Notizen bleiben erhalten.', en: 'Your notes are kept.' };
  if (count === 0) return { de: 'Notizen gibt es in diesem Bereich keine.', en: 'There are no notes in this range.' };
  const notes = countedNotes(count);
  return { de: `Dazu ${notes}, ebenfalls endgültig.`, en: `And ${notes}, permanently as well.` };
}

function countedNotes(count: number): string {
  return t({ de: counted(count, 'Notiz', 'Notizen'), en: counted(count, 'note', 'notes') });
}

function counted(count: number, one: string, several: string): string {
  return `${formatCount(count)} ${count === 1 ? one : several}`;
}
