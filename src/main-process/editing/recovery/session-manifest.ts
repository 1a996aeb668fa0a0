import * as v from 'valibot';
import type { RecoverySummary } from '#contracts/editing/editor-launch';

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
    kind: v.picklist(['recording', 'capture']),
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

export const describeCrash = (crashTimeMs: number) =>
  ({
    status: 'recoverable',
    crashedAtIso: toIso(crashTimeMs),
    expiresAtIso: toIso(crashTimeMs + RECOVERY_RETENTION_MS),
  }) as const;

/** A run that was killed could not note when: its last sign of life stands in for that. */
export const estimateCrashTime = ({ createdAtIso, updatedAtIso }: RecoverySessionManifest, nowMs: number) =>
  Math.min(nowMs, Math.max(Date.parse(createdAtIso) || 0, Date.parse(updatedAtIso) || 0));

/** Infinite for a session that does not expire. */
export function getExpiryTime({ status, expiresAtIso }: RecoverySessionManifest): number {
  const timeMs = status === 'recoverable' && expiresAtIso !== null ? Date.parse(expiresAtIso) : Number.NaN;
  return Number.isNaN(timeMs) ? Infinity : timeMs;
}

export const isOffered = (manifest: RecoverySessionManifest, nowMs: number) =>
  manifest.status === 'recoverable' && getExpiryTime(manifest) > nowMs;

export const summarize = (manifest: RecoverySessionManifest, nowMs: number): RecoverySummary => ({
  sessionId: manifest.sessionId,
  kind: manifest.kind,
  title: manifest.title,
  crashedAtIso: manifest.crashedAtIso ?? manifest.updatedAtIso,
  expiresAtIso: manifest.expiresAtIso ?? toIso(nowMs + RECOVERY_RETENTION_MS),
});
