/**
 * Finds and replaces the URLs of images, camera videos and voiceovers anywhere in a project or a clipboard. Only the
 * fields listed here are found. The URL of an image must be in one of `PICTURE_FIELDS`.
 */
import { PICTURE_FIELDS } from '#shared/recovery/recovery-image-sidecars.ts';
import type { RecordingProjectState } from '../../document/recording-project';

export type MediaKind = 'image' | 'camera' | 'voiceover';

export interface MediaReference {
  url: string;
  kind: MediaKind;
  /** Id of the clip, overlay, layer or card that contains the URL. */
  ownerId: string;
}

/** Returns the new URL, or null if the media is missing. */
type MediaMapper = (reference: MediaReference) => string | null;

/**
 * Fields with media URLs. An item without its essential media is removed. A background without its image shows its
 * colour.
 */
const URL_FIELDS = new Map<string, { kind: MediaKind; isEssential: boolean }>([
  ['videoUrl', { kind: 'camera', isEssential: true }],
  ['audioUrl', { kind: 'voiceover', isEssential: true }],
  ...PICTURE_FIELDS.map((field) => [field, { kind: 'image', isEssential: field === 'src' }] as const),
]);

/** Large fields that contain no URLs. */
const SKIPPED_FIELDS = new Set<string>([
  'cursorData',
  'annotationData',
  'transcriptData',
  'transcriptWordEdits',
] satisfies (keyof RecordingProjectState)[]);

const DROPPED = Symbol('dropped');

function mapValue(value: unknown, map: MediaMapper): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    const items = value.map((item) => mapValue(item, map));
    return items.every((item, index) => item === value[index]) ? value : items.filter((item) => item !== DROPPED);
  }
  const record = value as Record<string, unknown>;
  let mapped = record;
  for (const [key, field] of Object.entries(record)) {
    if (SKIPPED_FIELDS.has(key)) continue;
    const urlField = URL_FIELDS.get(key);
    const next =
      urlField && typeof field === 'string'
        ? (map({ url: field, kind: urlField.kind, ownerId: String(record.id) }) ?? DROPPED)
        : mapValue(field, map);
    if (next === field) continue;
    if (next === DROPPED && urlField?.isEssential) return DROPPED;
    mapped = { ...mapped, [key]: next };
    if (next === DROPPED) delete mapped[key];
  }
  return mapped;
}

/** Replaces all media URLs in an object. Parts without changed URLs stay the same objects. */
export const mapMediaUrls = <Holder extends object>(holder: Holder, map: MediaMapper): Holder =>
  mapValue(holder, map) as Holder;

export function listMediaReferences(holder: object): MediaReference[] {
  const references: MediaReference[] = [];
  mapMediaUrls(holder, (reference) => {
    if (reference.url) references.push(reference);
    return reference.url;
  });
  return references;
}

/** Returns the media URLs in an object, each once, in the order of first use. */
export const listMediaUrls = (holder: object, kind?: MediaKind): string[] => [
  ...new Set(
    listMediaReferences(holder)
      .filter((reference) => (kind ?? reference.kind) === reference.kind)
      .map(({ url }) => url),
  ),
];
