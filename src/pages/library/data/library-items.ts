import type { EditorKind } from '#contracts/editing/editor-launch';
import type { DashboardReceipt } from '#contracts/library/dashboard';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import type { ShareSummary } from '#contracts/sharing/share-library';
import { isActiveShareJob, latestByUpdatedAt } from '#page-services/account/share-jobs';

export type LibraryTab = 'all' | 'exports' | 'shared' | 'pinned';
export type LibraryTypeFilter = 'all' | EditorKind;

/** A share with its latest upload job, or a job without a share. */
export interface LibraryItem {
  key: string;
  share: ShareSummary | null;
  job: ShareJobSnapshot | null;
}

/** A row in a list of the library: a share or a local file. */
export type LibraryEntry = { key: string; dateMs: number; pinId: string } & (
  | { kind: 'share'; libraryItem: LibraryItem }
  | { kind: 'receipt'; receipt: DashboardReceipt }
);

export const jobKeyOf = ({ jobId }: ShareJobSnapshot) => `job:${jobId}`;

export const titleOf = ({ share, job }: Omit<LibraryItem, 'key'>) => share?.title || job?.title || 'Untitled';

export const shareOf = (entry: LibraryEntry) => (entry.kind === 'share' ? entry.libraryItem.share : null);

/** Whether the row is a video that is being uploaded. */
export const isBeingShared = (entry: LibraryEntry) =>
  entry.kind === 'share' && entry.libraryItem.job !== null && isActiveShareJob(entry.libraryItem.job);

export const isMultiSelectable = (entry: LibraryEntry) => entry.kind === 'receipt' || shareOf(entry) !== null;

/**
 * Returns running upload jobs without a share, then the shares in the order of the backend. If the list couldn't be
 * loaded, all running jobs are included, so that the user can cancel them.
 */
export function buildLibraryShareItems(
  shares: readonly ShareSummary[],
  jobs: readonly ShareJobSnapshot[],
  hasListFailed = false,
): LibraryItem[] {
  const running = jobs.filter(isActiveShareJob);
  const starting = running.filter((job) => job.shareId === null);
  const items = shares.map((share) => {
    const ownJobs = [
      ...jobs.filter((job) => job.shareId === share.id),
      ...starting.filter((job) => job.targetShareId === share.id),
    ];
    // Prefers a running upload job, which the user may want to cancel.
    const job = latestByUpdatedAt(ownJobs.filter(isActiveShareJob)) ?? latestByUpdatedAt(ownJobs);
    return { key: share.id, share, job };
  });
  const unattached = (hasListFailed ? running : starting)
    .filter((job) => !shares.some(({ id }) => id === (job.shareId ?? job.targetShareId)))
    .sort((a, b) => b.updatedAt.localeCompare(a.updatedAt));
  return [...unattached.map((job) => ({ key: job.shareId ?? jobKeyOf(job), share: null, job })), ...items];
}

const toTimeMs = (isoText = '') => Date.parse(isoText) || 0;

/** Returns the rows for all shares and local files, newest first. */
export function buildLibraryEntries(
  items: readonly LibraryItem[],
  receipts: readonly DashboardReceipt[],
): LibraryEntry[] {
  const shareEntries = items.map((libraryItem): LibraryEntry => {
    const { key, share, job } = libraryItem;
    return {
      kind: 'share',
      key: `share:${key}`,
      dateMs: toTimeMs(share?.createdAt ?? job?.updatedAt),
      pinId: key,
      libraryItem,
    };
  });
  const receiptEntries = receipts.map(
    (receipt): LibraryEntry => ({
      kind: 'receipt',
      key: `receipt:${receipt.id}`,
      dateMs: toTimeMs(receipt.createdAtIso),
      pinId: receipt.id,
      receipt,
    }),
  );
  return [...shareEntries, ...receiptEntries].sort((a, b) => b.dateMs - a.dateMs);
}

const typeOf = (entry: LibraryEntry): EditorKind => (entry.kind === 'share' ? 'recording' : entry.receipt.kind);

export function isInTab(entry: LibraryEntry, tab: LibraryTab, pinnedIds: ReadonlySet<string>): boolean {
  if (tab === 'exports') return entry.kind === 'receipt' && typeOf(entry) === 'recording';
  if (tab === 'shared') return entry.kind === 'share';
  return tab === 'all' || pinnedIds.has(entry.pinId);
}

export const isOfType = (entry: LibraryEntry, filter: LibraryTypeFilter) =>
  filter === 'all' || typeOf(entry) === filter;

const RENEW_WINDOW_MS = 7 * 24 * 60 * 60 * 1000;

function expiryChangeOf({ state, expiresAt, recoveryDeadline }: ShareSummary): 'renew' | 'restore' | false {
  if (state === 'ready') return Date.parse(expiresAt) - Date.now() <= RENEW_WINDOW_MS && 'renew';
  return (state === 'revoked' || state === 'expired') && Date.parse(recoveryDeadline ?? '') > Date.now() && 'restore';
}

/** Whether the video of a share was never uploaded, and no job is uploading it. */
const isUnpublished = ({ share, job }: Omit<LibraryItem, 'key'>) =>
  share?.state === 'pending' && !(job && isActiveShareJob(job) && !job.isCancelling);

/** Returns the label of a cancelled or unfinished upload, or null. */
export function unpublishedLabel({ share, job }: Omit<LibraryItem, 'key'>): string | null {
  if (job?.isCancelling) return job.targetShareId ? 'Cancelling update…' : 'Cancelling…';
  if (!isUnpublished({ share, job })) return null;
  return job?.stage === 'failed' ? 'Failed' : 'Pending';
}

export function libraryItemActions({ share, job }: Omit<LibraryItem, 'key'>) {
  const exists = share !== null && share.state !== 'deleted';
  const canOpen = exists && !isUnpublished({ share, job });
  return {
    canCopy: canOpen,
    canOpen,
    canRename: exists,
    canChangeExpiry: share !== null && expiryChangeOf(share),
    canRevoke: share?.state === 'ready' || share?.state === 'expired',
    canRetry: job?.stage === 'failed' && job.retryable,
    canPermanentDelete: share !== null,
    canCancel: job !== null && isActiveShareJob(job) && (!job.isCancelling || job.error !== null),
  };
}
