import type { ShareVisibility } from '../../../src/contracts/sharing/share-job';
import type { ShareState } from '../../../src/contracts/sharing/share-library';
import type { ShareOutputMetadata } from '../../../src/contracts/sharing/share-service';

export const DAY_MS = 24 * 60 * 60 * 1000;
const RECOVERY_MS = 7 * DAY_MS;

export interface Version {
  id: string;
  title: string;
  expiryDays: number;
  output: ShareOutputMetadata;
  /** The latest upload session. Earlier sessions have ended. */
  uploadSessionId: string;
}

export interface Share {
  id: string;
  /** The last path segment of the share's public link. */
  slug: string;
  ownerId: string;
  sourceProjectId: string;
  title: string;
  visibility: ShareVisibility;
  viewers: string[];
  createdAtMs: number;
  expiresAtMs: number;
  revokedAtMs: number | null;
  currentVersionId: string | null;
  versions: Version[];
}

export interface UploadSession {
  id: string;
  capabilityToken: string;
  /** Secret part of the storage addresses, in place of a signature. */
  storageKey: string;
  shareId: string;
  versionId: string;
  state: 'open' | 'promoted' | 'aborted' | 'expired';
  sizeBytes: number;
  partSizeBytes: number;
  /** The ETag of each uploaded part, by part number. */
  etags: Record<number, string>;
}

interface Authorization {
  id: string;
  ownerId: string;
  createdAtMs: number;
  state: 'open' | 'used' | 'cancelled';
}

/** All persistent data of the service, except videos and thumbnails. */
export interface ShareRecords {
  /** All shares, the newest first. */
  shares: Share[];
  sessions: UploadSession[];
  authorizations: Authorization[];
  /** Ids of created objects, by user, request and idempotency key. */
  made: Record<string, string>;
}

export const newShareRecords = (): ShareRecords => ({ shares: [], sessions: [], authorizations: [], made: {} });

export function stateOf({ currentVersionId, revokedAtMs, expiresAtMs }: Share): ShareState {
  if (currentVersionId === null) return 'pending';
  if (revokedAtMs !== null) return 'revoked';
  return expiresAtMs <= Date.now() ? 'expired' : 'ready';
}

export const recoveryDeadlineMsOf = (share: Share) =>
  ['revoked', 'expired'].includes(stateOf(share)) ? (share.revokedAtMs ?? share.expiresAtMs) + RECOVERY_MS : null;

export const currentVersionOf = (share: Share) => share.versions.find(({ id }) => id === share.currentVersionId);
