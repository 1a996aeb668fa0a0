/*
 * Declares the calls that open, hide and close the window and display pickers, and those that feed
 * the pickers with windows, icons, displays and the cursor's place. Opening a picker returns
 * nothing. The choice travels in two hops instead: the picker sends a one-way result or
 * cancellation, and the page that waits for it gets the matching push.
 */
import type { GlobalRectangle, Point } from '../base/geometry';
import type { DockIntent } from '../capture/dock';
import type { DisplayInfo, DisplaySelection, WindowInfo, WindowSelection } from '../capture/screen-sources';
import { defineIncoming, definePushes, signature } from './define';

/**
 * Both pickers take these options. Leaving the field out has the same meaning as false.
 */
export interface PickerOptions {
  /** True if the window or display picker takes the keyboard. Otherwise the application in front keeps it. */
  takesKeyboard?: boolean;
}

/**
 * A window selection needs no more than `windowId`, so `{ windowId: 7 }` is a complete message.
 * The other fields are optional, and the type leaves out `captureBounds`, which the picker
 * therefore can't supply. `get-window-source-ids` has no `member`, unlike the other entries here.
 * The icons are keyed by number, but JavaScript turns such keys into strings, so `Object.keys`
 * gives '7' and not 7.
 */
export const pickersIncoming = defineIncoming({
  'open-window-select': {
    member: 'openWindowSelect',
    call: signature<(options?: PickerOptions & { intent?: DockIntent }) => void>(1),
  },
  'close-window-select': { member: 'closeWindowSelect', call: signature<() => void>() },
  'hide-window-select': { member: 'hideWindowSelect', call: signature<() => void>() },
  /** Returns the windows that the open window picker shows, or reads them again on request. */
  'get-window-bounds': {
    member: 'getWindowBounds',
    call: signature<(options?: { isReadAnew: boolean }) => WindowInfo[]>(1),
  },
  'get-window-icons': { member: 'getWindowIcons', call: signature<() => Record<number, string>>() },
  /** Returns the ids of the windows' capture sources. */
  'get-window-source-ids': { call: signature<() => string[]>() },
  'open-display-select': { member: 'openDisplaySelect', call: signature<(options?: PickerOptions) => void>(1) },
  'close-display-select': { member: 'closeDisplaySelect', call: signature<() => void>() },
  'hide-display-select': { member: 'hideDisplaySelect', call: signature<() => void>() },
  'get-displays': { member: 'getDisplays', call: signature<() => DisplayInfo[]>() },
  'get-cursor-point': { member: 'getCursorPoint', call: signature<() => Point>() },
  'get-overlay-bounds': { member: 'getOverlayBounds', call: signature<() => GlobalRectangle | null>() },
  'window-selection-result': {
    member: 'sendWindowSelection',
    oneWay: true,
    call: signature<
      (selection: Pick<WindowSelection, 'windowId'> & Partial<Omit<WindowSelection, 'captureBounds'>>) => void
    >(1),
  },
  'window-selection-cancel': { member: 'cancelWindowSelection', oneWay: true, call: signature<() => void>() },
  'display-selection-result': {
    member: 'sendDisplaySelection',
    oneWay: true,
    call: signature<(selection: { displayId: number }) => void>(1),
  },
  'display-selection-cancel': { member: 'cancelDisplaySelection', oneWay: true, call: signature<() => void>() },
});

/**
 * `window-selected` carries a full `WindowSelection`, more than the picker has to send, so the
 * missing fields must be filled in between the two messages. A page that waits for a choice has to
 * listen for the cancellation too, or it waits on.
 */
export const pickersPushes = definePushes({
  'window-selected': { member: 'onWindowSelected', call: signature<(selection: WindowSelection) => void>(1) },
  'window-selection-cancelled': { member: 'onWindowSelectionCancelled', call: signature<() => void>() },
  'display-selected': { member: 'onDisplaySelected', call: signature<(selection: DisplaySelection) => void>(1) },
  'display-selection-cancelled': { member: 'onDisplaySelectionCancelled', call: signature<() => void>() },
});
