import type { ShareVisibility } from './share-job';

/** What the share service answered, or why it could not. */
export type LibraryResult<Data> = { ok: true; data: Data } | { ok: false; error: { code: string; message: string } };

export const SHARE_STATES = ['pending', 'ready', 'revoked', 'expired', 'deleted'] as const;
export type ShareState = (typeof SHARE_STATES)[number];

/** A shared link, with the share service's own field names. */
export interface ShareSummary {
  id: string;
  title: string;
  /** A `ShareState`, or one that only a newer service knows. */
  state: string;
  visibility: ShareVisibility;
  publicUrl: string;
  createdAt: string;
  expiresAt: string;
  /** Until when a disabled or expired link can be restored. */
  recoveryDeadline: string | null;
  /** Null until a first upload has been validated. */
  currentVersionId: string | null;
  durationMs: number;
  sizeBytes: number;
}

export interface ListSharesQuery {
  cursor?: string | null;
  limit?: number;
  sourceProjectId?: string;
  state?: ShareState;
}

export interface ShareList {
  shares: ShareSummary[];
  nextCursor: string | null;
}

export interface ShareViewers {
  emails: string[];
}

export interface ShareThumbnail {
  contentType: 'image/jpeg';
  data: Uint8Array;
}

export interface ShareCapabilities {
  publishingEnabled: boolean;
}

/** How much of the signed-in account's thumbnails are kept on this machine. */
export interface ShareThumbnailCacheInfo {
  bytesUsed: number;
  byteLimit: number;
  fileCount: number;
  fileLimit: number;
}
