import { t, tf } from '../../../shared/i18n/texts.js';
import type { Message } from '../../shared/message.js';
import type { ShownIssue } from './fieldIssues.js';
import { GLOBAL_SECTIONS, hostName, LOCAL, type Section, sectionName, sectionsOf } from './sections.js';
import type { WorkingCopy } from './workingCopy.js';

export interface BarState {
  readonly copy: WorkingCopy;
  readonly isDirty: boolean;
  readonly isSaving: boolean;
  readonly message: Message | null;
  /** The first refusal that the shown card holds. */
  readonly shownIssue: ShownIssue | null;
}

export interface BarStatus {
  readonly kind: Message['kind'] | 'quiet';
  readonly text: string;
}

export const SAVING = { de: 'Wird gespeichert…', en: 'Saving…' };

/** What the save bar says. */
export function describeBar({ copy, isDirty, isSaving, message, shownIssue }: BarState): BarStatus {
  if (isSaving) return { kind: 'quiet', text: t(SAVING) };
  if (copy.issues.length > 0) return { kind: 'error', text: refusalText(copy, shownIssue) };
  if (message !== null) return message;
  if (isDirty) return { kind: 'warn', text: `${changesText(copy)} ${t(RESTARTS)}` };
  return { kind: 'quiet', text: t({ de: 'Alles gespeichert.', en: 'Everything saved.' }) };
}

function refusalText(copy: WorkingCopy, shown: ShownIssue | null): string {
  const count = copy.issues.length;
  if (shown)
    return count === 1 ? tf(REFUSED_FIELD, shown.label, shown.message) : tf(REFUSED_FIELDS, count, shown.label);
  const place = copy.firstIssuePlace;
  if (place) return tf(REFUSED_IN, count, sectionName(place.section));
  return `${t({ de: 'Nichts gespeichert', en: 'Nothing saved' })}: ${copy.issues[0]?.message}`;
}

function changesText(copy: WorkingCopy): string {
  const changed = (machine: string, sections: readonly Section[]) =>
    sections.filter((section) => copy.isChanged({ machine, section })).map(sectionName);
  const onMachine = (machine: string, name: string) => {
    const names = changed(machine, sectionsOf(machine));
    return names.length === 0 ? [] : [{ count: names.length, text: tf(ON_MACHINE, listed(names), name) }];
  };
  const parts = [
    ...onMachine(LOCAL, t({ de: 'diesem Rechner', en: 'this computer' })),
    ...copy.config.remote.hosts.flatMap((host) =>
      copy.isSavedHost(host.id) ? onMachine(host.id, hostName(host)) : [{ count: 1, text: tf(NEW, hostName(host)) }],
    ),
    ...changed(LOCAL, GLOBAL_SECTIONS).map((text) => ({ count: 1, text })),
  ];
  if (parts.length === 0) return t({ de: 'Nicht gespeicherte Änderungen.', en: 'Unsaved changes.' });
  const count = parts.reduce((sum, part) => sum + part.count, 0);
  return tf(CHANGES, count, parts.map(({ text }) => text).join(', '));
}

function listed(names: readonly string[]): string {
  if (names.length === 1) return names.join();
  return `${names.slice(0, -1).join(', ')} ${t({ de: 'und', en: 'and' })} ${names.at(-1)}`;
}

const RESTARTS = { de: 'Speichern startet die betroffenen Quellen neu.', en: 'Saving restarts the affected sources.' };

const CHANGES = {
  de: (count: number, what: string) =>
    count === 1 ? `Eine nicht gespeicherte Änderung: ${what}.` : `${count} nicht gespeicherte Änderungen: ${what}.`,
  en: (count: number, what: string) =>
    count === 1 ? `One unsaved change: ${what}.` : `${count} unsaved changes: ${what}.`,
};

const ON_MACHINE = {
  de: (areas: string, machine: string) => `${areas} auf ${machine}`,
  en: (areas: string, machine: string) => `${areas} on ${machine}`,
};

const NEW = { de: (name: string) => `${name} (neu)`, en: (name: string) => `${name} (new)` };

const REFUSED_FIELD = {
  de: (label: string, message: string) => `Nichts gespeichert. „${label}“: ${message}`,
  en: (label: string, message: string) => `Nothing saved. “${label}”: ${message}`,
};

const REFUSED_FIELDS = {
  de: (count: number, label: string) => `Nichts gespeichert: ${count} Werte passen nicht, zuerst „${label}“.`,
  en: (count: number, label: string) => `Nothing saved: ${count} values do not fit, first “${label}”.`,
};

const REFUSED_IN = {
  de: (count: number, area: string) =>
    `Nichts gespeichert: ${count === 1 ? 'ein Wert passt' : `${count} Werte passen`} nicht, zuerst in „${area}“.`,
  en: (count: number, area: string) =>
    `Nothing saved: ${count === 1 ? 'one value does' : `${count} values do`} not fit, first in “${area}”.`,
};
