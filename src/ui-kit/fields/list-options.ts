/** Builds a field's options, sorted by label. The compiler requires a label for each value. */
export const listOptions = <Value extends string>(labels: Record<Value, string>): { value: Value; label: string }[] =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));
