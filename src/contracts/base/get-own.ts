/** Reads a key from a record of a file. Ignores inherited members, since a key may be "constructor". */
export const getOwn = <Value>(
  record: { readonly [Key in string]?: Value },
  key: string | null | undefined,
): Value | undefined => (key != null && Object.hasOwn(record, key) ? record[key] : undefined);
