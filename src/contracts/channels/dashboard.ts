import { defineIncoming, definePushes, signature } from './define';

export const dashboardIncoming = defineIncoming({
  'dashboard:receipts-list': { member: 'dashboardReceiptsList', call: signature<() => unknown>() },
  'dashboard:delete-receipt': {
    member: 'dashboardDeleteReceipt',
    record: ['receiptId'],
    call: signature<(receiptId: string) => unknown>(1),
  },
  'dashboard:rename-receipt': {
    member: 'dashboardRenameReceipt',
    record: ['receiptId', 'title'],
    call: signature<(receiptId: string, title: string) => unknown>(2),
  },
  'dashboard:edit-receipt': {
    member: 'dashboardEditReceipt',
    record: ['receiptId'],
    call: signature<(receiptId: string) => unknown>(1),
  },
  'dashboard:receipt-metadata': {
    member: 'dashboardReceiptMetadata',
    record: ['filePath', 'kind'],
    call: signature<(filePath: string, kind: unknown) => unknown>(2),
  },
  'dashboard:copy-screenshot': {
    member: 'dashboardCopyScreenshotToClipboard',
    record: ['filePath'],
    call: signature<(filePath: string) => unknown>(1),
  },
  'dashboard:copy-file': {
    member: 'dashboardCopyFileToClipboard',
    record: ['filePath'],
    call: signature<(filePath: string) => unknown>(1),
  },
  'dashboard:pinned-list': { member: 'dashboardPinnedList', call: signature<() => unknown>() },
  'dashboard:set-pinned': {
    member: 'dashboardSetPinned',
    record: ['id', 'pinned'],
    call: signature<(id: string, pinned: boolean) => unknown>(2),
  },
  'dashboard:open-dock': { member: 'dashboardOpenDock', call: signature<(mode: unknown) => unknown>(1) },
  'dashboard:projects-list': {
    member: 'dashboardProjectsList',
    defaults: [false],
    call: signature<(force?: boolean) => unknown>(1),
  },
  'dashboard:choose-project': { member: 'dashboardChooseProject', call: signature<() => unknown>() },
  'dashboard:open-project': {
    member: 'dashboardOpenProject',
    record: ['projectPath'],
    call: signature<(projectPath: string) => unknown>(1),
  },
  'dashboard:rename-project': {
    member: 'dashboardRenameProject',
    record: ['projectPath', 'title'],
    call: signature<(projectPath: string, title: string) => unknown>(2),
  },
  'dashboard:delete-project': {
    member: 'dashboardDeleteProject',
    record: ['projectPath'],
    call: signature<(projectPath: string) => unknown>(1),
  },
  'dashboard:project-thumbnail': {
    member: 'dashboardProjectThumbnail',
    record: ['projectPath'],
    call: signature<(projectPath: string) => unknown>(1),
  },
});

export const dashboardPushes = definePushes({
  'dashboard:receipt-updated': { member: 'onReceiptUpdated', call: signature<(receipt: unknown) => void>(1) },
});
