/*
 * Declares the calls and events by which pages start, follow and cancel export jobs, and by which
 * the export window renders them. Each entry ties a channel name to a bridge member and a typed
 * call. `export:start` returns a job id, and the `export` role exchanges that id for the full
 * request through `export:consume-pending-job`. Rendered data then goes out through the
 * `export-output` calls, which share the token that opening returns. Progress comes in as an
 * `ExportJobUpdate` and goes out to pages as an `ExportJobSnapshot`.
 */
import type {
  ExportJobSnapshot,
  ExportJobUpdate,
  ExportStartRequest,
  ListedExportJob,
  NativeExportCapabilities,
} from '../export/export-job';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/** Channels for the hidden window that renders exports. */
const exportRunner = { roles: ['app', 'export'], bridges: ['main', 'export'] } as const;

/**
 * The number given to `signature` counts the call's parameters, optional ones included, because
 * the type itself is gone at run time. Change both together. The manifest calls have an order:
 * writing returns the path that appending and hashing take, and a hash taken before the last
 * append covers just the parts written so far. Each output write names its own position. In
 * `file:delete-path`, `bridges` must stay after the spread, since the later key wins. A null from
 * `export:choose-output-path` means there is no path to export to.
 */
export const exportIncoming = defineIncoming({
  'export:start': { member: 'exportStart', call: signature<(request: ExportStartRequest) => { jobId: string }>(1) },
  /** Sent by an editor when it starts and ends preparing an export, before there is a job. */
  'export:preparing': {
    member: 'tellExportPreparation',
    oneWay: true,
    call: signature<(isPreparing: boolean) => void>(1),
  },
  'export:cancel': { member: 'exportCancel', call: signature<(jobId: string) => void>(1) },
  'export:get-capabilities': { member: 'exportGetCapabilities', call: signature<() => NativeExportCapabilities>() },
  /**
   * Writes the manifest (the instructions for the native export helper), or its next part if it is too long for one
   * string.
   */
  'export:write-manifest': {
    member: 'exportWriteManifest',
    call: signature<(manifest: { jobIdHint?: string; manifestJson: string }) => { manifestPath: string }>(1),
  },
  'export:append-manifest': {
    member: 'exportAppendManifest',
    call: signature<(manifestPath: string, manifestJson: string) => void>(2),
  },
  /** Returns the file's SHA-256 hash in hexadecimal. */
  'export:hash-manifest': { member: 'exportHashManifest', call: signature<(manifestPath: string) => string>(1) },
  'export:list-jobs': { member: 'listExportJobs', call: signature<() => ListedExportJob[]>() },
  'get-default-export-path': {
    member: 'getDefaultExportPath',
    ...everyRole,
    call: signature<(extension: string) => string>(1),
  },
  'export:choose-output-path': {
    member: 'chooseExportOutputPath',
    ...everyRole,
    call: signature<(extension: string) => string | null>(1),
  },
  'export:reveal-path': { member: 'revealPath', ...everyRole, call: signature<(filePath: string) => void>(1) },
  'export:show-recording-complete-notification': {
    member: 'showRecordingExportCompleteNotification',
    ...everyRole,
    call: signature<(filePath?: string | null) => void>(1),
  },
  'file:write-binary': { member: 'writeBinaryFile', call: signature<(filePath: string, data: ArrayBuffer) => void>(2) },
  'asset:persist-temp': {
    member: 'persistTempAsset',
    ...everyRole,
    call: signature<(filename: string, data: ArrayBuffer) => string>(2),
  },
  'file:delete-path': {
    member: 'deleteFilePath',
    ...everyRole,
    bridges: ['main', 'export'],
    call: signature<(filePath: string) => void>(1),
  },
  'export:consume-pending-job': {
    member: 'consumePendingExportJob',
    roles: ['export'],
    bridges: ['main', 'export'],
    call: signature<(jobId: string) => ExportStartRequest>(1),
  },
  'export:report-update': {
    member: 'reportExportJobUpdate',
    roles: ['export'],
    bridges: ['main', 'export'],
    call: signature<(update: ExportJobUpdate) => void>(1),
  },
  'export-output:open': {
    member: 'openExportOutput',
    ...exportRunner,
    call: signature<(filePath: string) => string>(1),
  },
  'export-output:write': {
    member: 'writeExportOutput',
    ...exportRunner,
    call: signature<(token: string, position: number, data: ArrayBuffer) => void>(3),
  },
  'export-output:finalize': {
    member: 'finalizeExportOutput',
    ...exportRunner,
    call: signature<(token: string) => void>(1),
  },
  'export-output:abort': {
    member: 'abortExportOutput',
    ...exportRunner,
    call: signature<(token: string) => void>(1),
  },
  'file:promote': {
    member: 'promoteFile',
    ...exportRunner,
    call: signature<(tempPath: string, finalPath: string) => void>(2),
  },
});

/**
 * The cancel order wraps the job id in an object, unlike `export:cancel`, which takes the bare
 * string. It names the `export` bridge as well as `main`, so the window that renders can hear it.
 */
export const exportPushes = definePushes({
  'export:job-update': { member: 'onExportJobUpdate', call: signature<(snapshot: ExportJobSnapshot) => void>(1) },
  'export:job-cancel': {
    member: 'onExportJobCancel',
    bridges: ['main', 'export'],
    call: signature<(order: { jobId: string }) => void>(1),
  },
});
