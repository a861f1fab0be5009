import type { ProposedBlock } from '../bridge/assistant.js';
import { dayKeyOf } from '../i18n/formatters.js';
import type { Language } from '../i18n/texts.js';
import { toTimeInputValue } from '../notes/noteTimes.js';
import { hoursAndMinutes } from './dayClock.js';

const HEADERS = {
  de: ['Tag', 'Von', 'Bis', 'Dauer', 'Ziel', 'Beschreibung', 'Sicher (%)'],
  en: ['Day', 'From', 'To', 'Duration', 'Target', 'Description', 'Sure (%)'],
};

/** A proposal for a spreadsheet, one row per block. */
export function proposalCsv(blocks: readonly ProposedBlock[], language: Language): string {
  const separator = csvSeparator(language);
  const rows = blocks.map(({ beginMs, endMs, target, description, confidence }) => [
    dayKeyOf(beginMs),
    toTimeInputValue(beginMs),
    toTimeInputValue(endMs),
    hoursAndMinutes(endMs - beginMs),
    defused(target ?? ''),
    defused(description),
    String(Math.round(confidence * 100)),
  ]);
  return [HEADERS[language], ...rows]
    .map((row) => `${row.map((value) => csvField(value, separator)).join(separator)}\r\n`)
    .join('');
}

export function csvSeparator(language: Language): string {
  return language === 'de' ? ';' : ',';
}

export function csvField(value: string, separator: string): string {
  return value.includes(separator) || /["\r\n]/.test(value) ? `"${value.replaceAll('"', '""')}"` : value;
}

/** A spreadsheet would run a model's text that looks like a formula. Pasted, a tab or a line end begins a cell. */
function defused(text: string): string {
  return text.replace(/^(?=[\t\r])|(?<=^|[\t\r\n])(?=[=+\-@])/g, "'");
}
