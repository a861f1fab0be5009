/** A text field of recorded data, exactly as recorded; whatever is no text reads as empty. */
export function readString(data: object | null | undefined, field: string): string {
  const value: unknown = data && Object.hasOwn(data, field) ? Reflect.get(data, field) : undefined;
  return typeof value === 'string' ? value : '';
}
