/** A change of some fields of a record. An optional field that is given as `undefined` is to be removed. */
export type Patch<Fields> = {
  [Name in keyof Fields]?: Fields[Name] | (undefined extends Fields[Name] ? undefined : never);
};

export function applyPatch<Fields extends object>(record: Fields, patch: Patch<Fields>): Fields {
  return Object.fromEntries(
    Object.entries({ ...record, ...patch }).filter(([, value]) => value !== undefined),
  ) as Fields;
}
