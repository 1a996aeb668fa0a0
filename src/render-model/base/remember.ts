/**
 * Works something out once for each record and forgets it with the record. Records are replaced when they change, never
 * changed in place, so their identity is enough.
 */
export const rememberFor = <Owner extends object, Result>(
  build: (owner: Owner) => Result,
): ((owner: Owner) => Result) => {
  const results = new WeakMap<Owner, { result: Result }>();
  return (owner) => {
    let known = results.get(owner);
    if (!known) {
      known = { result: build(owner) };
      results.set(owner, known);
    }
    return known.result;
  };
};
