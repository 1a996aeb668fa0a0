/** Compares by value, but never looks into what the two share. A field without a value counts as absent. */
export function isSameValue(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || one === null || other === null) return false;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, index) => isSameValue(item, other[index]));
  }
  return Object.keys({ ...one, ...other }).every((key) => isSameValue(Reflect.get(one, key), Reflect.get(other, key)));
}
