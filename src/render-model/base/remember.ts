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

/**
 * Works something out once for the records that are asked for in turn. What belongs to an older one is forgotten even
 * though the record itself lives on, as every version of a project does in its history.
 */
export const rememberRecent = <Owner extends object, Result>(
  build: (owner: Owner) => Result,
  count = 8,
): ((owner: Owner) => Result) => {
  const recent: { owner: Owner; result: Result }[] = [];
  return (owner) => {
    // It is asked hundreds of times for the same record.
    if (recent[0]?.owner === owner) return recent[0].result;
    const index = recent.findIndex((known) => known.owner === owner);
    const [known = { owner, result: build(owner) }] = index < 0 ? [] : recent.splice(index, 1);
    recent.unshift(known);
    if (recent.length > count) recent.pop();
    return known.result;
  };
};
