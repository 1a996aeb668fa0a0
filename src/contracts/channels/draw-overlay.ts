/*
 * Describes the messages for drawing on the screen during a recording. Requests open and close the
 * overlay, set its color and control the annotation recording. The strokes themselves travel as a
 * series of one-way messages, and pushes tell pages about the color, the target's bounds and the
 * end of drawing.
 */
import type { GlobalRectangle } from '../base/geometry';
import { defineIncoming, definePushes, signature } from './define';

/** Position of the pen in global points. */
export interface PenPosition {
  /**
   * Links the messages of one stroke: its start, its points and its end carry the same id.
   */
  id: string;
  screenX: number;
  screenY: number;
}

/**
 * A stroke is one start, any number of points, and an end. Only the start carries a color, so a
 * point can't change it, and the end carries just the id. These messages are one-way, so the pen
 * needn't wait for an answer at each point. `annotation:start` accepts a null `windowId`, and
 * `annotation:stop` may answer null instead of a string.
 */
export const drawOverlayIncoming = defineIncoming({
  'open-draw-overlay': { member: 'openDrawOverlay', call: signature<() => void>() },
  'prepare-draw-overlay': { member: 'prepareDrawOverlay', call: signature<() => void>() },
  'close-draw-overlay': { member: 'closeDrawOverlay', call: signature<() => void>() },
  'finish-draw-overlay': { member: 'finishDrawOverlay', call: signature<() => void>() },
  'set-draw-color': { member: 'setDrawColor', call: signature<(color: string) => void>(1) },
  'get-draw-color': { member: 'getDrawColor', call: signature<() => string>() },
  'request-close-drawing': { member: 'requestCloseDrawing', call: signature<() => void>() },
  /** Clicks in the application below the drawing overlay. No other window may call this channel or the next. */
  'draw-forward-click': { member: 'forwardDrawClick', call: signature<() => void>() },
  'draw-forward-scroll': {
    member: 'forwardDrawScroll',
    call: signature<(deltaX: number, deltaY: number) => void>(2),
  },
  'annotation:start': {
    member: 'startAnnotationRecording',
    call: signature<(recorded: { windowId: number | null }) => null>(1),
  },
  'annotation:pause': { member: 'pauseAnnotationRecording', call: signature<() => void>() },
  'annotation:resume': { member: 'resumeAnnotationRecording', call: signature<() => void>() },
  'annotation:stop': { member: 'stopAnnotationRecording', call: signature<() => string | null>() },
  'annotation:terminate': { member: 'terminateAnnotationRecording', call: signature<() => void>() },
  'draw-annotation-finish': { member: 'drawAnnotationFinish', call: signature<() => void>() },
  'draw-overlay-ready': { member: 'drawOverlayReady', oneWay: true, call: signature<() => void>() },
  'draw-annotation-start': {
    member: 'drawAnnotationStart',
    oneWay: true,
    call: signature<(start: PenPosition & { color: string }) => void>(1),
  },
  'draw-annotation-point': {
    member: 'drawAnnotationPoint',
    oneWay: true,
    call: signature<(point: PenPosition) => void>(1),
  },
  'draw-annotation-end': { member: 'drawAnnotationEnd', oneWay: true, call: signature<(id: string) => void>(1) },
});

/**
 * `draw-color` reports a color to listeners, and `getDrawColor` lets a page ask for it without
 * waiting for a push. The target's bounds may be null, so a listener must handle having none.
 */
export const drawOverlayPushes = definePushes({
  'draw-color': { member: 'onDrawColor', call: signature<(color: string) => void>(1) },
  'draw-closed': { member: 'onDrawClosed', call: signature<() => void>() },
  'draw-close-requested': { member: 'onDrawCloseRequested', call: signature<() => void>() },
  'draw-finish': { member: 'onDrawFinish', call: signature<() => void>() },
  'draw-target-bounds': { member: 'onDrawTargetBounds', call: signature<(bounds: GlobalRectangle | null) => void>(1) },
});
