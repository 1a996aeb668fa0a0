import { isJsonObject } from '#contracts/base/json';

/** Returns an identifier for a record: its own id, or else the id that its page gave it. */
function identityOf(record: unknown): string | null {
  if (!isJsonObject(record)) return null;
  if (record.id && typeof record.id === 'string') return `id ${record.id}`;
  if (record.clientId && typeof record.clientId === 'string') return `client ${record.clientId}`;
  return null;
}

/** Returns a text that is equal for records of the same capture area, to find matching records without a common id. */
function areaRecordFingerprint(record: unknown): string | null {
  if (!isJsonObject(record)) return null;
  const area = [record.x, record.y, record.width, record.height];
  if (!area.every((side) => typeof side === 'number')) return null;
  return JSON.stringify([String(record.name ?? ''), ...area]);
}

/** Merges two lists of presets. Each incoming record replaces a matching one or is added. No record is removed. */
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
