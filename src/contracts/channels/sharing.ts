import { defineIncoming, definePushes, signature } from './define';

export const sharingIncoming = defineIncoming({
  'share:start': { member: 'shareStart', call: signature<(request: unknown) => unknown>(1) },
  'share:list': { member: 'shareList', call: signature<() => unknown>() },
  'share:get': { member: 'shareGet', call: signature<(jobId: string) => unknown>(1) },
  'share:cancel': { member: 'shareCancel', call: signature<(jobId: string) => unknown>(1) },
  'share:retry': { member: 'shareRetry', call: signature<(jobId: string) => unknown>(1) },
  'share:capabilities': { member: 'shareCapabilities', call: signature<() => unknown>() },
  'share:account-capabilities': { member: 'shareAccountCapabilities', call: signature<() => unknown>() },
  'share:open-in-browser': { member: 'openShareInBrowser', call: signature<(url: string) => unknown>(1) },
  'open-library-window': { member: 'openLibraryWindow', call: signature<(target: unknown) => unknown>(1) },
  'library:consume-navigate-target': { member: 'libraryConsumeNavigateTarget', call: signature<() => unknown>() },
  'library:list': { member: 'libraryList', call: signature<(query: unknown) => unknown>(1) },
  'library:thumbnail': {
    member: 'libraryGetThumbnail',
    record: ['shareId', 'versionId'],
    call: signature<(shareId: string, versionId: string) => unknown>(2),
  },
  'library:thumbnail-cache-info': { member: 'getShareThumbnailCacheInfo', call: signature<() => unknown>() },
  'library:clear-thumbnail-cache': { member: 'clearShareThumbnailCache', call: signature<() => unknown>() },
  'library:rename': {
    member: 'libraryRename',
    record: ['shareId', 'title'],
    call: signature<(shareId: string, title: string) => unknown>(2),
  },
  'library:set-visibility': {
    member: 'librarySetVisibility',
    record: ['shareId', 'visibility'],
    call: signature<(shareId: string, visibility: unknown) => unknown>(2),
  },
  'library:list-viewers': {
    member: 'libraryListViewers',
    record: ['shareId'],
    call: signature<(shareId: string) => unknown>(1),
  },
  'library:add-viewer': {
    member: 'libraryAddViewer',
    record: ['shareId', 'email'],
    call: signature<(shareId: string, email: string) => unknown>(2),
  },
  'library:remove-viewer': {
    member: 'libraryRemoveViewer',
    record: ['shareId', 'email'],
    call: signature<(shareId: string, email: string) => unknown>(2),
  },
  'library:revoke': { member: 'libraryRevoke', record: ['shareId'], call: signature<(shareId: string) => unknown>(1) },
  'library:restore': {
    member: 'libraryRestore',
    record: ['shareId', 'expiryDays'],
    call: signature<(shareId: string, expiryDays: number) => unknown>(2),
  },
  'library:renew': {
    member: 'libraryRenew',
    record: ['shareId', 'expiryDays'],
    call: signature<(shareId: string, expiryDays: number) => unknown>(2),
  },
  'library:delete': {
    member: 'libraryDeletePermanently',
    record: ['shareId'],
    call: signature<(shareId: string) => unknown>(1),
  },
});

export const sharingPushes = definePushes({
  'share:job-update': { member: 'onShareJobUpdate', call: signature<(update: unknown) => void>(1) },
  'library:navigate': { member: 'onLibraryNavigate', call: signature<(target: unknown) => void>(1) },
});
