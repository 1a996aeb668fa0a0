/*
 * Builds the parts of sharing and connects them. One API client, one owner and one thumbnail cache
 * are shared by the job manager, which creates links, and the library service, which works on
 * existing ones. Two separate queues carry the changes and deletions of links. Other parts of the
 * application reach the cache, the jobs and the queues through `provideServices`, while the
 * message channels are registered last, once everything they use exists.
 */
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { app, net } from 'electron';
import type { ShareVisibility } from '#contracts/sharing/share-job';
import { protectedStorage } from '../account/protected-storage';
import { APART_FROM_PAGES } from '../call-service';
import { extractShareThumbnail } from '../export/video-thumbnail';
import { provideServices, services } from '../services';
import { captureAnalyticsEvent } from '../shell/analytics/analytics';
import { getShareExportTempRoot } from '../shell/files/managed-folders';
import { sendToAllWindows } from '../shell/ipc/register-ipc';
import { registerShareJobs } from './jobs/register-share-jobs';
import { resolveShareExportPaths } from './jobs/share-export-paths';
import { ShareJobManager } from './jobs/share-job-manager';
import { ShareJobStore } from './jobs/share-job-store';
import { UnseenFailures } from './jobs/unseen-failures';
import { LibraryService } from './library/library-service';
import { registerSharedLibrary } from './library/register-shared-library';
import { ShareChanges } from './library/share-changes';
import { ShareThumbnailCache } from './library/share-thumbnail-cache';
import { ShareApiClient } from './service/share-api-client';
import type { ShareOwner } from './service/share-owner-auth';
import { readShareServiceUrl } from './service/share-service-config';

/** Pause between deletions of shares, whose rate the service limits. */
const DELETION_PAUSE_MS = 2500;

/**
 * Asks the account service anew on each call, so a refreshed token or a sign-out takes effect
 * without building the clients again. The owner id is null unless the session is active and
 * verified.
 */
const owner: ShareOwner = {
  getOwnerId: () => (services.account.hasVerifiedActiveSession() ? services.account.getVerifiedUserId() : null),
  getAccessToken: () => services.account.loadFreshestSession()?.access_token ?? null,
  getRefreshToken: () => services.account.loadFreshestSession()?.refresh_token ?? null,
  requestRefresh: () => services.account.requestTokenRefresh(),
};

function trackShareCreationUsage(visibility: ShareVisibility): void {
  const userId = owner.getOwnerId();
  // An event needs a user id to belong to, so a call without a verified session is an error and
  // isn't skipped.
  if (userId === null) throw new Error('No verified session for share_created analytics.');
  captureAnalyticsEvent(userId, 'share_created', { visibility });
}

/** Registers the services and message channels for sharing, which use those for exports. */
export function registerSharing(): void {
  const apiClient = new ShareApiClient(readShareServiceUrl());
  // The folder is passed as a function and looked up when the cache needs it.
  const thumbnailCache = new ShareThumbnailCache(() => app.getPath('userData'));
  const announceFailure = (title: string, body: string) => services.notifications.announceFailure(title, body);
  const unseenFailures = new UnseenFailures(announceFailure);
  // Has no pause between calls, and its message is the same for one failure or many, so the count
  // is ignored.
  const changes = new ShareChanges(() =>
    announceFailure('Couldn’t change your shared links', 'Open the library and check who can view them.'),
  );
  // A queue of its own keeps the pause between deletions from holding up other changes. A count of
  // 1 reads “a shared link”, a count of 3 “3 shared links”.
  const deletions = new ShareChanges((count) => {
    const links = count === 1 ? 'a shared link' : `${count} shared links`;
    announceFailure(`Couldn’t delete ${links}`, 'Open the library and delete what is still listed under Shares.');
  }, DELETION_PAUSE_MS);
  const manager = new ShareJobManager({
    apiClient,
    owner,
    thumbnailCache,
    trackShareCreationUsage,
    store: new ShareJobStore(
      () => path.join(app.getPath('userData'), 'share-jobs.bin'),
      protectedStorage,
      () => services.account.canUnlockSession(),
    ),
    exports: services.exports,
    extractThumbnail: extractShareThumbnail,
    // `APART_FROM_PAGES` is spread last, so its settings win over those of the caller.
    openRequest: (options) => net.request({ ...options, ...APART_FROM_PAGES }),
    resolveExportPaths: resolveShareExportPaths,
    broadcastUpdate(snapshot) {
      sendToAllWindows('share:job-update', snapshot);
      unseenFailures.handleUpdate(snapshot);
    },
  });
  provideServices({
    sharing: {
      openShareThumbnailCache: (userId) => thumbnailCache.initialize(userId),
      clearShareThumbnailCache: (userId) => thumbnailCache.clear(userId),
      async ensureShareExportTempRoot() {
        await mkdir(getShareExportTempRoot(), { recursive: true });
      },
      listShareFoldersInUse: () => manager.listFoldersInUse(),
      resumePendingJobsOnLaunch: () => manager.resumePendingJobsOnLaunch(),
      // Asking for the end also tells each queue that a quit is waiting, which lets it give up on
      // a service that doesn't answer. Both are therefore asked, even if the first has work left.
      untilLinksAreChanged() {
        // `flatMap` drops the empty array of an idle queue and keeps a promise as it is. If only
        // deletions are pending, the list has one entry; if nothing is, the result is null and
        // there is nothing to wait for.
        const unfinished = [changes, deletions].flatMap((queue) => queue.untilDone() ?? []);
        return unfinished.length > 0 ? Promise.all(unfinished) : null;
      },
    },
  });
  registerShareJobs(manager, unseenFailures);
  // The callback lets the library end the jobs that belong to a link without knowing the job
  // manager.
  const library = new LibraryService(apiClient, owner, thumbnailCache, (shareId) => manager.endJobsOfLink(shareId));
  registerSharedLibrary(library, { changes, deletions }, thumbnailCache, apiClient.baseUrl);
}
