import type { ExportAssetManifest, ExportStartRequest } from '../export/export-job';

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
  /** Whether to create a link, or a new version of an existing share. */
  intent: 'create' | 'update';
  targetShareId: string | null;
  title: string;
  expiryDays: ShareExpiryDays;
  commentsMode: ShareCommentsMode;
  visibility: ShareVisibility;
  /** E-mail addresses that may see a private share. */
  allowedEmails: string[];
  exportFingerprint: string;
  manifestPath: string;
  assetManifest: ExportAssetManifest;
  qualityPlan: Record<string, unknown>;
  output: { durationMs: number; width: number; height: number };
  croppedSize: ExportStartRequest['croppedSize'];
}

/** The state of one share, as all windows get it. */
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
  /** True from the user's request to cancel the share until the service has confirmed the cancel. */
  isCancelling: boolean;
  /** Progress from 0 to 1. */
  exportProgress: number;
  uploadProgress: number;
  retryable: boolean;
  error: { code: string; message: string } | null;
  publicUrl: string | null;
  /** Time in ISO format. */
  updatedAt: string;
}
