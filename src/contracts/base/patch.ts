/** A partial change of a record. An optional field set to `undefined` is removed. */
export type Patch<Fields> = {
  [Name in keyof Fields]?: Fields[Name] | (undefined extends Fields[Name] ? undefined : never);
};

export function applyPatch<Fields extends object>(record: Fields, patch: Patch<Fields>): Fields {
  return Object.fromEntries(
    Object.entries({ ...record, ...patch }).filter(([, value]) => value !== undefined),
  ) as Fields;
}
