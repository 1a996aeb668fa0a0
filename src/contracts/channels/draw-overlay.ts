import { defineIncoming, definePushes, signature } from './define';

export const drawOverlayIncoming = defineIncoming({
  'open-draw-overlay': { member: 'openDrawOverlay', call: signature<() => unknown>() },
  'prepare-draw-overlay': { member: 'prepareDrawOverlay', call: signature<() => unknown>() },
  'close-draw-overlay': { member: 'closeDrawOverlay', call: signature<() => unknown>() },
  'finish-draw-overlay': { member: 'finishDrawOverlay', call: signature<() => unknown>() },
  'set-draw-color': { member: 'setDrawColor', call: signature<(color: string) => unknown>(1) },
  'get-draw-color': { member: 'getDrawColor', call: signature<() => unknown>() },
  'request-close-drawing': { member: 'requestCloseDrawing', call: signature<() => unknown>() },
  'draw-forward-click': { member: 'forwardDrawClick', call: signature<() => unknown>() },
  'draw-forward-scroll': {
    member: 'forwardDrawScroll',
    call: signature<(deltaX: number, deltaY: number) => unknown>(2),
  },
  'annotation:start': { member: 'startAnnotationRecording', call: signature<(config: unknown) => unknown>(1) },
  'annotation:pause': { member: 'pauseAnnotationRecording', call: signature<() => unknown>() },
  'annotation:resume': { member: 'resumeAnnotationRecording', call: signature<() => unknown>() },
  'annotation:stop': { member: 'stopAnnotationRecording', call: signature<() => unknown>() },
  'annotation:terminate': { member: 'terminateAnnotationRecording', call: signature<() => unknown>() },
  'draw-annotation-finish': { member: 'drawAnnotationFinish', call: signature<() => unknown>() },
  'draw-overlay-ready': { member: 'drawOverlayReady', oneWay: true, call: signature<() => void>() },
  'draw-annotation-start': {
    member: 'drawAnnotationStart',
    oneWay: true,
    call: signature<(payload: unknown) => void>(1),
  },
  'draw-annotation-point': {
    member: 'drawAnnotationPoint',
    oneWay: true,
    call: signature<(payload: unknown) => void>(1),
  },
  'draw-annotation-end': { member: 'drawAnnotationEnd', oneWay: true, call: signature<(id: string) => void>(1) },
});

export const drawOverlayPushes = definePushes({
  'draw-color': { member: 'onDrawColor', call: signature<(color: string) => void>(1) },
  'draw-closed': { member: 'onDrawClosed', call: signature<() => void>() },
  'draw-close-requested': { member: 'onDrawCloseRequested', call: signature<() => void>() },
  'draw-finish': { member: 'onDrawFinish', call: signature<() => void>() },
  'draw-target-bounds': { member: 'onDrawTargetBounds', call: signature<(bounds: unknown) => void>(1) },
});
