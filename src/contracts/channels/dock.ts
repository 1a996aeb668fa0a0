/*
 * Describes how the dock's page and the main process agree on the dock's size, focus, position and
 * shortcuts. The page reports its surface and content bounds one way, and shortcut presses come
 * back as pushes. All entries use the default role and bridge.
 */
import type {
  DisplayPlace,
  DockContentBounds,
  DockShortcutCommand,
  DockShortcutOptions,
  DockShortcutSurface,
} from '../capture/dock';
import { defineIncoming, definePushes, signature } from './define';

/**
 * `setRecordingDrawShortcutActive` answers with a boolean, so it can't be one-way like
 * `watchDockEsc`. Repositioning is split into a begin and an end request, and a caller that sends
 * the first must also send the second. `dock:shortcut-surface` and `dock:surface-mounted` carry
 * the same type but are separate messages.
 */
export const dockIncoming = defineIncoming({
  'set-recording-draw-shortcut-active': {
    member: 'setRecordingDrawShortcutActive',
    call: signature<(active: boolean) => boolean>(1),
  },
  'minimize-dock': { member: 'minimizeDock', call: signature<() => void>() },
  'show-dock': { member: 'showDock', call: signature<() => void>() },
  'dock:begin-reposition': { member: 'beginDockReposition', call: signature<() => void>() },
  'dock:end-reposition': { member: 'endDockReposition', call: signature<() => void>() },
  'get-dock-display': { member: 'getDockDisplay', call: signature<() => DisplayPlace | null>() },
  'dock:shortcut-rendered': { member: 'dockShortcutRendered', call: signature<() => void>() },
  'resize-dock': { member: 'resizeDock', call: signature<(width: number, height: number) => void>(2) },
  'set-dock-interactive-hold': { member: 'setDockInteractiveHold', call: signature<(hold: boolean) => void>(1) },
  'set-dock-keyboard-focus': { member: 'setDockKeyboardFocus', call: signature<(focusable: boolean) => void>(1) },
  'dock:watch-esc': { member: 'watchDockEsc', oneWay: true, call: signature<(enable: boolean) => void>(1) },
  'dock:set-area-preset-shortcuts': {
    member: 'setAreaPresetShortcuts',
    oneWay: true,
    call: signature<(count: number) => void>(1),
  },
  'dock:shortcut-surface': {
    member: 'setDockShortcutSurface',
    oneWay: true,
    call: signature<(surface: DockShortcutSurface) => void>(1),
  },
  'dock:surface-mounted': {
    member: 'reportDockSurfaceMounted',
    oneWay: true,
    call: signature<(surface: DockShortcutSurface) => void>(1),
  },
  'dock:content-bounds': {
    member: 'reportDockContentBounds',
    oneWay: true,
    call: signature<(bounds: DockContentBounds) => void>(1),
  },
});

/**
 * A shortcut command always comes with its options as a second argument. `onRecordingDrawToggle`
 * carries no state, so its listener must know whether drawing is on.
 */
export const dockPushes = definePushes({
  'dock:esc-fired': { member: 'onDockEscFired', call: signature<() => void>() },
  'dock:shortcut-command': {
    member: 'onDockShortcutCommand',
    call: signature<(command: DockShortcutCommand, options: DockShortcutOptions) => void>(2),
  },
  'recording:toggle-draw': { member: 'onRecordingDrawToggle', call: signature<() => void>() },
});
