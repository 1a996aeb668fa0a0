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
export const rememberRecent = <Owners extends readonly object[], Result>(
  build: (...owners: Owners) => Result,
  count = 8,
): ((...owners: Owners) => Result) => {
  const recent: { owners: Owners; result: Result }[] = [];
  return (...owners) => {
    const index = recent.findIndex((known) => known.owners.every((owner, place) => owner === owners[place]));
    const [known = { owners, result: build(...owners) }] = index < 0 ? [] : recent.splice(index, 1);
    recent.unshift(known);
    if (recent.length > count) recent.pop();
    return known.result;
  };
};
