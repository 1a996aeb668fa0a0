/*
 * Describes the messages with which the dashboard lists, opens, renames, pins and deletes receipts
 * and projects. Its incoming messages are all requests, so a page learns the outcome of each from
 * the answer. Pushes report changes afterwards, which keeps a page current when the change began
 * elsewhere. All entries use the default role and bridge.
 */
import type { ActionResult, DialogResult } from '../base/action-result';
import type { EditorKind } from '../editing/editor-launch';
import type { DashboardProjectEntry, DashboardReceipt, DashboardReceiptMetadata } from '../library/dashboard';
import { defineIncoming, definePushes, signature } from './define';

/**
 * Most entries with arguments send them as a record, whose names must follow the order of the
 * parameters. For example, `dashboardRenameReceipt('r1', 'Demo')` travels as `{ receiptId: 'r1',
 * title: 'Demo' }`. `dashboardProjectsList()` without an argument counts as `force` being `false`.
 * `dashboardSetPinned` answers with a list of strings like that of `dashboardPinnedList`. Receipts
 * are addressed by id for edits, but by file path for metadata and copying.
 */
export const dashboardIncoming = defineIncoming({
  'dashboard:receipts-list': { member: 'dashboardReceiptsList', call: signature<() => DashboardReceipt[]>() },
  'dashboard:delete-receipt': {
    member: 'dashboardDeleteReceipt',
    record: ['receiptId'],
    call: signature<(receiptId: string) => ActionResult>(1),
  },
  'dashboard:rename-receipt': {
    member: 'dashboardRenameReceipt',
    record: ['receiptId', 'title'],
    call: signature<(receiptId: string, title: string) => ActionResult<{ receipt: DashboardReceipt }>>(2),
  },
  'dashboard:edit-receipt': {
    member: 'dashboardEditReceipt',
    record: ['receiptId'],
    call: signature<(receiptId: string) => DialogResult>(1),
  },
  'dashboard:receipt-metadata': {
    member: 'dashboardReceiptMetadata',
    record: ['filePath', 'kind'],
    call: signature<(filePath: string, kind: EditorKind) => ActionResult<{ metadata: DashboardReceiptMetadata }>>(2),
  },
  'dashboard:copy-screenshot': {
    member: 'dashboardCopyScreenshotToClipboard',
    record: ['filePath'],
    call: signature<(filePath: string) => ActionResult>(1),
  },
  'dashboard:copy-file': {
    member: 'dashboardCopyFileToClipboard',
    record: ['filePath'],
    call: signature<(filePath: string) => ActionResult>(1),
  },
  'dashboard:pinned-list': { member: 'dashboardPinnedList', call: signature<() => string[]>() },
  'dashboard:set-pinned': {
    member: 'dashboardSetPinned',
    record: ['id', 'pinned'],
    call: signature<(id: string, pinned: boolean) => string[]>(2),
  },
  'dashboard:open-dock': {
    member: 'dashboardOpenDock',
    call: signature<(mode: 'record' | 'capture' | 'picker') => void>(1),
  },
  'dashboard:projects-list': {
    member: 'dashboardProjectsList',
    defaults: [false],
    call: signature<(force?: boolean) => DashboardProjectEntry[]>(1),
  },
  'dashboard:choose-project': {
    member: 'dashboardChooseProject',
    call: signature<() => DialogResult<{ project: DashboardProjectEntry }>>(),
  },
  'dashboard:open-project': {
    member: 'dashboardOpenProject',
    record: ['projectPath'],
    call: signature<(projectPath: string) => DialogResult>(1),
  },
  'dashboard:rename-project': {
    member: 'dashboardRenameProject',
    record: ['projectPath', 'title'],
    call: signature<(projectPath: string, title: string) => ActionResult<{ project: DashboardProjectEntry }>>(2),
  },
  'dashboard:delete-project': {
    member: 'dashboardDeleteProject',
    record: ['projectPath'],
    call: signature<(projectPath: string) => ActionResult>(1),
  },
  'dashboard:project-thumbnail': {
    member: 'dashboardProjectThumbnail',
    record: ['projectPath'],
    call: signature<(projectPath: string) => { path: string | null }>(1),
  },
});

/**
 * `onReceiptUpdated` delivers the whole receipt, while `onProjectsChanged` carries nothing, so its
 * listener must request the project list again to see what changed. Push arguments are positional,
 * since `PushChannel` has no `record` field: a file listener receives the old path first and the
 * new one second.
 */
export const dashboardPushes = definePushes({
  'dashboard:receipt-updated': { member: 'onReceiptUpdated', call: signature<(receipt: DashboardReceipt) => void>(1) },
  'dashboard:projects-changed': { member: 'onProjectsChanged', call: signature<() => void>() },
  /** The new path is null for a file that was deleted. */
  'dashboard:file-changed': {
    member: 'onLibraryFileChange',
    call: signature<(filePath: string, newFilePath: string | null) => void>(2),
  },
});
