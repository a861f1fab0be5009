import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BookingRow, EntityDescription, PropertyDescription } from '../../../src/shared/booking/bookingRow.js';
import { type DerivationOptions, deriveBookingTemplates } from '../../../src/shared/booking/bookingTemplates.js';

const PROPERTIES: PropertyDescription[] = [
  { name: 'id', dataType: 'String' },
  { name: 'sum', dataType: 'Number', isCalculated: true },
  { name: 'APP_BeginTime', dataType: 'DateTime' },
  { name: 'APP_EndTime', dataType: 'DateTime' },
  { name: 'APP_UserDetail', dataType: 'Relation' },
  { name: 'approved', dataType: 'DateTime' },
  { name: 'project', dataType: 'Relation', isRequired: true },
  { name: 'task', dataType: 'Relation' },
  { name: 'text', dataType: 'String' },
  { name: 'travel', dataType: 'Boolean' },
  { name: 'country', dataType: 'String' },
  { name: 'constructor', dataType: 'Relation' },
];
const ENTITY: EntityDescription = {
  name: 'Booking',
  primaryKeyName: 'id',
  displayPropertyName: 'text',
  properties: PROPERTIES,
};

/** A booking of an hour on a day of March. */
function booking(day: number, project: string, task: string | null, fields: BookingRow = {}): BookingRow {
  const date = `2026-03-${String(day).padStart(2, '0')}`;
  return {
    id: `${date} ${project}`,
    APP_BeginTime: `${date}T09:00:00`,
    APP_EndTime: `${date}T10:00:00`,
    APP_UserDetail: { objectUuid: 'kim' },
    project: { objectUuid: project, displayValue: `Project ${project}` },
    task: task === null ? null : { objectUuid: task, displayValue: `Task ${task}` },
    text: 'Work',
    travel: false,
    country: 'AT',
    ...fields,
  };
}

function derive(rows: readonly BookingRow[], options?: DerivationOptions) {
  return deriveBookingTemplates(ENTITY, rows, options);
}

function rolesOf(rows: readonly BookingRow[], options?: DerivationOptions): Record<string, string> {
  return Object.fromEntries(derive(rows, options).fields.map(({ name, role, reason }) => [name, `${role}: ${reason}`]));
}

test('what a member is for shows in the bookings', () => {
  const rows = [
    booking(2, 'a', 't1'),
    booking(3, 'b', null, { travel: true }),
    { ...booking(4, 'c', null), APP_EndTime: '' },
  ];
  assert.deepEqual(rolesOf(rows), {
    id: 'ausgeschlossen: Primärschlüssel',
    sum: 'ausgeschlossen: berechnet oder schreibgeschützt',
    APP_BeginTime: 'zeit: Beginn/Ende der Buchung',
    APP_EndTime: 'zeit: Beginn/Ende der Buchung',
    APP_UserDetail: 'benutzer: Besitzer der Buchung',
    approved: 'ausgeschlossen: weiteres Zeitfeld',
    project: 'unterscheidung: Relation mit mehreren Werten',
    task: 'unterscheidung: Relation mit mehreren Werten',
    text: 'text: Freitext (Anzeigeeigenschaft)',
    travel: 'merkmal: 2 verschiedene Werte',
    country: 'konstante: in allen Buchungen gleich',
    constructor: 'ausgeschlossen: in keiner Buchung geladen',
  });
  assert.deepEqual(derive(rows).constants, { country: 'AT' });
});

test('configured members replace what the data say', () => {
  const rows = [booking(2, 'a', 't1'), booking(3, 'b', null)];
  const roles = rolesOf(rows, { discriminators: ['country', 'constructor', 'no member'] });
  assert.equal(roles['country'], 'unterscheidung: konfiguriert');
  assert.equal(roles['project'], 'merkmal: Relation, nicht konfiguriert');
  assert.equal(roles['constructor'], 'ausgeschlossen: in keiner Buchung geladen');
});

test('a member with many values is free text, one with few a detail', () => {
  const countries = (count: number) =>
    rolesOf(Array.from({ length: count }, (_, i) => booking(i + 1, 'a', null, { country: ` ${i}` })))['country'];
  assert.equal(countries(12), 'merkmal: 12 verschiedene Werte');
  assert.equal(countries(13), 'ausgeschlossen: Freitext, 13 verschiedene Werte');
});

test('bookings with the same values make a template, the ones in use first', () => {
  const rows = [
    booking(1, 'old', null, { text: 'First' }),
    booking(2, 'old', null, { text: 'Second' }),
    booking(3, 'old', null, { text: 'Second', project: { objectUuid: 'old', displayValue: 'Renamed' } }),
    booking(31, 'new', 't1', { text: ' ' }),
    booking(3, 'new', 't1', { text: '', project: { objectUuid: 'new' } }),
    booking(31, 'new', 't2'),
  ];
  const { rowCount, discriminators, templates } = derive(rows, { halfLifeDays: 1 });
  assert.deepEqual([rowCount, discriminators], [6, ['project', 'task']]);
  assert.deepEqual(
    templates.map(({ key, label, count }) => [key, label, count]),
    [
      ['["new","t1"]', 'Project new · Task t1', 2],
      ['["new","t2"]', 'Project new · Task t2', 1],
      ['["old",null]', 'Renamed · –', 3],
    ],
  );
  assert.deepEqual(
    templates.map(({ texts }) => texts.map(({ value, count }) => `${value} ${count}`)),
    [[], ['Work 1'], ['Second 2', 'First 1']],
  );
});

test('a booking one half-life ago counts half', () => {
  const zones = { APP_BeginTime: '2026-03-01T09:00:00Z', APP_EndTime: '2026-03-01T10:00:00+00:00' };
  const later = { APP_BeginTime: Date.UTC(2026, 2, 29, 11), APP_EndTime: Date.UTC(2026, 2, 29, 10) };
  const [template] = derive([booking(1, 'a', null, zones), booking(1, 'a', null, later)]).templates;
  assert.deepEqual([template?.score, template?.totalMs, template?.key], [1.5, 3_600_000, '[]']);
});

test('a task that only one project demands is a requirement of that project', () => {
  const rows = [
    booking(2, 'a', 't1'),
    booking(3, 'a', 't2'),
    booking(4, 'b', null),
    booking(5, 'a', null),
    booking(6, 'a', 't1'),
  ];
  assert.deepEqual(derive(rows).requirements, [
    {
      field: 'task',
      byField: 'project',
      values: [
        { value: 'a', label: 'Project a', rows: 4, filledShare: 0.75 },
        { value: 'b', label: 'Project b', rows: 1, filledShare: 0 },
      ],
    },
  ]);
});
