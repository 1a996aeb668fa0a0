import type { InferOutput } from 'valibot';
import type {
  ListSharesResponseSchema,
  ListShareViewersResponseSchema,
  ShareCapabilitiesSchema,
  ShareSummarySchema,
} from './share-service';

/** Answer of the share service, or the reason why there is none. */
export type LibraryResult<Data> = { ok: true; data: Data } | { ok: false; error: { code: string; message: string } };

export const SHARE_STATES = ['pending', 'ready', 'revoked', 'expired', 'deleted'] as const;
export type ShareState = (typeof SHARE_STATES)[number];

/** A shared link, with the field names of the share service. */
export type ShareSummary = InferOutput<typeof ShareSummarySchema>;
export type ShareList = InferOutput<typeof ListSharesResponseSchema>;
export type ShareViewers = InferOutput<typeof ListShareViewersResponseSchema>;
export type ShareCapabilities = InferOutput<typeof ShareCapabilitiesSchema>;

export interface ListSharesQuery {
  cursor?: string | null;
  limit?: number;
  sourceProjectId?: string;
  state?: ShareState;
}

export interface ShareThumbnail {
  contentType: 'image/jpeg';
  data: Uint8Array;
}

/** Size of the thumbnail cache for the signed-in account. */
export interface ShareThumbnailCacheInfo {
  bytesUsed: number;
  byteLimit: number;
  fileCount: number;
  fileLimit: number;
}
