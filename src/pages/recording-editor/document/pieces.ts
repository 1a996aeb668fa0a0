/* Functions that change lists and records, and return the same object if nothing changes. */
import type { Patch } from '#contracts/base/patch';
import type { VideoTime } from '#contracts/base/time-axes';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import type { ById } from './recording-project';

/**
 * Returns `target` itself if each value in the patch is already there, so that callers can compare
 * by identity. Otherwise the first difference makes one shallow copy, which takes the later
 * changes as well, and `target` stays as it was.
 */
export function merge<Target extends object>(target: Target, patch: NoInfer<Patch<Target>>): Target {
  // Each edit calls this for every zoom, mostly without a change, so it must not allocate a list of keys.
  let merged = target;
  for (const key in patch) {
    const value = patch[key];
    // Object.is treats NaN as equal to NaN, so a repeated NaN makes no new object.
    if (Object.is(target[key], value)) continue;
    if (merged === target) merged = { ...target };
    // Undefined in a patch removes the key: { a: 1, b: 2 } with the patch { b: undefined } gives {
    // a: 1 }.
    if (value === undefined) delete merged[key];
    else merged[key] = value as Target[typeof key];
  }
  return merged;
}

export const idsOf = (items: readonly { id: string }[]): Set<string> => new Set(items.map(({ id }) => id));

/** Replaces each item by the result of `change`. Null removes the item. */
export function changeEach<Item>(items: readonly Item[], change: (item: Item) => Item | null): readonly Item[] {
  const changed = items.map((item) => change(item));
  // Compares before the nulls are removed, while both lists have the same length and each result
  // stands at the index of its item.
  return changed.every((item, index) => item === items[index]) ? items : changed.filter((item) => item !== null);
}

export const changeById = <Item extends { id: string }>(
  items: readonly Item[],
  id: string,
  change: (item: Item) => Item | null,
): readonly Item[] => changeEach(items, (item) => (item.id === id ? change(item) : item));

export const removeById = <Item extends { id: string }>(items: readonly Item[], id: string): readonly Item[] =>
  changeById(items, id, () => null);

/**
 * Returns null for a null id as well as for an unknown one. Of several items with the same id,
 * this finds the first, but `indexById` keeps the last.
 */
export const findById = <Item extends { id: string }>(items: readonly Item[], id: string | null): Item | null =>
  (id !== null && items.find((item) => item.id === id)) || null;

export const indexById = <Item extends { id: string }>(items: readonly Item[]): ReadonlyMap<string, Item> =>
  new Map(items.map((item) => [item.id, item]));

export function setMember(ids: readonly string[], id: string, isMember: boolean): readonly string[] {
  // Adding a present member or removing an absent one returns the same list, so this adds no
  // duplicates.
  if (ids.includes(id) === isMember) return ids;
  return isMember ? [...ids, id] : ids.filter((other) => other !== id);
}

export function keepEntries<Value>(record: ById<Value>, ids: ReadonlySet<string>): ById<Value> {
  if (Object.keys(record).every((id) => ids.has(id))) return record;
  return Object.fromEntries(Object.entries(record).filter(([id]) => ids.has(id)));
}

/**
 * Strings compare by value, so `changeEach` returns the same list if all members stay.
 */
export const keepMembers = (members: readonly string[], ids: ReadonlySet<string>): readonly string[] =>
  changeEach(members, (id) => (ids.has(id) ? id : null));

/**
 * Compares the items by identity. A missing list counts as an empty one.
 */
export const isSameList = <Item>(a: readonly Item[] = [], b: readonly Item[] = []): boolean =>
  a.length === b.length && a.every((item, index) => item === b[index]);

export const getSeconds = ({ startTime, endTime }: Span): number => endTime - startTime;

export const isSameTime = (a: number, b: number): boolean => Math.abs(a - b) <= TIME_TOLERANCE_SECONDS;

export const isSameSpan = (a: Span, b: Span): boolean =>
  isSameTime(a.startTime, b.startTime) && isSameTime(a.endTime, b.endTime);

export const shiftSpan = <Item extends Span>(item: Item, seconds: number): Item => ({
  ...item,
  startTime: item.startTime + seconds,
  endTime: item.endTime + seconds,
});

/** Returns the shortest span that contains both spans. */
export const uniteSpans = (a: Span<VideoTime>, b: Span<VideoTime>): Span<VideoTime> => ({
  startTime: Math.min(a.startTime, b.startTime),
  endTime: Math.max(a.endTime, b.endTime),
});

/**
 * `exceptId` leaves out the item that the span belongs to, which would otherwise overlap itself.
 */
export const overlapsAny = (span: Span, items: readonly (Span & { id: string })[], exceptId?: string): boolean =>
  items.some((item) => item.id !== exceptId && spansOverlap(span, item));

export function groupBy<Item, Key>(items: readonly Item[], getKey: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = getKey(item);
    // `push` returns the new length, which is at least 1, so the condition holds only if the key
    // has no group yet.
    if (!groups.get(key)?.push(item)) groups.set(key, [item]);
  }
  return groups;
}
