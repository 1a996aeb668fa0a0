/** Compares two values by content. A field that is `undefined` counts as missing. */
export function isSameValue(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || one === null || other === null) return false;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, index) => isSameValue(item, other[index]));
  }
  return Object.keys({ ...one, ...other }).every((key) => isSameValue(Reflect.get(one, key), Reflect.get(other, key)));
}
