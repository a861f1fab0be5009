import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BookingRow, EntityDescription } from '../../../src/shared/booking/bookingRow.js';
import { compactTimesheetExport } from '../../../src/shared/booking/compactTimesheetExport.js';
import { expandTimesheetExport, type TimesheetExportFile } from '../../../src/shared/booking/timesheetExport.js';

const ENTITY: EntityDescription = {
  name: 'Booking',
  primaryKeyName: 'id',
  displayPropertyName: 'APP_Description',
  properties: [
    { name: 'id', dataType: 'String', isPrimaryKey: true },
    { name: 'APP_UserDetail', dataType: 'Relation' },
    { name: 'colour', dataType: 'String' },
    { name: 'APP_Description', dataType: 'String' },
  ],
};

const OWNER = { objectUuid: 'kim', displayValue: 'Kim' };

/** A booking as the calendar's server returns it, for times such as `2026-10-09 09:00-10:00`. */
function booking(times: string, fields: BookingRow = {}): BookingRow {
  const [date = '', begin = '', end = ''] = times.split(/[ ]|(?<=:\d\d)-/);
  return {
    APP_UserDetail: OWNER,
    APP_BeginTime: `${date}T${begin}:00`,
    APP_EndTime: `${date}T${end}:00`,
    APP_Project: { objectUuid: 'p', displayValue: 'Harbor' },
    APP_Task: null,
    APP_Description: '',
    APP_Location: null,
    APP_NoBilling: false,
    APP_HourlyRate: null,
    USR_CapitalizableCosts: null,
    ...fields,
  };
}

/** The file after it was written to disk and read again. */
function written(rows: readonly BookingRow[]): TimesheetExportFile {
  return JSON.parse(JSON.stringify(compactTimesheetExport(ENTITY, rows).file));
}

test('what is written reads back the same', () => {
  const rows = [
    booking('2026-10-09 09:00-10:00', { APP_Description: '@home', APP_Location: 'Pier 7' }),
    booking('2026-10-09 10:00-11:30', {
      APP_Description: 'Pier 7',
      APP_Task: { objectUuid: 't', displayValue: 'Crane' },
    }),
    booking('2026-10-10 08:00-09:00', { APP_NoBilling: true, APP_HourlyRate: 80, USR_CapitalizableCosts: false }),
  ];
  const file = written(rows);
  assert.deepEqual(expandTimesheetExport(file), rows);
  assert.deepEqual(file.texts, { t1: '@home', t2: 'Pier 7' });
  assert.deepEqual(file.rows[0], ['10-09', '09:00', '10:00', 'P1', null, '@t1', { loc: '@t2' }]);
});

test('a project is called what a later booking calls it when the first one has no name for it', () => {
  const rows = [
    booking('2026-10-09 09:00-10:00', { APP_Project: { objectUuid: 'p' } }),
    booking('2026-10-09 10:00-11:00'),
    booking('2026-10-09 11:00-12:00', { APP_Project: { objectUuid: 'p', displayValue: 'Other' } }),
  ];
  assert.deepEqual(written(rows).projects, { P1: ['p', 'Harbor'] });
});

test('what the file cannot hold is left out with a warning', () => {
  const { file, warnings } = compactTimesheetExport(ENTITY, [
    booking('2027-01-02 09:00-10:00', { APP_Description: 'late' }),
    booking('2026-10-09 23:30-23:59', { APP_EndTime: '2026-10-10T00:30:00' }),
    booking('2026-10-09 09:00-10:00', { APP_EndTime: '2026-10-09T10:00:30.5', colour: 'red' }),
    booking('2026-10-09 10:00-11:00', { APP_Project: null }),
    booking('2026-10-09 11:00-12:00', { APP_EndTime: null }),
  ]);
  assert.deepEqual(file.rows, [['10-09', '09:00', '10:00', 'P1', null, '']]);
  assert.deepEqual(warnings, [
    'varying members the format has no column for, left out: colour',
    '2026-10-09T09:00:00 "": seconds cut off',
    '2026-10-09T10:00:00 "": no project, left out',
    '2026-10-09T11:00:00 "": no begin or end, left out',
    '2026-10-09T23:30:00 "": runs across midnight, left out',
    '2027-01-02T09:00:00 "late": another year than 2026, left out',
  ]);
  assert.throws(() => compactTimesheetExport(ENTITY, [{}]), /^Error: no booking could be exported$/);
});

test('an alias that the file does not define fails, whatever it is called', () => {
  const read = (...[project, task, text]: [string, string | null, string]) => {
    const projects = { P1: ['p', 'Harbor'] } as const;
    const rows = [
      ['10-09', '09:00', '10:00', 'P1', null, ''],
      ['10-09', '10:00', '11:00', project, task, text],
    ] as const;
    return () => expandTimesheetExport({ entity: ENTITY, year: 2026, projects, rows });
  };
  assert.throws(read('constructor', null, ''), /^Error: row 1: unknown project constructor$/);
  assert.throws(read('P1', 'T1', ''), /^Error: row 1: unknown task T1$/);
  assert.throws(read('P1', null, '@toString'), /^Error: unknown text alias @toString$/);
});
