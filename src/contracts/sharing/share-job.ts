import type { ExportAssetManifest } from '../export/export-job';

export const SHARE_VISIBILITIES = ['public', 'private'] as const;
export type ShareVisibility = (typeof SHARE_VISIBILITIES)[number];
export const SHARE_EXPIRY_DAYS = [30, 90] as const;
export type ShareExpiryDays = (typeof SHARE_EXPIRY_DAYS)[number];
export const SHARE_COMMENTS_MODES = ['enabled', 'disabled'] as const;
export type ShareCommentsMode = (typeof SHARE_COMMENTS_MODES)[number];

export type ShareJobStage =
  'preparing' | 'exporting' | 'awaiting_auth' | 'uploading' | 'validating' | 'ready' | 'failed' | 'cancelled';

export const isTerminalShareJobStage = (stage: ShareJobStage) =>
  stage === 'ready' || stage === 'failed' || stage === 'cancelled';

export interface StartShareJobRequest {
  sourceProjectId: string;
  /** A new link, or a new version behind the link `targetShareId`. */
  intent: 'create' | 'update';
  targetShareId: string | null;
  title: string;
  expiryDays: ShareExpiryDays;
  commentsMode: ShareCommentsMode;
  visibility: ShareVisibility;
  /** Who may see a private share. */
  allowedEmails: string[];
  exportFingerprint: string;
  manifestPath: string;
  assetManifest: ExportAssetManifest;
  qualityPlan: Record<string, unknown>;
  output: { durationMs: number; width: number; height: number };
}

/** The state of one share, as every window sees it. */
export interface ShareJobSnapshot {
  jobId: string;
  shareId: string | null;
  targetShareId: string | null;
  sourceProjectId: string;
  title: string;
  visibility: ShareVisibility;
  expiryDays: ShareExpiryDays;
  commentsMode: ShareCommentsMode;
  stage: ShareJobStage;
  /** The user has cancelled it, and the service has not confirmed that yet. With an error it has refused. */
  isCancelling: boolean;
  /** 0 to 1, like `uploadProgress`. */
  exportProgress: number;
  uploadProgress: number;
  retryable: boolean;
  error: { code: string; message: string } | null;
  publicUrl: string | null;
  /** An ISO time. */
  updatedAt: string;
}
