/** For records that are read by keys from a file. One of them may be "constructor", which every object inherits. */
export const getOwn = <Value>(
  record: { readonly [Key in string]?: Value },
  key: string | null | undefined,
): Value | undefined => (key != null && Object.hasOwn(record, key) ? record[key] : undefined);
