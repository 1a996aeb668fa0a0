import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import { upsertShareJob } from '#page-services/account/share-jobs';
import { getPageBridge } from '#page-services/page-bridge';
import { createStore } from '#page-services/store';
import { jobKeyOf, type LibraryEntry, shareOf } from './library-items';
import { INITIAL_LIBRARY_STATE, type LibraryActionResult, type LibrarySection } from './library-state';
import { ListCache } from './list-cache';
import { createReceiptActions } from './receipt-actions';
import { createShareActions } from './share-actions';
import { ShareThumbnails } from './share-thumbnails';

export interface BulkDeleteResult {
  deletedKeys: string[];
  failed: { key: string; message: string }[];
}

export type Library = ReturnType<typeof createLibrary>;

/** Creates the state of the library window and the functions for all its actions. */
export function createLibrary() {
  const bridge = getPageBridge();
  const store = createStore(INITIAL_LIBRARY_STATE);
  const shares = createShareActions(store);
  const receipts = createReceiptActions(store);
  const thumbnails = new ShareThumbnails();
  const currentPins = () => store.getState().pinnedIds ?? new Set<string>();

  const showPins = (ids: Iterable<string>) => store.update({ pinnedIds: new Set(ids) });

  async function setPinned(pinId: string, pinned: boolean): Promise<void> {
    const before = [...currentPins()];
    showPins(pinned ? [...before, pinId] : before.filter((id) => id !== pinId));
    showPins(await bridge.dashboardSetPinned(pinId, pinned).catch(() => before));
  }

  /** If the user has pinned an upload job, pins its new share instead. */
  async function movePinToShare(job: ShareJobSnapshot): Promise<void> {
    if (job.shareId === null || !currentPins().has(jobKeyOf(job))) return;
    await setPinned(job.shareId, true);
    await setPinned(jobKeyOf(job), false);
  }

  function receiveJob(job: ShareJobSnapshot): void {
    const { jobs } = store.getState();
    const before = jobs.find(({ jobId }) => jobId === job.jobId);
    store.update({ jobs: upsertShareJob(jobs, job) });
    const hasGainedShare = before?.shareId === null && job.shareId !== null;
    // Counts a cancelled upload job as ended, too: its pending share was deleted, so the list must be reloaded.
    const hasEnded = job.stage !== before?.stage && (job.stage === 'ready' || job.stage === 'cancelled');
    if (hasGainedShare || hasEnded) void shares.reload();
    if (hasGainedShare) void movePinToShare(job);
  }

  async function loadJobsAndPins(): Promise<void> {
    const [listedJobs, pins] = await Promise.all([
      bridge.shareList().catch(() => []),
      bridge.dashboardPinnedList().catch(() => []),
    ]);
    // Prefers upload jobs that were received during the request, because they are newer than its result.
    const jobs = store.getState().jobs.reduce(upsertShareJob, listedJobs);
    store.update({ jobs, pinnedIds: new Set(pins) });
    for (const job of jobs) await movePinToShare(job);
  }

  async function bulkDelete(entries: readonly LibraryEntry[]): Promise<BulkDeleteResult> {
    const outcome: BulkDeleteResult = { deletedKeys: [], failed: [] };
    const record = ({ key }: LibraryEntry, result: LibraryActionResult) =>
      result.ok ? outcome.deletedKeys.push(key) : outcome.failed.push({ key, message: result.message });
    // Sends all requests at once. The main process then completes them even if this window is closed.
    await Promise.all(
      entries.map(async (entry) => {
        if (entry.kind === 'receipt') record(entry, await receipts.remove(entry.receipt));
        const share = shareOf(entry);
        if (share) record(entry, await shares.removeWithoutReload(share.id));
      }),
    );
    if (entries.some((entry) => shareOf(entry) && outcome.deletedKeys.includes(entry.key))) void shares.reload();
    return outcome;
  }

  return {
    store,
    shares,
    receipts,
    thumbnails,
    projectsListCache: new ListCache((force) => bridge.dashboardProjectsList(force)),
    setPinned,
    bulkDelete,

    showSection(section: LibrarySection): void {
      store.update({ section, selectedKey: null });
      if (!['projects', 'account', 'settings'].includes(section)) void receipts.read(false);
    },

    /** Loads the lists and keeps them up to date. Returns a function that stops this. */
    start(): () => void {
      // Retries a failed page of shares. The list has no button for this while it shows local files.
      const reloadMissingShares = () => store.getState().pageRequest === 'failed' && void shares.refresh();
      const refresh = () => {
        void receipts.read(true);
        reloadMissingShares();
      };
      const subscriptions = [
        bridge.onShareJobUpdate(receiveJob),
        bridge.onSharesChanged(() => void shares.reload()),
        bridge.onReceiptUpdated(receipts.receive),
      ];
      addEventListener('focus', refresh);
      addEventListener('online', reloadMissingShares);
      void receipts.read(true);
      void shares.reload();
      void loadJobsAndPins();
      return () => {
        for (const unsubscribe of subscriptions) unsubscribe();
        removeEventListener('focus', refresh);
        removeEventListener('online', reloadMissingShares);
        thumbnails.clear();
      };
    },
  };
}
