/*
 * Defines the shape of a sample and limits what may go into one. Two separate filters do this:
 * `sanitizeProjectContext` rebuilds the project context from known fields, and `redactDetails`
 * walks through free-form details and drops or replaces what looks private. Both return new
 * objects and leave their input unchanged.
 */
import { isJsonObject } from '#contracts/base/json';
import type { EditorPerformanceMeasurement } from './editor-performance';

/** One measurement of a performance diagnosis. */
export interface EditorPerformanceSample extends EditorPerformanceMeasurement {
  /** Time since the performance diagnosis started. Negative for phases of a recording that ran before. */
  atMs: number;
}

/** Measured phases of starting and stopping a recording. */
export const RECORDER_METRICS = [
  'record-start-total',
  'record-countdown-to-start',
  'record-activation-after-countdown',
  'record-native-sck-start',
  'record-media-recorder-start',
  'record-camera-warmup',
  'record-camera-settle',
  'record-camera-start',
  'record-stop-total',
  'record-sck-stop',
  'record-camera-stop',
  'record-save-video',
  'record-open-editor',
] as const;

/**
 * Derived from the list, so a name added there is also accepted by `isRecorderMetric` and gets its
 * own entry in the summary.
 */
export type RecorderMetric = (typeof RECORDER_METRICS)[number];

export const isRecorderMetric = (metric: unknown): metric is RecorderMetric =>
  RECORDER_METRICS.includes(metric as RecorderMetric);

/** Size of the open project, such as its number of segments, without any of its content. */
export interface EditorPerformanceProjectContext {
  editorKind: 'capture' | 'recording';
  mediaWidth: number | null;
  mediaHeight: number | null;
  layerCounts: Record<string, number>;
  enabledEffects: string[];
}

/**
 * Dots, slashes and spaces don't match, so a file name like `Clip 1.mov` can't pass as the name of
 * a layer or effect.
 */
const CONTEXT_NAME = /^[a-z\d-]{1,40}$/i;
const MAX_EFFECTS = 30;

/**
 * Turns 2.6 into 3 and -3 into 0. NaN, infinities and other types give null.
 */
const toCount = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.round(value)) : null;

export function sanitizeProjectContext(
  context: Partial<EditorPerformanceProjectContext> = {},
): EditorPerformanceProjectContext {
  const layerCounts = Object.entries(context.layerCounts ?? {}).flatMap(([name, value]) => {
    const count = toCount(value);
    return CONTEXT_NAME.test(name) && count !== null ? [[name, count] as const] : [];
  });
  return {
    editorKind: context.editorKind === 'recording' ? 'recording' : 'capture',
    mediaWidth: toCount(context.mediaWidth),
    mediaHeight: toCount(context.mediaHeight),
    layerCounts: Object.fromEntries(layerCounts),
    enabledEffects: (context.enabledEffects ?? []).filter((name) => CONTEXT_NAME.test(name)).slice(0, MAX_EFFECTS),
  };
}

const MAX_DEPTH = 6;
const MAX_LIST_LENGTH = 100;
const MAX_TEXT_LENGTH = 160;
/**
 * Matches anywhere in a key, so `context` is dropped as well, because it contains `text`.
 */
const PRIVATE_KEY = /path|filename|text|content|token|auth|url|src|deviceid/i;
/**
 * The general schemes count only at the start of a text, `lumarek-file:` anywhere in it.
 */
const ADDRESS = /^(file|blob|https?):|lumarek-file:/i;
const LOCAL_PATH = /\/(Users|Volumes|home|private)\/|\\Users\\/;

function redactText(text: string): string {
  // Replaces the whole text, not just the path within it. This comes before shortening, so that a
  // path beyond the cut is noticed too.
  if (ADDRESS.test(text) || LOCAL_PATH.test(text)) return '[redacted]';
  return text.length > MAX_TEXT_LENGTH ? `${text.slice(0, MAX_TEXT_LENGTH - 3)}...` : text;
}

function redactValue(value: unknown, depth: number): unknown {
  // Values directly in the details have depth 1, so those at depth 7 become null. This also ends
  // the walk through an object that contains itself.
  if (depth > MAX_DEPTH) return null;
  if (typeof value === 'string') return redactText(value);
  if (typeof value === 'number' || typeof value === 'boolean') return value;
  if (Array.isArray(value)) return value.slice(0, MAX_LIST_LENGTH).map((entry) => redactValue(entry, depth + 1));
  // Instances of classes, such as a Date or Map, have another prototype and become null. Only
  // plain objects are walked through.
  const isPlain = isJsonObject(value) && [Object.prototype, null].includes(Object.getPrototypeOf(value));
  return isPlain ? redactDetails(value, depth) : null;
}

/** Copies the details without values that could identify files or accounts. */
export function redactDetails(details: Record<string, unknown>, depth = 0): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(details)
      .filter(([key]) => !PRIVATE_KEY.test(key))
      .map(([key, value]) => [key, redactValue(value, depth + 1)]),
  );
}
