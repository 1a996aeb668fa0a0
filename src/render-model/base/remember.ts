/**
 * Caches a function's result for each object, as long as the object exists. Records are immutable, so their identity is
 * enough.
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
 * Caches a function's results for the most recently used objects. Older results are dropped although their objects may
 * live on, like the versions of a project in its history.
 */
export const rememberRecent = <Owner extends object, Result>(
  build: (owner: Owner) => Result,
  count = 8,
): ((owner: Owner) => Result) => {
  const recent: { owner: Owner; result: Result }[] = [];
  return (owner) => {
    // Returns the latest result without a search, because the same record is requested hundreds of times.
    if (recent[0]?.owner === owner) return recent[0].result;
    const index = recent.findIndex((known) => known.owner === owner);
    const [known = { owner, result: build(owner) }] = index < 0 ? [] : recent.splice(index, 1);
    recent.unshift(known);
    if (recent.length > count) recent.pop();
    return known.result;
  };
};
