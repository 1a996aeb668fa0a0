import { defineIncoming, definePushes, signature } from './define';

export const editorsIncoming = defineIncoming({
  'open-editor-window': { member: 'openEditorWindow', call: signature<(recordingDataPath: unknown) => unknown>(1) },
  'consume-pending-editor-data': { member: 'consumePendingEditorData', call: signature<() => unknown>() },
  'show-editor-window': { member: 'showEditorWindow', call: signature<() => unknown>() },
  'consume-pending-capture-data': { member: 'consumePendingCaptureData', call: signature<() => unknown>() },
  'capture-editor:save-manifest': { member: 'saveCaptureManifest', call: signature<(payload: unknown) => unknown>(1) },
  'capture-editor:save-image': { member: 'saveCaptureImage', call: signature<(payload: unknown) => unknown>(1) },
  'capture-editor:save-project': { member: 'saveCaptureProject', call: signature<(payload: unknown) => unknown>(1) },
  'capture-editor:open-project': { member: 'openCaptureProject', call: signature<() => unknown>() },
  'capture-editor:copy-to-clipboard': {
    member: 'captureEditorCopyToClipboard',
    call: signature<(payload: unknown) => unknown>(1),
  },
  'capture-editor:export': { member: 'captureEditorExport', call: signature<(payload: unknown) => unknown>(1) },
  'editor-recovery:begin': {
    member: 'beginEditorRecovery',
    record: ['kind'],
    call: signature<(kind: unknown) => unknown>(1),
  },
  'editor-recovery:checkpoint': {
    member: 'writeEditorRecoveryCheckpoint',
    call: signature<(input: unknown) => unknown>(1),
  },
  'editor-recovery:sidecar': { member: 'writeEditorRecoverySidecar', call: signature<(input: unknown) => unknown>(1) },
  'editor-recovery:rebase': { member: 'rebaseEditorRecovery', call: signature<(input: unknown) => unknown>(1) },
  'editor-recovery:get-status': { member: 'getEditorRecoveryStatus', call: signature<() => unknown>() },
  'editor-recovery:continue': { member: 'continueEditorRecovery', call: signature<(sessionId: string) => unknown>(1) },
  'editor-recovery:discard': { member: 'discardEditorRecovery', call: signature<(sessionId: string) => unknown>(1) },
  'capture-editor:flush-complete': {
    oneWay: true,
    call: signature<(completion: { token: string; ok: true } | { token: string; ok: false; error: string }) => void>(1),
  },
  'editor:close-request-received': { oneWay: true, call: signature<(receipt: { token: string }) => void>(1) },
  'editor:close-decision': {
    oneWay: true,
    /** With an `error` nobody agreed to close: the editor could not ask, and what it holds must stay recoverable. */
    call: signature<(decision: { token: string; confirmed: unknown; error?: string }) => void>(1),
  },
});

export const editorsPushes = definePushes({
  'open-editor': { member: 'onOpenEditor', call: signature<(dataPath: unknown) => void>(1) },
  'editor-recovery:status-changed': {
    member: 'onEditorRecoveryStatusChange',
    call: signature<(status: unknown) => void>(1),
  },
  'editor-recovery:fallback-notice': {
    member: 'onEditorRecoveryFallbackNotice',
    call: signature<(message: string) => void>(1),
  },
  'capture-editor:flush-request': { call: signature<(token: string) => void>(1) },
  'editor:close-request': { call: signature<(token: string) => void>(1) },
});
