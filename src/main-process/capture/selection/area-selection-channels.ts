/*
 * Connects the pages of the dock and the overlay to the area selection over IPC. Values from the
 * pages are checked or coerced here and then handed to `area-selection`, which holds the selection
 * itself. The dock's requests open, hide, lock or query the selection. Events from the overlay
 * bring back drawn areas, which are stored first and then reported to the dock in their rounded
 * form. The grid setting is the only state kept here, so it outlives a single overlay window.
 */
import { isDeepStrictEqual } from 'node:util';
import type { WebContents } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import type { AreaPreset } from '#contracts/capture/area-selection';
import type { EventChannelName } from '#contracts/channels';
import { registerIpc, registerIpcEvent } from '../../shell/ipc/register-ipc';
import { isDockWindowSender, isSenderOf } from '../../shell/ipc/sender-windows';
import { canBeginTrustedAreaCapture } from '../../shell/launch/authorization';
import { hasArea, isRectangle } from '../desktop/read-rectangle';
import { captureDock } from '../dock/capture-dock';
import { sendToDock } from '../dock/send-to-dock';
import { areaFreeze } from '../screenshot/area-freeze';
import { capturePreview } from '../screenshot/preview-card';
import { pendingAreaShortcut, startAreaCaptureTrace, traceAreaCapture } from './area-capture-trace';
import {
  acceptAreaPage,
  getAreaOverlay,
  revealAreaOverlay,
  sendOverlayBounds,
  sendToAreaOverlay,
} from './area-overlay';
import {
  cancelAreaSelection,
  destroyAreaSelectionWindow,
  dropSelectedArea,
  getAreaDisplay,
  getAreaForDock,
  getSelectedArea,
  handleDrawing,
  lockAreaOverlay,
  openAreaSelection,
  parkAreaSelectionWindow,
  queueAreaPreset,
  sendPendingPreset,
  storeDrawnArea,
  unlockAreaOverlay,
} from './area-selection';
import { pickers } from './pickers';

/** Whether a rule-of-thirds grid is drawn over the selected area. */
let showsGrid = true;

/** Checks a stored area that a page has sent. Returns null if it is invalid. */
function readPreset(rect: unknown, presetIndex: unknown): AreaPreset | null {
  if (!isRectangle(rect) || !hasArea(rect)) return null;
  // Any other index, such as the string '2', becomes -1. `queueAreaPreset` reads a negative index
  // as an area in points that the dock isn't told about, and 0 or more as one in the page's zoomed
  // pixels. `rect` is passed on whole, so a `displayId` in it still picks the display.
  return { rect, presetIndex: Number.isInteger(presetIndex) ? Number(presetIndex) : -1 };
}

function openAreaOverlay(value: unknown): Promise<void> {
  // A value that isn't an object opens the selection with its defaults: the icons stay, the
  // current application and the dock keep the keyboard, and no area is preset.
  const options = isJsonObject(value) ? value : {};
  capturePreview.warmCapturePreviewPool();
  return openAreaSelection({
    hideDesktopIcons: options.hideDesktopIcons === true,
    focus: options.activate === true ? 'overlay' : 'current-app-and-dock',
    preset: readPreset(options.presetRect, options.presetIndex),
  });
}

/**
 * Opens the area selection for a screenshot from its shortcut, without leaving the application that the user wants to
 * capture.
 */
function beginCaptureAreaSelection(sender: WebContents, value: unknown): Promise<void> {
  if (!isDockWindowSender(sender) || !canBeginTrustedAreaCapture()) {
    throw new Error('Area capture shortcut is unavailable.');
  }
  // Continues the trace that began with the shortcut, if there is one. The id is cleared at once,
  // so that a later request doesn't add to the same trace.
  const traceId = pendingAreaShortcut.traceId ?? startAreaCaptureTrace('atomic-area-capture-requested');
  pendingAreaShortcut.traceId = null;
  traceAreaCapture(traceId, 'atomic-area-capture-received');
  capturePreview.warmCapturePreviewPool();
  // The dock and the window picker are hidden before `openAreaSelection` requests the picture of
  // the display.
  captureDock.hideDockForPage();
  pickers.hideWindowSelectionOverlay();
  const hideDesktopIcons = isJsonObject(value) && value.hideDesktopIcons === true;
  return openAreaSelection({ hideDesktopIcons, focus: 'current-app', preset: null, traceId });
}

/**
 * Stores the area drawn by the user and reports it to the dock. An unfinished selection is reported as a preview only.
 */
function acceptSelection(area: unknown, channel: 'area-rect-updated' | 'area-rect-preview-updated'): void {
  if (!isRectangle(area)) return;
  // Must be read before `storeDrawnArea` replaces it. Since the start of a drawing clears the
  // selected area, the first preview after it is compared with null and therefore reported.
  const before = getSelectedArea();
  const selected = storeDrawnArea(area);
  // Reports an unchanged preview only once, because the dock saves each reported area.
  if (channel === 'area-rect-updated' || !isDeepStrictEqual(selected, before)) sendToDock(channel, selected);
}

/**
 * A new page can be ready before or after its window is shown. If it is ready first, `present`
 * sends the preset later. If the window was shown first, the preset has stayed pending and is sent
 * from here.
 */
function acceptReadyPage(): void {
  acceptAreaPage();
  sendOverlayBounds();
  const { loupeScreenshot } = areaFreeze;
  if (loupeScreenshot) sendToAreaOverlay('loupe-screenshot', loupeScreenshot);
  sendToAreaOverlay('area-grid', showsGrid);
  // Sends the preset now only to a visible overlay. A hidden one gets it when it is shown.
  if (getAreaOverlay()?.isVisible()) sendPendingPreset();
}

/** Registers a listener that only accepts events from the overlay's own page. */
function listenToOverlay(channel: EventChannelName, listener: (value: unknown) => void): void {
  registerIpcEvent(channel, ({ sender }, value) => {
    // The overlay is looked up for each event, so one registration also serves windows that are
    // created later. Events from other senders are dropped without an answer.
    if (isSenderOf(getAreaOverlay(), sender)) listener(value);
  });
}

function registerDockChannels(): void {
  registerIpc('open-area-overlay', (_event, options) => openAreaOverlay(options));
  registerIpc('begin-capture-area-selection', ({ sender }, options) => beginCaptureAreaSelection(sender, options));
  registerIpc('close-area-overlay', destroyAreaSelectionWindow);
  registerIpc('hide-area-overlay', parkAreaSelectionWindow);
  registerIpc('lock-area-overlay', lockAreaOverlay);
  registerIpc('unlock-area-overlay', unlockAreaOverlay);
  registerIpc('get-area-rect', getAreaForDock);
  registerIpc('get-area-display', ({ sender }) => (isDockWindowSender(sender) ? getAreaDisplay() : null));
  registerIpc('get-area-grid', () => showsGrid);
  registerIpc('apply-area-preset', (_event, value) => {
    const preset = isJsonObject(value) ? readPreset(value.rect, value.presetIndex) : null;
    if (!preset) return;
    // Selects the area even if the page can't receive it yet. The preset then stays pending until
    // the page is ready or the overlay is shown.
    queueAreaPreset(preset);
    sendPendingPreset();
  });
  registerIpcEvent('set-area-grid', (_event, show) => {
    // Stored before it is sent, because a page that is loaded later gets the value from
    // `acceptReadyPage`.
    showsGrid = show === true;
    sendToAreaOverlay('area-grid', showsGrid);
  });
  registerIpcEvent('area-capture:renderer-entered', ({ sender }) => {
    // Only reads the id. `beginCaptureAreaSelection` clears it, so this event is traced only if it
    // arrives before that request.
    const { traceId } = pendingAreaShortcut;
    if (isDockWindowSender(sender) && traceId !== null) traceAreaCapture(traceId, 'dock-renderer-handler-entered');
  });
}

export function registerAreaSelection(): void {
  registerDockChannels();
  listenToOverlay('area-overlay-ready', acceptReadyPage);
  listenToOverlay('area-reset-applied', revealAreaOverlay);
  listenToOverlay('area-preset-applied', revealAreaOverlay);
  listenToOverlay('area-selection-confirm', () => {
    // Null if the area belongs to another display than the overlay's. Rounding can also leave a
    // stored area without a size: at scale factor 2, a width of 0.2 from x 0 becomes 0.
    const area = getSelectedArea();
    if (area && hasArea(area)) sendToDock('area-selection-confirmed');
  });
  registerIpcEvent('area-selection-preview', (_event, area) => acceptSelection(area, 'area-rect-preview-updated'));
  registerIpcEvent('area-selection-result', (_event, area) => {
    const traceId = areaFreeze.activeAreaFreezeRequest?.traceId;
    if (traceId !== undefined) traceAreaCapture(traceId, 'area-selection-committed');
    // Null means that nothing is selected any more, and the overlay follows the cursor again.
    // Other values that aren't rectangles are ignored and leave the selection as it was.
    if (area === null) dropSelectedArea();
    else acceptSelection(area, 'area-rect-updated');
  });
  registerIpcEvent('area-selection-cancel', cancelAreaSelection);
  registerIpcEvent('area-drawing-active', (_event, isDrawing) => handleDrawing(isDrawing === true));
}
