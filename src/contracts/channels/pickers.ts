import { defineIncoming, definePushes, signature } from './define';

export const pickersIncoming = defineIncoming({
  'open-window-select': { member: 'openWindowSelect', call: signature<(opts: unknown) => unknown>(1) },
  'close-window-select': { member: 'closeWindowSelect', call: signature<() => unknown>() },
  'hide-window-select': { member: 'hideWindowSelect', call: signature<() => unknown>() },
  'get-window-bounds': { member: 'getWindowBounds', call: signature<() => unknown>() },
  'get-window-icons': { member: 'getWindowIcons', call: signature<() => unknown>() },
  /** The capture sources of kind window; the main bridge looks one up in them. */
  'get-window-source-ids': { call: signature<() => string[]>() },
  'open-display-select': { member: 'openDisplaySelect', call: signature<() => unknown>() },
  'close-display-select': { member: 'closeDisplaySelect', call: signature<() => unknown>() },
  'hide-display-select': { member: 'hideDisplaySelect', call: signature<() => unknown>() },
  'get-displays': { member: 'getDisplays', call: signature<() => unknown>() },
  'get-cursor-point': { member: 'getCursorPoint', call: signature<() => unknown>() },
  'get-overlay-bounds': { member: 'getOverlayBounds', call: signature<() => unknown>() },
  'window-selection-result': {
    member: 'sendWindowSelection',
    oneWay: true,
    call: signature<(payload: unknown) => void>(1),
  },
  'window-selection-cancel': { member: 'cancelWindowSelection', oneWay: true, call: signature<() => void>() },
  'display-selection-result': {
    member: 'sendDisplaySelection',
    oneWay: true,
    call: signature<(payload: unknown) => void>(1),
  },
  'display-selection-cancel': { member: 'cancelDisplaySelection', oneWay: true, call: signature<() => void>() },
});

export const pickersPushes = definePushes({
  'window-selected': { member: 'onWindowSelected', call: signature<(data: unknown) => void>(1) },
  'window-selection-cancelled': { member: 'onWindowSelectionCancelled', call: signature<() => void>() },
  'display-selected': { member: 'onDisplaySelected', call: signature<(data: unknown) => void>(1) },
  'display-selection-cancelled': { member: 'onDisplaySelectionCancelled', call: signature<() => void>() },
});
