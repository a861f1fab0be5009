import {
  BEGIN_FIELD,
  type BookingRow,
  type BookingValue,
  bookedValue,
  END_FIELD,
  type EntityDescription,
  type PropertyDescription,
  type TimeFields,
} from './bookingRow.js';

/**
 * What a member is for the bookings: left out, the time, the owner, the free text, a part of the template's key, the
 * same in all bookings, or a detail that varies inside a template.
 */
export type FieldRole = 'ausgeschlossen' | 'zeit' | 'benutzer' | 'text' | 'unterscheidung' | 'konstante' | 'merkmal';

export interface FieldProfile {
  readonly name: string;
  readonly role: FieldRole;
  /** Why it has the role, for a person. */
  readonly reason: string;
  readonly dataType: string;
  readonly isRelation: boolean;
  readonly isRequired: boolean;
  /** The bookings that carry the member. */
  readonly rows: number;
  /** Their different values; null is one. */
  readonly distinct: number;
  /** The share of them that leaves it empty. */
  readonly nullShare: number;
  readonly label?: string;
  readonly relatedEntity?: string;
  /** The value of a `konstante`. */
  readonly constant?: BookingValue;
}

export interface FieldOptions extends TimeFields {
  readonly ownerField?: string;
  /** The member with the free text; null for none. The display member unless given, if that is a text. */
  readonly textField?: string | null;
  /** The members that tell bookings apart, where the data would mislead. */
  readonly discriminators?: readonly string[];
  /** How many values a varying member may have before it counts as free text. */
  readonly maxModifierValues?: number;
}

interface FieldValues {
  readonly rows: number;
  readonly nulls: number;
  readonly distinct: ReadonlySet<BookingValue>;
}

/** Every tenant books with members of its own: what each one is for shows in the bookings. */
export function profileFields(
  entity: EntityDescription,
  rows: readonly BookingRow[],
  options: FieldOptions,
): FieldProfile[] {
  return entity.properties.map((property) => {
    const { name, dataType, isRequired = false, label, relatedEntity } = property;
    const values = collectValues(rows, name);
    const [role, reason] = roleOf(property, values, entity, options);
    return {
      name,
      role,
      reason,
      dataType,
      isRelation: pointsToRecord(property),
      isRequired,
      rows: values.rows,
      distinct: values.distinct.size,
      nullShare: values.rows === 0 ? 0 : values.nulls / values.rows,
      ...(label !== undefined && { label }),
      ...(relatedEntity !== undefined && { relatedEntity }),
      ...(role === 'konstante' && { constant: [...values.distinct][0] ?? null }),
    };
  });
}

export function textFieldOf(
  { displayPropertyName, properties }: EntityDescription,
  { textField }: FieldOptions,
): string | null {
  if (textField !== undefined) return textField;
  const display = properties.find(({ name }) => name === displayPropertyName);
  return display?.dataType === 'String' ? display.name : null;
}

function collectValues(rows: readonly BookingRow[], name: string): FieldValues {
  const values = rows.filter((row) => Object.hasOwn(row, name)).map((row) => bookedValue(row, name));
  return {
    rows: values.length,
    nulls: values.filter((value) => value === null).length,
    distinct: new Set(values),
  };
}

/** The first rule that fits decides. */
function roleOf(
  property: PropertyDescription,
  { rows, distinct }: FieldValues,
  entity: EntityDescription,
  options: FieldOptions,
): [FieldRole, string] {
  const { name } = property;
  const { beginField = BEGIN_FIELD, endField = END_FIELD, ownerField = 'APP_UserDetail', discriminators } = options;
  if (property.isPrimaryKey || name === entity.primaryKeyName) return ['ausgeschlossen', 'Primärschlüssel'];
  if (property.isCalculated || property.isReadOnly) return ['ausgeschlossen', 'berechnet oder schreibgeschützt'];
  if (property.isBlob) return ['ausgeschlossen', 'Blob'];
  if (name === beginField || name === endField) return ['zeit', 'Beginn/Ende der Buchung'];
  if (name === ownerField) return ['benutzer', 'Besitzer der Buchung'];
  if (property.dataType === 'DateTime') return ['ausgeschlossen', 'weiteres Zeitfeld'];
  if (rows === 0) return ['ausgeschlossen', 'in keiner Buchung geladen'];
  if (name === textFieldOf(entity, options)) return ['text', 'Freitext (Anzeigeeigenschaft)'];
  if (discriminators?.includes(name)) return ['unterscheidung', 'konfiguriert'];
  if (distinct.size <= 1) return ['konstante', 'in allen Buchungen gleich'];
  if (pointsToRecord(property)) {
    return discriminators === undefined
      ? ['unterscheidung', 'Relation mit mehreren Werten']
      : ['merkmal', 'Relation, nicht konfiguriert'];
  }
  const variety = `${distinct.size} verschiedene Werte`;
  return distinct.size <= (options.maxModifierValues ?? 12)
    ? ['merkmal', variety]
    : ['ausgeschlossen', `Freitext, ${variety}`];
}

function pointsToRecord({ isRelation, dataType }: PropertyDescription): boolean {
  return isRelation === true || dataType === 'Relation';
}
