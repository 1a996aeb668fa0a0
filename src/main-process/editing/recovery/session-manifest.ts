import * as v from 'valibot';
import { EDITOR_KINDS, type RecoverySummary } from '#contracts/editing/editor-launch';

export const RECOVERY_SCHEMA_VERSION = 1;
const RECOVERY_RETENTION_MS = 24 * 60 * 60 * 1000;

const textOrNull = v.fallback(v.nullable(v.string()), null);
const textsOf = v.pipe(
  v.array(v.unknown()),
  v.transform((values) => values.filter((value) => typeof value === 'string')),
);

const manifestSchema = v.pipe(
  v.object({
    schemaVersion: v.literal(RECOVERY_SCHEMA_VERSION),
    sessionId: v.string(),
    kind: v.picklist(EDITOR_KINDS),
    title: v.string(),
    status: v.picklist(['active', 'recoverable', 'saved', 'discarded']),
    createdAtIso: v.string(),
    updatedAtIso: v.string(),
    crashedAtIso: textOrNull,
    expiresAtIso: textOrNull,
    launchPayload: v.string(),
    originalLaunchPayload: textOrNull,
    savedLaunchPayload: textOrNull,
    checkpointHash: textOrNull,
    failedGenerations: textsOf,
    ownedPaths: textsOf,
    /** Files that clean-ups must not delete. They are kept when the session ends, since other editors may use them. */
    borrowedPaths: v.fallback(textsOf, () => []),
    /**
     * Identifies this editor's own saves in a project: by hashes of a screenshot's edits, or the time of a recording
     * project's last save.
     */
    ownEdits: v.fallback(v.nullable(textsOf), null),
    /** See `RecoverySummary`. Earlier versions didn't store it. */
    isWaiting: v.fallback(v.boolean(), false),
  }),
  v.transform((manifest) => ({
    ...manifest,
    originalLaunchPayload: manifest.originalLaunchPayload ?? manifest.launchPayload,
  })),
);

/** Stored description of an editor's unsaved work. */
export type RecoverySessionManifest = v.InferOutput<typeof manifestSchema>;

/** Parses the stored description of an editor's unsaved work. Returns null if it isn't valid in this version. */
export function parseSessionManifest(text: string): RecoverySessionManifest | null {
  try {
    return v.parse(manifestSchema, JSON.parse(text));
  } catch {
    return null;
  }
}

export const toIso = (timeMs: number) => new Date(timeMs).toISOString();

/** Returns when unsaved work is deleted, if it is offered to the user from the given time on. */
export const getOfferEnd = (offeredAtMs: number) => toIso(offeredAtMs + RECOVERY_RETENTION_MS);

/**
 * Describes unsaved work after a crash. The one-day limit isn't set yet, because it starts when the next run offers the
 * work.
 */
export const describeCrash = (crashTimeMs: number) =>
  ({ status: 'recoverable', crashedAtIso: toIso(crashTimeMs), expiresAtIso: null }) as const;

/** Estimates when an earlier run has crashed, from the last change of its unsaved work. */
export const estimateCrashTime = ({ createdAtIso, updatedAtIso }: RecoverySessionManifest, nowMs: number) =>
  Math.min(nowMs, Math.max(Date.parse(createdAtIso) || 0, Date.parse(updatedAtIso) || 0));

/**
 * Returns until when unsaved work of an earlier run is offered, or null if the offer hasn't started. `workedOnAtMs` is
 * the last change of its files.
 */
export function readOfferEnd(
  { createdAtIso, expiresAtIso }: RecoverySessionManifest,
  workedOnAtMs: number,
  nowMs: number,
): string | null {
  const endMs = Date.parse(expiresAtIso ?? '');
  // Detects a clock that was slow when the offer of lost work started. An offer can't start before the work was done.
  const wasClockBehind = [Date.parse(createdAtIso), workedOnAtMs].some(
    (earlierMs) => endMs - RECOVERY_RETENTION_MS < earlierMs && earlierMs <= nowMs,
  );
  if (Number.isNaN(endMs) || wasClockBehind) return null;
  // Limits the offer of lost work to one day, in case the clock was fast when it started.
  return toIso(Math.min(endMs, nowMs + RECOVERY_RETENTION_MS));
}

export const summarize = (manifest: RecoverySessionManifest, nowMs: number): RecoverySummary => ({
  sessionId: manifest.sessionId,
  kind: manifest.kind,
  title: manifest.title,
  crashedAtIso: manifest.crashedAtIso ?? manifest.updatedAtIso,
  expiresAtIso: manifest.expiresAtIso ?? getOfferEnd(nowMs),
  isWaiting: manifest.isWaiting,
});
