import { isJsonObject } from '#contracts/base/json';

/** Records with an id are known by it alone; only those without one by the id that their page gave them. */
function identityOf(record: unknown): string | null {
  if (!isJsonObject(record)) return null;
  if (record.id && typeof record.id === 'string') return `id ${record.id}`;
  if (record.clientId && typeof record.clientId === 'string') return `client ${record.clientId}`;
  return null;
}

/** Tells two equal capture areas whose records have no id in common. */
function areaRecordFingerprint(record: unknown): string | null {
  if (!isJsonObject(record)) return null;
  const area = [record.x, record.y, record.width, record.height];
  if (!area.every((side) => typeof side === 'number')) return null;
  return JSON.stringify([String(record.name ?? ''), ...area]);
}

/** Each incoming record takes the place of the current one that it equals, or is added. Nothing is removed. */
export function mergeRecords(current: unknown[], incoming: unknown[]): unknown[] {
  const merged = [...current];
  const positionOf = (keyOf: (record: unknown) => string | null, record: unknown) => {
    const key = keyOf(record);
    return key === null ? -1 : merged.findLastIndex((candidate) => keyOf(candidate) === key);
  };
  for (const record of incoming) {
    let position = positionOf(identityOf, record);
    if (position < 0) position = positionOf(areaRecordFingerprint, record);
    if (position < 0) merged.push(record);
    else merged[position] = record;
  }
  return merged;
}
