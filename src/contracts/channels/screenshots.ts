/*
 * Declares the calls that take a screenshot, drive the preview shown after it, and recognize text
 * in an image. Most preview calls pass a `CapturePreviewAction`, which says what they act on. The
 * main process steers the preview page through the pushes, and the page reports back with one-way
 * messages when it is ready or a drag starts.
 */
import type { ActionResult, DialogResult } from '../base/action-result';
import type {
  CapturePreviewAction,
  CapturePreviewPayload,
  CaptureTakeOptions,
  CaptureTakeResult,
  OcrTextRegion,
} from '../capture/screenshot';
import { defineIncoming, definePushes, signature } from './define';

/**
 * Copy, edit and delete return an `ActionResult`, so the caller has to check for failure, whereas
 * extend, release and close return nothing. Copying also needs the image's path beside the usual
 * action. There are two ready messages: `capture-preview:renderer-ready` has no argument and
 * speaks for the page as a whole, while `capture-preview:ready` names an action.
 */
export const screenshotsIncoming = defineIncoming({
  'capture:take': { member: 'captureTake', call: signature<(options: CaptureTakeOptions) => CaptureTakeResult>(1) },
  'capture-preview:extend': {
    member: 'capturePreviewExtend',
    call: signature<(action: CapturePreviewAction) => void>(1),
  },
  'capture-preview:release': {
    member: 'capturePreviewRelease',
    call: signature<(action: CapturePreviewAction) => void>(1),
  },
  'capture-preview:close': {
    member: 'capturePreviewClose',
    call: signature<(action: CapturePreviewAction) => void>(1),
  },
  'capture-preview:copy': {
    member: 'capturePreviewCopy',
    call: signature<(action: CapturePreviewAction & { path: string }) => ActionResult>(1),
  },
  'capture-preview:edit': {
    member: 'capturePreviewEdit',
    call: signature<(action: CapturePreviewAction) => ActionResult>(1),
  },
  'capture-preview:delete': {
    member: 'capturePreviewDelete',
    call: signature<(action: CapturePreviewAction) => ActionResult>(1),
  },
  'capture:select-ocr-image': {
    member: 'captureSelectOcrImage',
    call: signature<() => DialogResult<{ path: string }>>(),
  },
  'capture:recognize-text': {
    member: 'captureRecognizeText',
    call: signature<(pngPath: string) => ActionResult<{ regions: OcrTextRegion[] }>>(1),
  },
  'capture-preview:start-drag': {
    member: 'capturePreviewStartDrag',
    oneWay: true,
    call: signature<(action: CapturePreviewAction) => void>(1),
  },
  'capture-preview:renderer-ready': {
    member: 'capturePreviewRendererReady',
    oneWay: true,
    call: signature<() => void>(),
  },
  'capture-preview:ready': {
    member: 'capturePreviewReady',
    oneWay: true,
    call: signature<(action: CapturePreviewAction) => void>(1),
  },
});

/**
 * `capture-preview:drag-finished` is the counterpart of the one-way `capture-preview:start-drag`,
 * which can't report the end itself. Apart from `capture-preview:show`, these events carry no
 * data, so a listener has to apply them to the preview it holds at that moment.
 */
export const screenshotsPushes = definePushes({
  'capture-preview:show': {
    member: 'onCapturePreviewShow',
    call: signature<(payload: CapturePreviewPayload) => void>(1),
  },
  'capture-preview:reset': { member: 'onCapturePreviewReset', call: signature<() => void>() },
  'capture-preview:drag-finished': { member: 'onCapturePreviewDragFinished', call: signature<() => void>() },
  'capture-preview:will-close': { member: 'onCapturePreviewWillClose', call: signature<() => void>() },
});
