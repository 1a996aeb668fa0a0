/*
 * Lets the user pick a window or a display on overlays and reports the outcome to the dock. An
 * open request shows a picker, and its page later sends a result or a cancellation. A result is
 * checked, the overlays are hidden and the dock gets the choice. Cancelling from the page, through
 * the exported service or by losing the last overlay runs the same function for each picker. The
 * pickers and the intent are module state, so there is one of each for the whole process.
 */
import { BrowserWindow, screen } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import type { DockIntent } from '#contracts/capture/dock';
import type { DisplayInfo, WindowSelection } from '#contracts/capture/screen-sources';
import { registerIpc, registerIpcEvent } from '../../shell/ipc/register-ipc';
import { windowBounds } from '../desktop/window-bounds';
import { forgetWindowIcons, getWindowIcons, prepareWindowIcons } from '../desktop/window-icons';
import { sendToDock } from '../dock/send-to-dock';
import { PickerOverlays } from './picker-overlays';

/** Controls the overlays on which the user picks a window or a display. */
export interface PickerService {
  readonly isWindowPickerShown: boolean;
  readonly isDisplayPickerShown: boolean;
  /** Hides the window picker and keeps it for the next use. */
  hideWindowSelectionOverlay(): void;
  /**
   * Destroys the overlays at once, and the window icons are forgotten with them.
   */
  closeWindowSelectionOverlay(): void;
  closeDisplaySelectionOverlay(): void;
  /** Cancels the window picker and notifies the dock. */
  cancelWindowSelection(): void;
  cancelDisplaySelection(): void;
}

/**
 * The icons are forgotten whenever the overlays are closed, which includes the idle timer that
 * runs after hiding. Until then, reopening the picker can still use them.
 */
const windowPicker = new PickerOverlays(
  { route: '/window-select', title: 'Window picker' },
  { handleLost: cancelWindowSelection, handleClosed: forgetWindowIcons },
);
const displayPicker = new PickerOverlays(
  { route: '/display-select', title: 'Display picker' },
  { handleLost: cancelDisplaySelection },
);

/** Whether the user picks a window for a recording or for a screenshot. */
let intent: DockIntent = 'record';

/**
 * Accepts nothing but a literal true, so missing or malformed options leave the focus where it is.
 */
const takesKeyboard = (options: unknown) => isJsonObject(options) && options.takesKeyboard === true;

function openWindowPicker(options: unknown): void {
  // Set anew on each opening: anything other than "capture" means "record", so an earlier
  // screenshot leaves no trace.
  intent = isJsonObject(options) && options.intent === 'capture' ? 'capture' : 'record';
  // Reads the windows and their icons in advance, so that they are usually ready when the picker's page requests them.
  void windowBounds.getWindowBoundsForSession(true);
  prepareWindowIcons();
  windowPicker.open(takesKeyboard(options));
}

/**
 * Also runs when the last overlay is lost. Then there is nothing to hide, and hide() merely marks
 * the picker as closed without starting the idle timer.
 */
function cancelWindowSelection(): void {
  windowPicker.hide();
  sendToDock('window-selection-cancelled');
}

function cancelDisplaySelection(): void {
  displayPicker.hide();
  sendToDock('display-selection-cancelled');
}

/** Reports the window that the user has picked. The picker disappears first, without waiting for the window list. */
async function acceptWindow(selection: unknown): Promise<void> {
  // The payload comes from a page, so its shape is checked at run time. An invalid one leaves the
  // picker open.
  if (!isJsonObject(selection) || typeof selection.windowId !== 'number') {
    console.error('Invalid window selection payload:', selection);
    return;
  }
  // Ignores the picked window if the picker has closed in the meantime.
  if (!windowPicker.isShown) return;
  // Has to precede the await. The second result of a double click then finds the picker closed and
  // is ignored, instead of being reported again.
  windowPicker.hide();
  const { windowId } = selection;
  // The defaults replace missing fields, so the dock receives null rather than undefined.
  const { sourceId = null, previewBounds = null, previewViewport = null } = selection as Partial<WindowSelection>;
  const windows = await windowBounds.getWindowBoundsForSession();
  const picked = windows.find(({ id }) => id === windowId);
  // Only a recording warrants the warning; for a screenshot the missing source is passed on
  // silently.
  if (!sourceId && intent === 'record') {
    console.warn(`Window ${windowId} has no capture source: only the system's own recorder can record it.`);
  }
  // The choice is reported even so, with null as its captureBounds.
  if (!picked) console.error(`No window bounds found for window ID ${windowId}.`);
  // Copies just the frame, leaving out the window's name, owner and other fields.
  const captureBounds = picked ? { x: picked.x, y: picked.y, width: picked.width, height: picked.height } : null;
  sendToDock('window-selected', { sourceId, windowId, captureBounds, previewBounds, previewViewport });
}

function acceptDisplay(selection: unknown): void {
  if (!isJsonObject(selection) || typeof selection.displayId !== 'number') {
    console.error('Invalid display selection payload:', selection);
    return;
  }
  // As with windows, a second click or a late result is dropped here.
  if (!displayPicker.isShown) return;
  displayPicker.hide();
  const { displayId } = selection;
  // Looks the display up now, since it may have been disconnected while the picker was open. In
  // that case the dock gets no message, though the overlays are already hidden.
  const display = screen.getAllDisplays().find(({ id }) => id === displayId);
  if (display) sendToDock('display-selected', { displayId, bounds: display.bounds });
  else console.error(`No display found for display ID ${displayId}.`);
}

/**
 * Spreads the bounds into x, y, width and height. A blank label is replaced: an external display
 * at index 1 becomes "Display 2", counting the built-in one as well.
 */
function listDisplays(): DisplayInfo[] {
  const primary = screen.getPrimaryDisplay();
  return screen.getAllDisplays().map(({ id, bounds, scaleFactor, internal, label }, index) => ({
    id,
    ...bounds,
    scaleFactor,
    internal,
    primary: id === primary.id,
    label: label.trim() || (internal ? 'Built-in Display' : `Display ${index + 1}`),
  }));
}

export const pickers: PickerService = {
  // A getter, so that callers see the current state and not the one at start-up.
  get isWindowPickerShown() {
    return windowPicker.isShown;
  },
  get isDisplayPickerShown() {
    return displayPicker.isShown;
  },
  hideWindowSelectionOverlay: () => windowPicker.hide(),
  closeWindowSelectionOverlay: () => windowPicker.close(),
  closeDisplaySelectionOverlay: () => displayPicker.close(),
  cancelWindowSelection,
  cancelDisplaySelection,
};

export function registerPickers(): void {
  registerIpc('open-window-select', (_event, options) => openWindowPicker(options));
  // Hides as well, despite the channel's name: the overlays stay for reuse until the idle timer
  // closes them.
  registerIpc('close-window-select', () => windowPicker.hide());
  registerIpc('hide-window-select', () => windowPicker.hide());
  // Uses the session's list unless the page explicitly asks for a new reading.
  registerIpc('get-window-bounds', (_event, options) =>
    windowBounds.getWindowBoundsForSession(isJsonObject(options) && options.isReadAnew === true),
  );
  registerIpc('get-window-icons', getWindowIcons);
  registerIpcEvent('window-selection-result', (_event, selection) => acceptWindow(selection));
  registerIpcEvent('window-selection-cancel', cancelWindowSelection);

  registerIpc('open-display-select', (_event, options) => displayPicker.open(takesKeyboard(options)));
  registerIpc('close-display-select', () => displayPicker.hide());
  registerIpc('hide-display-select', () => displayPicker.hide());
  registerIpcEvent('display-selection-result', (_event, selection) => acceptDisplay(selection));
  registerIpcEvent('display-selection-cancel', cancelDisplaySelection);

  registerIpc('get-displays', listDisplays);
  registerIpc('get-cursor-point', () => screen.getCursorScreenPoint());
  // Answers with the bounds of the window that asks, or null if the sender belongs to none.
  registerIpc('get-overlay-bounds', ({ sender }) => BrowserWindow.fromWebContents(sender)?.getBounds() ?? null);
}
