import { defineIncoming, definePushes, signature } from './define';

export const dockIncoming = defineIncoming({
  'set-recording-draw-shortcut-active': {
    member: 'setRecordingDrawShortcutActive',
    call: signature<(active: boolean) => unknown>(1),
  },
  'minimize-dock': { member: 'minimizeDock', call: signature<() => unknown>() },
  'show-dock': { member: 'showDock', call: signature<() => unknown>() },
  'dock:begin-reposition': { member: 'beginDockReposition', call: signature<() => unknown>() },
  'dock:end-reposition': { member: 'endDockReposition', call: signature<() => unknown>() },
  'get-dock-display': { member: 'getDockDisplay', call: signature<() => unknown>() },
  'dock:shortcut-rendered': { member: 'dockShortcutRendered', call: signature<() => unknown>() },
  'resize-dock': { member: 'resizeDock', call: signature<(width: number, height: number) => unknown>(2) },
  'set-dock-interactive-hold': { member: 'setDockInteractiveHold', call: signature<(hold: boolean) => unknown>(1) },
  'set-dock-keyboard-focus': { member: 'setDockKeyboardFocus', call: signature<(focusable: boolean) => unknown>(1) },
  'dock:watch-esc': { member: 'watchDockEsc', oneWay: true, call: signature<(enable: boolean) => void>(1) },
  'dock:shortcut-surface': {
    member: 'setDockShortcutSurface',
    oneWay: true,
    call: signature<(surface: unknown) => void>(1),
  },
  'dock:surface-mounted': {
    member: 'reportDockSurfaceMounted',
    oneWay: true,
    call: signature<(surface: unknown) => void>(1),
  },
  'dock:content-bounds': {
    member: 'reportDockContentBounds',
    oneWay: true,
    call: signature<(rect: unknown) => void>(1),
  },
});

export const dockPushes = definePushes({
  'dock:esc-fired': { member: 'onDockEscFired', call: signature<() => void>() },
  'dock:shortcut-command': {
    member: 'onDockShortcutCommand',
    call: signature<(command: unknown, options: { reveal: boolean }) => void>(2),
  },
  'recording:toggle-draw': { member: 'onRecordingDrawToggle', call: signature<() => void>() },
});
