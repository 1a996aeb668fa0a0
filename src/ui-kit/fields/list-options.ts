/** The choices of a field, in the order of their labels. The compiler asks for the label of each value. */
export const listOptions = <Value extends string>(labels: Record<Value, string>): { value: Value; label: string }[] =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));
