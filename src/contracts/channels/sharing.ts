/*
 * Declares two groups of calls: `share` calls, which run upload jobs, and `library` calls, which
 * manage what has been shared. Starting a job returns its first snapshot, and later ones arrive
 * through `share:job-update`. Cancelling and retrying return nothing, so their effect shows in
 * those snapshots. Library calls that read or change shares wrap their answer in a
 * `LibraryResult`, and `library:shares-changed` tells pages to read the list again, as it carries
 * no data.
 */
import type { ShareExpiryDays, ShareJobSnapshot, ShareVisibility, StartShareJobRequest } from '../sharing/share-job';
import type {
  LibraryResult,
  ListSharesQuery,
  ShareCapabilities,
  ShareList,
  ShareSummary,
  ShareThumbnail,
  ShareThumbnailCacheInfo,
  ShareViewers,
} from '../sharing/share-library';
import { defineIncoming, definePushes, signature } from './define';

/**
 * Where `record` is given, it names the parameters in their order: `libraryRename('s1', 'Demo')`
 * pairs 's1' with `shareId` and 'Demo' with `title`. Reordering one list without the other would
 * swap the values, and the compiler may not notice, as both can be strings. `library:add-viewer`
 * returns the viewers, but `library:remove-viewer` returns an unknown value, so call
 * `library:list-viewers` to show the new list. `open-library-window` accepts no target but
 * undefined, yet still counts one parameter. `share:get` returns null when it has no job to give.
 */
export const sharingIncoming = defineIncoming({
  'share:start': { member: 'shareStart', call: signature<(request: StartShareJobRequest) => ShareJobSnapshot>(1) },
  'share:list': { member: 'shareList', call: signature<() => ShareJobSnapshot[]>() },
  'share:get': { member: 'shareGet', call: signature<(jobId: string) => ShareJobSnapshot | null>(1) },
  'share:cancel': { member: 'shareCancel', call: signature<(jobId: string) => void>(1) },
  'share:retry': { member: 'shareRetry', call: signature<(jobId: string) => void>(1) },
  'share:job-shown': {
    member: 'tellShownShareJob',
    oneWay: true,
    call: signature<(jobId: string | null) => void>(1),
  },
  'share:capabilities': { member: 'shareCapabilities', call: signature<() => LibraryResult<ShareCapabilities>>() },
  'share:account-capabilities': {
    member: 'shareAccountCapabilities',
    call: signature<() => LibraryResult<ShareCapabilities>>(),
  },
  'share:open-in-browser': { member: 'openShareInBrowser', call: signature<(url: string) => void>(1) },
  'open-library-window': { member: 'openLibraryWindow', call: signature<(target?: undefined) => void>(1) },
  'library:consume-navigate-target': { member: 'libraryConsumeNavigateTarget', call: signature<() => unknown>() },
  'library:list': { member: 'libraryList', call: signature<(query: ListSharesQuery) => LibraryResult<ShareList>>(1) },
  'library:thumbnail': {
    member: 'libraryGetThumbnail',
    record: ['shareId', 'versionId'],
    call: signature<(shareId: string, versionId: string) => LibraryResult<ShareThumbnail>>(2),
  },
  'library:thumbnail-cache-info': {
    member: 'getShareThumbnailCacheInfo',
    call: signature<() => ShareThumbnailCacheInfo>(),
  },
  'library:clear-thumbnail-cache': {
    member: 'clearShareThumbnailCache',
    call: signature<() => ShareThumbnailCacheInfo>(),
  },
  'library:rename': {
    member: 'libraryRename',
    record: ['shareId', 'title'],
    call: signature<(shareId: string, title: string) => LibraryResult<ShareSummary>>(2),
  },
  'library:set-visibility': {
    member: 'librarySetVisibility',
    record: ['shareId', 'visibility'],
    call: signature<(shareId: string, visibility: ShareVisibility) => LibraryResult<ShareSummary>>(2),
  },
  'library:list-viewers': {
    member: 'libraryListViewers',
    record: ['shareId'],
    call: signature<(shareId: string) => LibraryResult<ShareViewers>>(1),
  },
  'library:add-viewer': {
    member: 'libraryAddViewer',
    record: ['shareId', 'email'],
    call: signature<(shareId: string, email: string) => LibraryResult<ShareViewers>>(2),
  },
  'library:remove-viewer': {
    member: 'libraryRemoveViewer',
    record: ['shareId', 'email'],
    call: signature<(shareId: string, email: string) => LibraryResult<unknown>>(2),
  },
  'library:revoke': {
    member: 'libraryRevoke',
    record: ['shareId'],
    call: signature<(shareId: string) => LibraryResult<unknown>>(1),
  },
  'library:restore': {
    member: 'libraryRestore',
    record: ['shareId', 'expiryDays'],
    call: signature<(shareId: string, expiryDays: ShareExpiryDays) => LibraryResult<unknown>>(2),
  },
  'library:renew': {
    member: 'libraryRenew',
    record: ['shareId', 'expiryDays'],
    call: signature<(shareId: string, expiryDays: ShareExpiryDays) => LibraryResult<unknown>>(2),
  },
  'library:delete': {
    member: 'libraryDeletePermanently',
    record: ['shareId'],
    call: signature<(shareId: string) => LibraryResult<unknown>>(1),
  },
});

/**
 * The navigation target is typed `unknown` here and in `library:consume-navigate-target`, so a
 * page has to check its shape before using it. The two complement each other: the push reaches a
 * page that is already listening, and the call lets a page ask for a target itself.
 */
export const sharingPushes = definePushes({
  'share:job-update': { member: 'onShareJobUpdate', call: signature<(snapshot: ShareJobSnapshot) => void>(1) },
  'library:shares-changed': { member: 'onSharesChanged', call: signature<() => void>() },
  'library:navigate': { member: 'onLibraryNavigate', call: signature<(target: unknown) => void>(1) },
});
