/*
 * Builds complete sample shares, share jobs and request results, of which a caller states only the
 * fields that matter.
 */
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import type { ShareSummary } from '#contracts/sharing/share-library';

/** Returns the ISO date and time in the given number of days. */
export const inDays = (days: number) => new Date(Date.now() + days * 24 * 60 * 60 * 1000).toISOString();

/**
 * The share is one day old and has 29 days left, counted from the moment of the call. `changes`
 * come last, so that they replace the defaults.
 */
export const sampleShare = (id: string, changes: Partial<ShareSummary> = {}): ShareSummary => ({
  id,
  title: id,
  state: 'ready',
  visibility: 'public',
  publicUrl: 'https://share.lumarek.example/v/k3v9q2xw7m',
  createdAt: inDays(-1),
  expiresAt: inDays(29),
  recoveryDeadline: null,
  currentVersionId: 'first',
  durationMs: 154_000,
  sizeBytes: 48_300_000,
  ...changes,
});

/**
 * Nothing is derived from `stage`, so a job in a later stage needs its matching progress and URL
 * passed as well.
 */
export const sampleShareJob = (jobId: string, changes: Partial<ShareJobSnapshot> = {}): ShareJobSnapshot => ({
  jobId,
  shareId: null,
  targetShareId: null,
  sourceProjectId: 'project',
  title: jobId,
  visibility: 'public',
  expiryDays: 30,
  commentsMode: 'enabled',
  stage: 'exporting',
  isCancelling: false,
  exportProgress: 0,
  uploadProgress: 0,
  retryable: false,
  error: null,
  publicUrl: null,
  updatedAt: inDays(0),
  ...changes,
});

export const succeeded = <Data>(data: Data) => ({ ok: true, data }) as const;

export const failed = (code: string, message = code) => ({ ok: false, error: { code, message } }) as const;
