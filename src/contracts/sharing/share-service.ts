/** Schemas of all messages to and from the share service. The client and its local stand-in both use them. */
import * as v from 'valibot';
import { SHARE_COMMENTS_MODES, SHARE_EXPIRY_DAYS, SHARE_VISIBILITIES } from './share-job';

/** The service's error codes and their HTTP status. */
export const SHARE_ERROR_STATUSES = {
  AUTH_REQUIRED: 401,
  AUTH_INVALID: 401,
  FORBIDDEN: 403,
  SHARE_PUBLISHING_NOT_AVAILABLE: 403,
  NOT_FOUND: 404,
  UPLOAD_SESSION_NOT_FOUND: 404,
  CONFLICT: 409,
  UPLOAD_EXPIRED: 410,
  QUOTA_EXCEEDED: 413,
  VALIDATION_FAILED: 422,
  RATE_LIMITED: 429,
  INTERNAL_ERROR: 500,
} as const;
export type ShareErrorCode = keyof typeof SHARE_ERROR_STATUSES;

export const MAX_SHARE_THUMBNAIL_BYTES = 4 * 1024 * 1024;
/**
 * Enforced by `PartUrlsRequestSchema`, so the URLs for 20 parts take at least three requests.
 */
export const MAX_PART_URLS_PER_REQUEST = 8;
/** Largest number of parts that common object storage accepts for one file. */
const MAX_UPLOAD_PARTS = 10_000;
export const MAX_SHARE_VIEWERS = 100;

/**
 * Rejects only the empty string; a single space still passes.
 */
const text = v.pipe(v.string(), v.nonEmpty());
/**
 * Whole numbers from 1: both 0 and 1.5 fail.
 */
const count = v.pipe(v.number(), v.integer(), v.minValue(1));
/**
 * Checks that `Date.parse` can read the time, but leaves it a string, so callers must parse it
 * themselves.
 */
const isoTime = v.pipe(
  v.string(),
  v.check((time) => !Number.isNaN(Date.parse(time))),
);
const visibility = v.picklist(SHARE_VISIBILITIES);

/**
 * The checksum must be 64 lower-case hex digits; the same hash in upper case fails.
 */
const ShareOutputMetadataSchema = v.object({
  sizeBytes: count,
  durationMs: v.number(),
  checksumSha256: v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/)),
  width: v.number(),
  height: v.number(),
  mimeType: v.literal('video/mp4'),
});
export type ShareOutputMetadata = v.InferOutput<typeof ShareOutputMetadataSchema>;

export const ShareExpirySchema = v.object({ expiryDays: v.picklist(SHARE_EXPIRY_DAYS) });

/**
 * Plain entries rather than a schema, so that the authorization and both drafts can spread them. A
 * field added here becomes required in all three.
 */
const versionFields = {
  ...ShareExpirySchema.entries,
  idempotencyKey: text,
  title: text,
  commentsMode: v.picklist(SHARE_COMMENTS_MODES),
  exportFingerprint: text,
};
/**
 * Kept apart from `versionFields` because `VersionDraftSchema` leaves them out: a draft of a new
 * version carries no project, visibility or viewers.
 */
const linkFields = { sourceProjectId: text, visibility, allowedEmails: v.array(text) };

/**
 * `targetShareId` may be null, but the key must be present.
 */
export const AuthorizeShareSchema = v.object({ ...versionFields, ...linkFields, targetShareId: v.nullable(text) });
export type AuthorizeShare = v.InferOutput<typeof AuthorizeShareSchema>;

export const VersionDraftSchema = v.object({
  ...versionFields,
  authorizationId: text,
  output: ShareOutputMetadataSchema,
});
export type VersionDraft = v.InferOutput<typeof VersionDraftSchema>;

export const ShareDraftSchema = v.object({ ...VersionDraftSchema.entries, ...linkFields });
export type ShareDraft = v.InferOutput<typeof ShareDraftSchema>;

/**
 * The first option that matches wins, and `v.object` drops unknown keys. A patch with both a valid
 * title and a visibility therefore parses to the title alone, so each change needs its own patch.
 */
export const SharePatchSchema = v.union([v.object({ title: text }), v.object({ visibility })]);
export type SharePatch = v.InferOutput<typeof SharePatchSchema>;

/**
 * Limits the length of the list only; an empty list or a repeated number passes.
 */
export const PartUrlsRequestSchema = v.object({
  idempotencyKey: text,
  partNumbers: v.pipe(v.array(count), v.maxLength(MAX_PART_URLS_PER_REQUEST)),
});

/**
 * The code is any string, not just a key of `SHARE_ERROR_STATUSES`, so a failure with an
 * unfamiliar code still parses. Code that looks up its status must handle a missing entry.
 */
export const ShareFailureSchema = v.object({ error: v.object({ code: v.string(), message: v.string() }) });

export const ShareCapabilitiesSchema = v.object({ publishingEnabled: v.boolean() });

export const PublishAuthorizationSchema = v.object({ authorizationId: text, expiresAt: isoTime });

const CompletedUploadPartSchema = v.object({ partNumber: count, etag: text });
export type CompletedUploadPart = v.InferOutput<typeof CompletedUploadPartSchema>;

/**
 * `completedParts` may be empty, while the sizes and `totalParts` start at 1.
 */
export const UploadSessionSnapshotSchema = v.object({
  /** "promoted", "validating" or "failed". Any other value means that the session accepts parts. */
  state: v.string(),
  completedParts: v.array(CompletedUploadPartSchema),
  partSizeBytes: count,
  totalParts: v.pipe(count, v.maxValue(MAX_UPLOAD_PARTS)),
  expectedSizeBytes: count,
});
export type UploadSessionSnapshot = v.InferOutput<typeof UploadSessionSnapshotSchema>;

export const CreatedUploadSessionSchema = v.object({
  uploadSessionId: text,
  capabilityToken: text,
  snapshot: UploadSessionSnapshotSchema,
  thumbnailUploadUrl: text,
});
export type CreatedUploadSession = v.InferOutput<typeof CreatedUploadSessionSchema>;

const createdVersion = { shareId: text, versionId: text, publicUrl: text };
/**
 * `state` selects the option, so checking it narrows the type: only "uploading" has an
 * `uploadSession`. Any other state fails to parse.
 */
export const CreateShareResultSchema = v.variant('state', [
  v.object({ state: v.literal('ready'), ...createdVersion }),
  v.object({ state: v.literal('uploading'), ...createdVersion, uploadSession: CreatedUploadSessionSchema }),
]);
export type CreateShareResult = v.InferOutput<typeof CreateShareResultSchema>;

export const ShareSummarySchema = v.object({
  id: text,
  title: v.string(),
  /** State of the share. May be one that only a newer service knows. */
  state: text,
  visibility,
  publicUrl: text,
  createdAt: isoTime,
  expiresAt: isoTime,
  /** Time until which a disabled or expired link can be restored. */
  recoveryDeadline: v.nullable(isoTime),
  /** Null until the first upload has been validated. */
  currentVersionId: v.nullable(text),
  durationMs: v.number(),
  sizeBytes: v.number(),
});

/**
 * One share that doesn't fit the schema makes the whole list fail. An empty list is valid, and
 * `nextCursor` must be present even when it is null.
 */
export const ListSharesResponseSchema = v.object({ shares: v.array(ShareSummarySchema), nextCursor: v.nullable(text) });
export const ListShareViewersResponseSchema = v.object({ emails: v.array(v.string()) });
export const MintWebHandoffResponseSchema = v.object({ code: text });
/**
 * Each URL comes with its part number, so it can be matched without relying on the order of the
 * list.
 */
export const RequestPartUrlsResponseSchema = v.object({ parts: v.array(v.object({ partNumber: count, url: text })) });
export const AbortUploadResponseSchema = v.object({ alreadyFinal: v.boolean() });
