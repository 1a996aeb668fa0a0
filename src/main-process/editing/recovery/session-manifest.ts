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
    /** Kept from sweeps like the owned ones, but not deleted with the session: other editors may show them too. */
    borrowedPaths: v.fallback(textsOf, () => []),
    /**
     * What tells this editor's saves in the project from others: hashes of a screenshot's edits, or the time that a
     * recording's project names. Earlier versions didn't note them.
     */
    ownEdits: v.fallback(v.nullable(textsOf), null),
  }),
  v.transform((manifest) => ({
    ...manifest,
    originalLaunchPayload: manifest.originalLaunchPayload ?? manifest.launchPayload,
  })),
);

/** The content of a session's `session.json`. */
export type RecoverySessionManifest = v.InferOutput<typeof manifestSchema>;

/** Null for a text that is no manifest of this version. */
export function parseSessionManifest(text: string): RecoverySessionManifest | null {
  try {
    return v.parse(manifestSchema, JSON.parse(text));
  } catch {
    return null;
  }
}

export const toIso = (timeMs: number) => new Date(timeMs).toISOString();

/** When a session that is offered from a time on is deleted. */
export const getOfferEnd = (offeredAtMs: number) => toIso(offeredAtMs + RECOVERY_RETENTION_MS);

/** Nobody may be there to see the offer, so the day for which it holds begins with the next start. */
export const describeCrash = (crashTimeMs: number) =>
  ({ status: 'recoverable', crashedAtIso: toIso(crashTimeMs), expiresAtIso: null }) as const;

/** A run that was killed could not note when: its last sign of life stands in for that. */
export const estimateCrashTime = ({ createdAtIso, updatedAtIso }: RecoverySessionManifest, nowMs: number) =>
  Math.min(nowMs, Math.max(Date.parse(createdAtIso) || 0, Date.parse(updatedAtIso) || 0));

/** The end of an earlier run's offer; null when there was none. `workedOnAtMs` is when its files were last changed. */
export function readOfferEnd(
  { createdAtIso, expiresAtIso }: RecoverySessionManifest,
  workedOnAtMs: number,
  nowMs: number,
): string | null {
  const endMs = Date.parse(expiresAtIso ?? '');
  // Work is offered once it has ended. The clock was behind then, as after a power cut, and has been corrected.
  const wasClockBehind = [Date.parse(createdAtIso), workedOnAtMs].some(
    (earlierMs) => endMs - RECOVERY_RETENTION_MS < earlierMs && earlierMs <= nowMs,
  );
  if (Number.isNaN(endMs) || wasClockBehind) return null;
  // If the clock was ahead then, the offer would last for as long as it was wrong.
  return toIso(Math.min(endMs, nowMs + RECOVERY_RETENTION_MS));
}

export const summarize = (manifest: RecoverySessionManifest, nowMs: number): RecoverySummary => ({
  sessionId: manifest.sessionId,
  kind: manifest.kind,
  title: manifest.title,
  crashedAtIso: manifest.crashedAtIso ?? manifest.updatedAtIso,
  expiresAtIso: manifest.expiresAtIso ?? getOfferEnd(nowMs),
});
