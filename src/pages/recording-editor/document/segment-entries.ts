/*
 * Data that a project stores for single clips, by clip id. Code that splits, joins, copies or deletes clips uses these
 * functions. New data therefore only has to be added to the lists in `recording-project.ts`.
 */
import { getOwn } from '#contracts/base/get-own';
import { audioSettingsEqual } from './audio-edits';
import { keepEntries, keepMembers, merge } from './pieces';
import { DEFAULT_AUDIO_SETTINGS } from './project-defaults';
import { type ById, SEGMENT_MARKS, SEGMENT_SETTINGS, type SegmentEntries } from './recording-project';

/** Copies the settings of items to new items. `parentIds` maps each new id to the original one. */
export const inheritSettings = <Value>(settings: ById<Value>, parentIds: ReadonlyMap<string, string>): ById<Value> =>
  merge(settings, Object.fromEntries([...parentIds].map(([id, parentId]) => [id, getOwn(settings, parentId)])));

/**
 * Adds the ids of new items to a list if it contains their originals. `parentIds` maps each new id to the original one.
 */
export function inheritMarks(ids: readonly string[], parentIds: ReadonlyMap<string, string>): readonly string[] {
  const marked = new Set(ids);
  const heirs = [...parentIds].filter(([, parentId]) => marked.has(parentId)).map(([id]) => id);
  return heirs.length > 0 ? [...ids, ...heirs] : ids;
}

const changeEntries = (
  entries: SegmentEntries,
  changeSettings: <Value>(settings: ById<Value>) => ById<Value>,
  changeMarks: (ids: readonly string[]) => readonly string[],
): SegmentEntries =>
  Object.fromEntries([
    ...SEGMENT_SETTINGS.map((key) => [key, changeSettings<unknown>(entries[key])]),
    ...SEGMENT_MARKS.map((key) => [key, changeMarks(entries[key])]),
  ]);

/** Copies the settings and marks of clips to new clips. */
export const inheritEntries = (entries: SegmentEntries, parentIds: ReadonlyMap<string, string>): SegmentEntries =>
  changeEntries(
    entries,
    (settings) => inheritSettings(settings, parentIds),
    (ids) => inheritMarks(ids, parentIds),
  );

/** Returns only the settings and marks of the given clips. */
export const pickEntries = (entries: SegmentEntries, ids: ReadonlySet<string>): SegmentEntries =>
  changeEntries(
    entries,
    (settings) => keepEntries(settings, ids),
    (marks) => keepMembers(marks, ids),
  );

/** Returns settings by the new ids of their items. Leaves out all other items. */
export const renameSettings = <Value>(settings: ById<Value>, newIds: ReadonlyMap<string, string>): ById<Value> =>
  Object.fromEntries(
    Object.entries(settings).flatMap(([id, value]) => (newIds.has(id) ? [[newIds.get(id), value]] : [])),
  );

/** Returns a list of ids with the new ids of the items. Leaves out all other items. */
export const renameMarks = (ids: readonly string[], newIds: ReadonlyMap<string, string>): string[] =>
  ids.flatMap((id) => newIds.get(id) ?? []);

/** Returns the settings and marks of clips by the new ids of the clips. */
export const renameEntries = (entries: SegmentEntries, newIds: ReadonlyMap<string, string>): SegmentEntries =>
  changeEntries(
    entries,
    (settings) => renameSettings(settings, newIds),
    (ids) => renameMarks(ids, newIds),
  );

/** Combines the settings and marks of two groups of clips. */
export const uniteEntries = (one: SegmentEntries, other: SegmentEntries): SegmentEntries =>
  Object.fromEntries([
    ...SEGMENT_SETTINGS.map((key) => [key, { ...one[key], ...other[key] }]),
    ...SEGMENT_MARKS.map((key) => [key, [...one[key], ...other[key]]]),
  ]);

type Settings = Pick<SegmentEntries, (typeof SEGMENT_SETTINGS)[number]>;

/** Functions that compare the settings of two clips. Clips without an entry have the defaults. */
const SAME_SETTINGS: {
  [Key in keyof Settings]: (one?: Settings[Key][string], other?: Settings[Key][string]) => boolean;
} = {
  videoAudioSegmentSettingsById: (one = DEFAULT_AUDIO_SETTINGS, other = DEFAULT_AUDIO_SETTINGS) =>
    audioSettingsEqual(one, other),
  segmentPaddingById: Object.is,
};

/** Whether two clips have the same settings and marks, so that they can be joined. */
export const haveSameEntries = (entries: SegmentEntries, id: string, otherId: string): boolean =>
  SEGMENT_MARKS.every((key) => entries[key].includes(id) === entries[key].includes(otherId)) &&
  SEGMENT_SETTINGS.every((key) => {
    const isSame: (one: unknown, other: unknown) => boolean = SAME_SETTINGS[key] as never;
    return isSame(getOwn<unknown>(entries[key], id), getOwn<unknown>(entries[key], otherId));
  });
