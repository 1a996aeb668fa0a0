import type { ActionResult, DialogResult } from '../base/action-result';
import type { CaptureEditorLaunchData, CaptureSaveReason, EditorKind, RecoverySummary } from '../editing/editor-launch';
import type { CaptureExportFormat } from '../project/capture-manifest';
import { defineIncoming, definePushes, signature } from './define';

export const editorsIncoming = defineIncoming({
  'open-editor-window': { member: 'openEditorWindow', call: signature<(recordingDataJson: string) => void>(1) },
  'consume-pending-editor-data': { member: 'consumePendingEditorData', call: signature<() => string | null>() },
  'show-editor-window': { member: 'showEditorWindow', call: signature<() => void>() },
  /** Sent by a recording editor when it begins or ceases to be empty. The next recording replaces an empty editor. */
  'editor:tell-emptiness': {
    member: 'tellEditorIsEmpty',
    oneWay: true,
    call: signature<(isEmpty: boolean) => void>(1),
  },
  /** Sent by an editor that will close, but is still preparing an export. */
  'hide-editor-until-closed': { member: 'hideEditorUntilClosed', call: signature<() => void>() },
  'consume-pending-capture-data': {
    member: 'consumePendingCaptureData',
    call: signature<() => CaptureEditorLaunchData | null>(),
  },
  'capture-editor:save-manifest': {
    member: 'saveCaptureManifest',
    call: signature<(save: { manifestJson: string; reason: CaptureSaveReason }) => DialogResult<{ path: string }>>(1),
  },
  'capture-editor:save-image': {
    member: 'saveCaptureImage',
    call: signature<(save: { pngData: Uint8Array }) => ActionResult>(1),
  },
  'capture-editor:save-project': {
    member: 'saveCaptureProject',
    call: signature<
      (save: {
        manifestJson: string;
        projectDir?: string;
        autoSave?: boolean;
        exportedFilePath?: string;
        saveAs?: boolean;
        /** `pngPath` is the picture file that the editor edits from now on. */
      }) => DialogResult<{ projectDir: string; pngPath: string }>
    >(1),
  },
  /**
   * Saves the edits of a screenshot that isn't part of a project, before its editor closes. Returns the project that
   * contains the edits now, if any.
   */
  'capture-editor:complete-project': {
    member: 'completeCaptureProject',
    call: signature<(edits: { manifestJson: string }) => DialogResult<{ projectDir: string | null }>>(1),
  },
  'capture-editor:open-project': {
    member: 'openCaptureProject',
    call: signature<() => DialogResult<{ projectDir: string }>>(),
  },
  'capture-editor:copy-to-clipboard': {
    member: 'captureEditorCopyToClipboard',
    call: signature<(copy: { pngData: Uint8Array }) => ActionResult>(1),
  },
  'capture-editor:export': {
    member: 'captureEditorExport',
    call: signature<
      (picture: {
        imageData: Uint8Array;
        format: CaptureExportFormat;
        suggestedName?: string;
      }) => DialogResult<{ path: string }>
    >(1),
  },
  'editor-recovery:begin': {
    member: 'beginEditorRecovery',
    record: ['kind'],
    call: signature<(kind: EditorKind) => { sessionId: string }>(1),
  },
  'editor-recovery:checkpoint': {
    member: 'writeEditorRecoveryCheckpoint',
    call: signature<(checkpoint: { sessionId: string; checkpointJson: string }) => { changed: boolean }>(1),
  },
  'editor-recovery:sidecar': {
    member: 'writeEditorRecoverySidecar',
    /**
     * Stores a file that belongs to an editor's unsaved work. `filePath` is null if the size limit for such files is
     * reached.
     */
    call: signature<
      (sidecar: { sessionId: string; data: ArrayBuffer; extension: string }) => { filePath: string | null }
    >(1),
  },
  'editor-recovery:rebase': {
    member: 'rebaseEditorRecovery',
    call: signature<(base: { sessionId: string; launchPayload: string }) => { ok: true }>(1),
  },
  'editor-recovery:get-status': { member: 'getEditorRecoveryStatus', call: signature<() => RecoverySummary | null>() },
  'editor-recovery:continue': { member: 'continueEditorRecovery', call: signature<(sessionId?: string) => boolean>(1) },
  'editor-recovery:discard': { member: 'discardEditorRecovery', call: signature<(sessionId: string) => boolean>(1) },
  'capture-editor:flush-complete': {
    oneWay: true,
    call: signature<(completion: { token: string; ok: true } | { token: string; ok: false; error: string }) => void>(1),
  },
  'editor:close-request-received': { oneWay: true, call: signature<(receipt: { token: string }) => void>(1) },
  'editor:close-decision': {
    oneWay: true,
    /**
     * Answers whether an editor may close. An `error` means that the editor couldn't ask the user, so its work must
     * stay recoverable.
     */
    call: signature<(decision: { token: string; confirmed: unknown; error?: string }) => void>(1),
  },
});

export const editorsPushes = definePushes({
  'editor:edit-command': { member: 'onEditCommand', call: signature<(command: 'undo' | 'redo' | 'delete') => void>(1) },
  'open-editor': { member: 'onOpenEditor', call: signature<(recordingDataJson: string) => void>(1) },
  'editor-recovery:status-changed': {
    member: 'onEditorRecoveryStatusChange',
    call: signature<(summary: RecoverySummary | null) => void>(1),
  },
  'editor-recovery:fallback-notice': {
    member: 'onEditorRecoveryFallbackNotice',
    call: signature<(message: string) => void>(1),
  },
  'capture-editor:flush-request': { call: signature<(token: string) => void>(1) },
  'editor:close-request': { call: signature<(token: string) => void>(1) },
});
