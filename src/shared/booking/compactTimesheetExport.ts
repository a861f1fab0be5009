import { compareUnits } from '../day/compareText.js';
import { addTo, type Tally } from '../topics/tally.js';
import {
  BEGIN_FIELD,
  type BookingRelation,
  type BookingRow,
  END_FIELD,
  type EntityDescription,
  memberOf,
  relationOf,
} from './bookingRow.js';
import {
  EXPANDED_FIELDS,
  type ExportedRelation,
  TEXT_ALIAS_MARK,
  type TimesheetExportExtras,
  type TimesheetExportFile,
  type TimesheetExportRow,
} from './timesheetExport.js';

export interface CompactedExport {
  readonly file: TimesheetExportFile;
  /** What the file could not take up, for a person. */
  readonly warnings: readonly string[];
}

const DESCRIPTION_FIELD = 'APP_Description';
const LOCATION_FIELD = 'APP_Location';

const TIME = /^(\d{4})-(\d{2}-\d{2})T(\d{2}:\d{2})(?::(\d{2}))?/;

/** Writes bookings as compactly as `expandTimesheetExport` reads them. Throws when there is nothing to write. */
export function compactTimesheetExport(entity: EntityDescription, rows: readonly BookingRow[]): CompactedExport {
  const textAliases = aliasTexts(rows);
  const shortText = (text: string) => {
    const alias = textAliases.get(text);
    return alias === undefined ? text : TEXT_ALIAS_MARK + alias;
  };
  const { constants, varying } = splitByVariation(entity, rows);
  const warnings =
    varying.length === 0 ? [] : [`varying members the format has no column for, left out: ${varying.join(', ')}`];

  const projects = new RelationAliases('P');
  const tasks = new RelationAliases('T');
  const written: TimesheetExportRow[] = [];
  let year: string | undefined;
  for (const row of rows.toSorted((a, b) => compareUnits(textOf(a, BEGIN_FIELD), textOf(b, BEGIN_FIELD)))) {
    const description = textOf(row, DESCRIPTION_FIELD);
    const warn = (problem: string) => warnings.push(`${textOf(row, BEGIN_FIELD)} "${description}": ${problem}`);
    const times = timesOf(row, year);
    if (typeof times === 'string') {
      warn(times);
      continue;
    }
    year = times.year;
    if (times.hasSeconds) warn('seconds cut off');
    const project = relationOf(memberOf(row, 'APP_Project'));
    if (project === null) {
      warn('no project, left out');
      continue;
    }
    const task = relationOf(memberOf(row, 'APP_Task'));
    const columns = [
      times.date,
      times.begin,
      times.end,
      projects.aliasOf(project),
      task === null ? null : tasks.aliasOf(task),
      shortText(description),
    ] as const;
    const extras = extrasOf(row, shortText);
    written.push(Object.keys(extras).length === 0 ? columns : [...columns, extras]);
  }
  if (year === undefined) throw new Error('no booking could be exported');
  const texts = Object.fromEntries([...textAliases].map(([text, alias]) => [alias, text]));
  return {
    file: {
      entity,
      year: Number(year),
      constants,
      projects: projects.toRecord(),
      tasks: tasks.toRecord(),
      texts,
      rows: written,
    },
    warnings,
  };
}

/** The short names of the projects or of the tasks, in the order of their first use. */
class RelationAliases {
  readonly #known = new Map<string, { readonly alias: string; readonly name: string }>();

  constructor(private readonly prefix: string) {}

  aliasOf({ objectUuid, displayValue }: BookingRelation): string {
    const known = this.#known.get(objectUuid);
    const alias = known?.alias ?? `${this.prefix}${this.#known.size + 1}`;
    // The uuid stands in until a booking brings the name.
    if (known === undefined || known.name === objectUuid) {
      this.#known.set(objectUuid, { alias, name: typeof displayValue === 'string' ? displayValue : objectUuid });
    }
    return alias;
  }

  toRecord(): Record<string, ExportedRelation> {
    return Object.fromEntries([...this.#known].map(([uuid, { alias, name }]) => [alias, [uuid, name]]));
  }
}

/** The aliases of the texts that are used more than once, or that would read as an alias themselves. */
function aliasTexts(rows: readonly BookingRow[]): Map<string, string> {
  const uses: Tally = new Map();
  for (const row of rows) {
    for (const text of [textOf(row, DESCRIPTION_FIELD), textOf(row, LOCATION_FIELD)]) {
      if (text !== '') addTo(uses, text, text.startsWith(TEXT_ALIAS_MARK) ? 2 : 1);
    }
  }
  const aliased = [...uses].filter(([, count]) => count > 1);
  return new Map(aliased.map(([text], i) => [text, `t${i + 1}`]));
}

/** The members without a column: those that are the same in all bookings, and those the file cannot hold. */
function splitByVariation({ properties }: EntityDescription, rows: readonly BookingRow[]) {
  const constants: [name: string, value: unknown][] = [];
  const varying: string[] = [];
  for (const { name, isCalculated, isReadOnly, isPrimaryKey } of properties) {
    if (isCalculated || isReadOnly || isPrimaryKey || EXPANDED_FIELDS.has(name)) continue;
    if (!rows.some((row) => Object.hasOwn(row, name))) continue;
    const values = rows.map((row) => memberOf(row, name) ?? null);
    if (new Set(values.map((value) => JSON.stringify(value))).size === 1) constants.push([name, values[0]]);
    else varying.push(name);
  }
  return { constants: Object.fromEntries(constants), varying };
}

function extrasOf(row: BookingRow, shortText: (text: string) => string): TimesheetExportExtras {
  const location = textOf(row, LOCATION_FIELD);
  const rate = memberOf(row, 'APP_HourlyRate');
  const capitalizable = memberOf(row, 'USR_CapitalizableCosts');
  return {
    ...(location !== '' && { loc: shortText(location) }),
    ...(memberOf(row, 'APP_NoBilling') === true && { nb: true }),
    ...((typeof rate === 'number' || (typeof rate === 'string' && rate !== '')) && { hr: rate }),
    ...(typeof capitalizable === 'boolean' && { cc: capitalizable }),
  };
}

/** The columns for the time of a booking, or why the file cannot hold it. */
function timesOf(row: BookingRow, fileYear: string | undefined) {
  const begin = TIME.exec(textOf(row, BEGIN_FIELD));
  const end = TIME.exec(textOf(row, END_FIELD));
  if (begin === null || end === null) return 'no begin or end, left out';
  const [, year = '', date = '', beginTime = '', beginSeconds = '00'] = begin;
  const [, endYear, endDate, endTime = '', endSeconds = '00'] = end;
  if (year !== endYear || date !== endDate) return 'runs across midnight, left out';
  if (fileYear !== undefined && year !== fileYear) return `another year than ${fileYear}, left out`;
  return { year, date, begin: beginTime, end: endTime, hasSeconds: beginSeconds !== '00' || endSeconds !== '00' };
}

function textOf(row: BookingRow, name: string): string {
  const value = memberOf(row, name);
  return typeof value === 'string' ? value : '';
}
