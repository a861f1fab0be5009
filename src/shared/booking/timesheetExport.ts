import { BEGIN_FIELD, type BookingRelation, type BookingRow, END_FIELD, type EntityDescription } from './bookingRow.js';

/** One user's bookings of a year in a file that names every project, task and repeated text once. */
export interface TimesheetExportFile {
  readonly entity: EntityDescription;
  readonly year: number;
  /** The members that are the same in every booking. */
  readonly constants?: Readonly<Record<string, unknown>>;
  readonly projects: Readonly<Record<string, ExportedRelation>>;
  readonly tasks?: Readonly<Record<string, ExportedRelation>>;
  readonly texts?: Readonly<Record<string, string>>;
  readonly rows: readonly TimesheetExportRow[];
}

export type ExportedRelation = readonly [uuid: string, displayValue: string];

/** Date and times such as `10-09` and `11:30`; the description is a text or `@` and the alias of one. */
export type TimesheetExportRow = readonly [
  date: string,
  begin: string,
  end: string,
  project: string,
  task: string | null,
  description: string,
  extras?: TimesheetExportExtras,
];

export interface TimesheetExportExtras {
  /** The location, a text like the description. */
  readonly loc?: string | null;
  /** Not billable. */
  readonly nb?: true;
  /** The hourly rate. */
  readonly hr?: number | string;
  /** Capitalizable costs. */
  readonly cc?: boolean;
}

/** Marks the alias of a text. */
export const TEXT_ALIAS_MARK = '@';

/** The members that the file has columns for. Every other one has to be the same in all bookings. */
export const EXPANDED_FIELDS: ReadonlySet<string> = new Set([
  BEGIN_FIELD,
  END_FIELD,
  'APP_Project',
  'APP_Task',
  'APP_Description',
  'APP_Location',
  'APP_NoBilling',
  'APP_HourlyRate',
  'USR_CapitalizableCosts',
]);

/** The bookings of the file as the calendar's server returns them. Throws for an alias that the file does not define. */
export function expandTimesheetExport(file: TimesheetExportFile): BookingRow[] {
  const { year, constants } = file;
  const projects = relationsByAlias(file.projects);
  const tasks = relationsByAlias(file.tasks);
  const texts = new Map(Object.entries(file.texts ?? {}));
  const resolveText = (text: string) =>
    text.startsWith(TEXT_ALIAS_MARK)
      ? known(texts.get(text.slice(TEXT_ALIAS_MARK.length)), `unknown text alias ${text}`)
      : text;

  return file.rows.map(([date, begin, end, project, task, description, extras], i) => ({
    ...constants,
    [BEGIN_FIELD]: `${year}-${date}T${begin}:00`,
    [END_FIELD]: `${year}-${date}T${end}:00`,
    APP_Project: known(projects.get(project), `row ${i}: unknown project ${project}`),
    APP_Task: task === null ? null : known(tasks.get(task), `row ${i}: unknown task ${task}`),
    APP_Description: resolveText(description),
    APP_Location: typeof extras?.loc === 'string' ? resolveText(extras.loc) : null,
    APP_NoBilling: extras?.nb ?? false,
    APP_HourlyRate: extras?.hr ?? null,
    USR_CapitalizableCosts: extras?.cc ?? null,
  }));
}

/** A map, because every plain object also knows names such as "constructor". */
function relationsByAlias(relations: TimesheetExportFile['tasks'] = {}): Map<string, BookingRelation> {
  return new Map(
    Object.entries(relations).map(([alias, [objectUuid, displayValue]]) => [alias, { objectUuid, displayValue }]),
  );
}

function known<T>(value: T | undefined, problem: string): T {
  if (value === undefined) throw new Error(problem);
  return value;
}
