/*
 * Describes how pages and the main process coordinate the selection of a screen area. Pages open,
 * lock, hide and close the overlay with requests, and report the drawing itself with one-way
 * messages. Pushes then tell pages about the area, the grid and the loupe picture. No entry sets
 * `roles` or `bridges`, so all of this belongs to `app` windows and the main bridge.
 */
import type { DisplayRectangle, GlobalRectangle } from '../base/geometry';
import type {
  AreaOverlayMessage,
  AreaPreset,
  DisplayArea,
  LoupeScreenshot,
  OpenAreaOverlayOptions,
} from '../capture/area-selection';
import type { DisplayPlace } from '../capture/dock';
import { defineIncoming, definePushes, signature } from './define';

/**
 * Overlay commands such as `lockAreaOverlay` return nothing but are still requests, so a page can
 * wait for their answer before its next step. The one-way messages give no such signal. A
 * selection result may be null, whereas a preview must carry a rectangle. The two `…-applied`
 * messages return a numeric token, so that an acknowledgement can be told apart from one for an
 * earlier reset or preset.
 */
export const areaSelectionIncoming = defineIncoming({
  'get-area-display': { member: 'getAreaDisplay', call: signature<() => DisplayPlace | null>() },
  'open-area-overlay': { member: 'openAreaOverlay', call: signature<(options?: OpenAreaOverlayOptions) => void>(1) },
  'begin-capture-area-selection': {
    member: 'beginCaptureAreaSelection',
    call: signature<(options?: Pick<OpenAreaOverlayOptions, 'hideDesktopIcons' | 'activate'>) => void>(1),
  },
  'close-area-overlay': { member: 'closeAreaOverlay', call: signature<() => void>() },
  'hide-area-overlay': { member: 'hideAreaOverlay', call: signature<() => void>() },
  'lock-area-overlay': { member: 'lockAreaOverlay', call: signature<() => void>() },
  'unlock-area-overlay': { member: 'unlockAreaOverlay', call: signature<() => void>() },
  'get-area-rect': { member: 'getAreaRect', call: signature<() => DisplayArea | null>() },
  'apply-area-preset': { member: 'applyAreaPreset', call: signature<(preset: AreaPreset) => void>(1) },
  'get-area-grid': { member: 'getAreaGrid', call: signature<() => boolean>() },
  'get-loupe-screenshot': { member: 'getLoupeScreenshot', call: signature<() => LoupeScreenshot | null>() },
  'area-capture:renderer-entered': {
    member: 'markAreaCaptureRendererEntered',
    oneWay: true,
    call: signature<() => void>(),
  },
  'area-selection-result': {
    member: 'sendAreaSelection',
    oneWay: true,
    call: signature<(rect: DisplayRectangle | null) => void>(1),
  },
  'area-selection-preview': {
    member: 'sendAreaSelectionPreview',
    oneWay: true,
    call: signature<(rect: DisplayRectangle) => void>(1),
  },
  'area-selection-confirm': { member: 'confirmAreaSelection', oneWay: true, call: signature<() => void>() },
  'area-selection-cancel': { member: 'cancelAreaSelection', oneWay: true, call: signature<() => void>() },
  'area-overlay-ready': { member: 'areaOverlayReady', oneWay: true, call: signature<() => void>() },
  'area-reset-applied': { member: 'areaResetApplied', oneWay: true, call: signature<(token: number) => void>(1) },
  'area-preset-applied': { member: 'areaPresetApplied', oneWay: true, call: signature<(token: number) => void>(1) },
  'set-area-grid': { member: 'setAreaGrid', oneWay: true, call: signature<(show: boolean) => void>(1) },
  'area-drawing-active': {
    member: 'sendAreaDrawingActive',
    oneWay: true,
    call: signature<(active: boolean) => void>(1),
  },
});

/**
 * Pages send a `DisplayRectangle`, but listeners receive a `DisplayArea`, so the two payloads
 * aren't interchangeable. `overlay-bounds` uses global coordinates instead. `area-drawing-active`
 * exists in both directions with the same boolean. `loupe-screenshot-cleared` carries a generation
 * number rather than a picture, so a listener can tell which picture it concerns.
 */
export const areaSelectionPushes = definePushes({
  'area-rect-updated': { member: 'onAreaRectUpdated', call: signature<(area: DisplayArea) => void>(1) },
  'area-rect-preview-updated': {
    member: 'onAreaRectPreviewUpdated',
    call: signature<(area: DisplayArea) => void>(1),
  },
  'area-selection-confirmed': { member: 'onAreaSelectionConfirmed', call: signature<() => void>() },
  'area-cancelled': { member: 'onAreaCancelled', call: signature<() => void>() },
  'overlay-bounds': { member: 'onOverlayBounds', call: signature<(bounds: GlobalRectangle) => void>(1) },
  'area-message': { member: 'onAreaMessage', call: signature<(message: AreaOverlayMessage) => void>(1) },
  'loupe-screenshot': { member: 'onLoupeScreenshot', call: signature<(screenshot: LoupeScreenshot) => void>(1) },
  'loupe-screenshot-cleared': { member: 'onLoupeScreenshotCleared', call: signature<(generation: number) => void>(1) },
  'area-grid': { member: 'onAreaGrid', call: signature<(show: boolean) => void>(1) },
  'area-drawing-active': { member: 'onAreaDrawingActive', call: signature<(active: boolean) => void>(1) },
});
