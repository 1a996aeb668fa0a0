/**
 * Manages the selection of a screen area. There is one selection at a time, on one display. `generation` changes
 * whenever the selection opens, moves to another display or ends, so that asynchronous steps can detect that they are
 * outdated.
 */
import { isDeepStrictEqual } from 'node:util';
import { type BrowserWindow, type Display, screen } from 'electron';
import { APP_ZOOM_FACTOR, type DisplayRectangle, type Rectangle } from '#contracts/base/geometry';
import type { AreaPreset, DisplayArea } from '#contracts/capture/area-selection';
import type { DisplayPlace } from '#contracts/capture/dock';
import { fitInto } from '#render-model/base/fit-into';
import { services } from '../../services';
import { desktopIcons } from '../desktop/desktop-icons';
import { isCursorAtDock } from '../dock/dock-mouse';
import { getCurrentDockDisplay } from '../dock/dock-placement';
import { getDock } from '../dock/dock-state';
import { sendToDock } from '../dock/send-to-dock';
import { releaseKeyboard } from '../floating-window';
import { areaFreeze } from '../screenshot/area-freeze';
import { finishAreaCaptureTrace, startAreaCaptureTrace, traceAreaCapture } from './area-capture-trace';
import {
  closeAreaOverlay,
  createAreaOverlay,
  getAreaOverlay,
  hideAreaOverlay,
  isAreaPageListening,
  keepAreaOverlay,
  nextToken,
  resetAreaPage,
  sendOverlayBounds,
  sendToAreaOverlay,
  showAreaOverlay,
} from './area-overlay';
import { enableInput, makeClickThrough } from './selection-overlay';

/** Controls the overlay on which the user selects an area of the screen. */
export interface AreaSelectionService {
  /** False while the area selection's overlay only frames an area that is being recorded. */
  readonly isAreaSelectionShown: boolean;
  /** Hides the area selection's overlay and keeps it for the next selection. */
  parkAreaSelectionWindow(): void;
  /** Cancels the selection, or only leaves a text field of the overlay if it has the focus. */
  handleEscape(): void;
  destroyAreaSelectionWindow(): void;
  /** Fits the area selection's overlay to its display after a change of the displays. */
  refitAreaOverlay(): void;
}

const FOLLOW_CURSOR_MS = 90;

/**
 * Whether the overlay opens only after the display's picture was taken. By default, the user can select while it is
 * still being taken.
 */
const waitsForFreeze = () => process.env.LUMAREK_DISABLE_FAST_AREA_CAPTURE === '1';

let generation = 0;
/** State of the area selection: "selecting" as soon as it opens, "locked" while the area is being recorded. */
let phase: 'closed' | 'selecting' | 'locked' = 'closed';
/** Id of the display on which the area selection's overlay was last placed. */
let displayId: number | null = null;
/** The selected area. It is neither shown nor captured while the overlay is on another display. */
let selectedArea: DisplayArea | null = null;
/** Whether the screenshot must leave out the desktop icons. */
let excludesDesktopIcons = false;
/** Stored area to select as soon as the overlay's page can receive messages. */
let pendingPreset: { rect: DisplayRectangle; presetIndex: number } | null = null;
let followTimer: NodeJS.Timeout | undefined;

const findDisplay = (id: number | null) => screen.getAllDisplays().find((display) => display.id === id);

/** Returns the display of the area selection, or the dock's display if the former was disconnected. */
const getOverlayDisplay = (): Display => findDisplay(displayId) ?? getCurrentDockDisplay();

const freeze = ({ bounds }: Display, traceId: number) =>
  areaFreeze.beginAreaFreezeRequest({ generation, traceId, bounds });

/** Hides the desktop icons while the display's picture is taken, and shows them again for the rest of the selection. */
async function freezeWithoutDesktopIcons(display: Display, traceId: number): Promise<void> {
  const opening = generation;
  const hasHidden = await desktopIcons.setDesktopIconsHidden(true);
  if (opening === generation) await freeze(display, traceId).ended;
  if (hasHidden) await desktopIcons.setDesktopIconsHidden(false);
}

interface Opening {
  /** Whether to leave the desktop icons out of the display's picture. */
  hideDesktopIcons: boolean;
  /**
   * What keeps the keyboard while the area selection is open. "current-app-and-dock" also keeps the dock above the
   * overlay.
   */
  focus: 'overlay' | 'current-app' | 'current-app-and-dock';
  /** Area that is selected when the overlay opens. */
  preset: AreaPreset | null;
  traceId?: number;
}

export async function openAreaSelection(options: Opening): Promise<void> {
  const { preset, traceId = startAreaCaptureTrace('area-overlay-open-requested') } = options;
  const opening = ++generation;
  const ownDisplay = preset && 'displayId' in preset.rect ? findDisplay(preset.rect.displayId) : undefined;
  const display = ownDisplay ?? getCurrentDockDisplay();
  phase = 'selecting';
  excludesDesktopIcons = options.hideDesktopIcons;
  displayId = display.id;
  selectedArea = null;
  stopFollowingCursor();
  keepAreaOverlay();
  areaFreeze.invalidateAreaFreezeRequest(opening);

  if (options.hideDesktopIcons) {
    await freezeWithoutDesktopIcons(display, traceId);
  } else {
    const { ended } = freeze(display, traceId);
    if (waitsForFreeze()) await ended;
  }
  if (opening !== generation) return;

  if (preset) queueAreaPreset(preset);
  const overlay = getAreaOverlay();
  if (overlay) {
    overlay.setBounds(display.bounds, false);
    present(overlay, options.focus, traceId, resetAreaPage({ showInstructions: !preset }));
    return;
  }
  const created = createAreaOverlay(display, preset ? { restoreArea: '1' } : {}, handleOverlayLost);
  traceAreaCapture(traceId, 'overlay-window-created');
  services.shell.ensureDockIcon('area-overlay-created');
  created.once('ready-to-show', () => {
    if (opening !== generation) return;
    traceAreaCapture(traceId, 'overlay-window-ready');
    present(created, options.focus, traceId);
  });
}

/** Shows the area selection's overlay with its initial selection. */
function present(overlay: BrowserWindow, focus: Opening['focus'], traceId: number, resetToken?: number): void {
  const { loupeScreenshot } = areaFreeze;
  if (loupeScreenshot) sendToAreaOverlay('loupe-screenshot', loupeScreenshot);
  sendOverlayBounds();
  const presetToken = pendingPreset ? nextToken() : undefined;
  showAreaOverlay(overlay, { isActive: focus === 'overlay', traceId, token: presetToken ?? resetToken });
  const dock = getDock();
  if (focus === 'current-app-and-dock' && dock?.isVisible()) dock.moveTop();
  followCursor();
  sendPendingPreset(presetToken);
}

const stopFollowingCursor = () => clearInterval(followTimer);

/**
 * Returns the display under the cursor. Over the dock, the selected area's display counts, since the user is about to
 * use that area.
 */
function getWantedDisplay(): Display {
  const ownDisplay = selectedArea && isCursorAtDock() ? findDisplay(selectedArea.displayId) : undefined;
  return ownDisplay ?? screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
}

/** Moves the area selection to the cursor's display until an area is drawn. */
function followCursor(): void {
  stopFollowingCursor();
  if (screen.getAllDisplays().length < 2) return;
  let lastDisplayId = selectedArea ? getWantedDisplay().id : displayId;
  followTimer = setInterval(() => {
    if (!getAreaOverlay()?.isVisible()) return stopFollowingCursor();
    const display = getWantedDisplay();
    const hasCrossed = display.id !== lastDisplayId;
    lastDisplayId = display.id;
    if (hasCrossed && display.id !== displayId) moveTo(display);
  }, FOLLOW_CURSOR_MS);
}

function moveTo(display: Display): void {
  displayId = display.id;
  getAreaOverlay()?.setBounds(display.bounds, false);
  sendOverlayBounds();
  resetAreaPage();
  const traceId = areaFreeze.activeAreaFreezeRequest?.traceId ?? startAreaCaptureTrace('area-overlay-relocate');
  generation += 1;
  areaFreeze.invalidateAreaFreezeRequest(generation);
  // Takes a picture of this display. If the screenshot must leave out the desktop icons, the picture is only for the
  // loupe: hiding the icons takes seconds, too long for a cursor that only passes by.
  areaFreeze.beginAreaFreezeRequest({
    generation,
    traceId,
    bounds: display.bounds,
    isForLoupeOnly: excludesDesktopIcons,
  });
  const area = getSelectedArea();
  if (!area) return;
  const rect = selectArea(fitInto(area, display.bounds));
  sendToAreaOverlay('area-message', { type: 'preset', rect, presetIndex: -1 });
}

/**
 * Fits the overlay to its display after the display has changed or was disconnected. Otherwise, the overlay would keep
 * its old size or land somewhere on another display, and the area would have the wrong origin.
 */
function refitAreaOverlay(): void {
  const overlay = getAreaOverlay();
  if (!overlay?.isVisible()) return;
  const display = getOverlayDisplay();
  const isGone = display.id !== displayId;
  if (!isGone && isDeepStrictEqual(overlay.getBounds(), display.bounds)) return;
  if (phase === 'locked') {
    // Leaves the frame of a recorded area where it is if its display was disconnected, because the recording doesn't
    // move to another display.
    if (!isGone) overlay.setBounds(display.bounds, false);
    return;
  }
  moveTo(display);
  if (isGone) dropSelectedArea();
}

/** Converts a stored area from the page's zoomed pixels to points. */
function toPoints({ x, y, width, height }: Rectangle): DisplayRectangle {
  const scale = APP_ZOOM_FACTOR;
  return { x: x * scale, y: y * scale, width: width * scale, height: height * scale };
}

/** Selects an area that was used or stored before, reduced to fit the display if necessary. */
export function queueAreaPreset({ rect, presetIndex }: AreaPreset): void {
  const area = fitInto(presetIndex < 0 ? rect : toPoints(rect), getOverlayDisplay().bounds);
  pendingPreset = { rect: area, presetIndex };
  const selected = selectArea(area);
  if (presetIndex >= 0) sendToDock('area-rect-updated', selected);
}

export function sendPendingPreset(token?: number): void {
  if (!pendingPreset || !isAreaPageListening()) return;
  sendToAreaOverlay('area-message', { type: 'preset', ...pendingPreset, ...(token !== undefined && { token }) });
  pendingPreset = null;
}

/** Returns the selected area if it is on the display that shows the overlay. */
export const getSelectedArea = (): DisplayArea | null =>
  selectedArea?.displayId === getOverlayDisplay().id ? selectedArea : null;

/** Returns the selected area for the dock's button. First moves the overlay back to the area's display if necessary. */
export function getAreaForDock(): DisplayArea | null {
  const display = getWantedDisplay();
  if (selectedArea?.displayId === display.id && display.id !== displayId) moveTo(display);
  return getSelectedArea();
}

/** Stores the selected area, rounded to whole pixels of its display. */
function selectArea({ x, y, width, height }: DisplayRectangle): DisplayArea {
  const { id, scaleFactor } = getOverlayDisplay();
  const round = (position: number) => Math.round(position * scaleFactor) / scaleFactor;
  const [left, top] = [round(x), round(y)];
  selectedArea = { displayId: id, x: left, y: top, width: round(x + width) - left, height: round(y + height) - top };
  return selectedArea;
}

/** Stores an area drawn or changed by the user. The overlay then no longer follows the cursor. */
export function storeDrawnArea(area: DisplayRectangle): DisplayArea {
  stopFollowingCursor();
  return selectArea(area);
}

/** Clears the selection after the user has clicked outside it or its display was disconnected. */
export function dropSelectedArea(): void {
  selectedArea = null;
  followCursor();
}

/** Resets everything that belongs to an area selection. `removeOverlay` hides or closes the overlay. */
function endSelection(removeOverlay: () => void, event: string): void {
  generation += 1;
  phase = 'closed';
  pendingPreset = null;
  selectedArea = null;
  stopFollowingCursor();
  removeOverlay();
  const traceId = areaFreeze.activeAreaFreezeRequest?.traceId;
  areaFreeze.invalidateAreaFreezeRequest(generation);
  if (traceId !== undefined) finishAreaCaptureTrace(traceId, event);
}

export const parkAreaSelectionWindow = () => endSelection(hideAreaOverlay, 'area-overlay-parked');
export const destroyAreaSelectionWindow = () => endSelection(closeAreaOverlay, 'area-overlay-destroyed');

export function cancelAreaSelection(): void {
  endSelection(hideAreaOverlay, 'area-selection-cancelled');
  sendToDock('area-cancelled');
}

/** Cancels the selection of an area. A focused overlay decides itself, since Escape may be meant for a text field. */
function handleEscape(): void {
  if (getAreaOverlay()?.isFocused()) sendToAreaOverlay('area-message', { type: 'escape' });
  else cancelAreaSelection();
}

/** Cancels the selection of an area if its overlay was lost. A recording of the area continues. */
function handleOverlayLost(): void {
  if (phase === 'selecting') cancelAreaSelection();
  else destroyAreaSelectionWindow();
}

/** Clears the old selection when the user starts to draw, and stops following the cursor to other displays. */
export function handleDrawing(isDrawing: boolean): void {
  if (isDrawing) {
    stopFollowingCursor();
    selectedArea = null;
  }
  sendToDock('area-drawing-active', isDrawing);
}

/** Turns the area selection's overlay into a click-through frame around the recorded area. */
export function lockAreaOverlay(): void {
  stopFollowingCursor();
  if (phase !== 'selecting') return;
  phase = 'locked';
  sendToAreaOverlay('area-message', { type: 'lock' });
  const overlay = getAreaOverlay();
  if (!overlay) return;
  makeClickThrough(overlay);
  releaseKeyboard(overlay);
}

export function unlockAreaOverlay(): void {
  if (phase !== 'locked') return;
  phase = 'selecting';
  sendToAreaOverlay('area-message', { type: 'unlock' });
  const overlay = getAreaOverlay();
  if (overlay) enableInput(overlay);
}

/** Returns the display on which the last area was selected. */
export function getAreaDisplay(): DisplayPlace {
  const { id, bounds } = getOverlayDisplay();
  return { id, bounds };
}

export const areaSelection: AreaSelectionService = {
  get isAreaSelectionShown() {
    return phase === 'selecting';
  },
  parkAreaSelectionWindow,
  handleEscape,
  destroyAreaSelectionWindow,
  refitAreaOverlay,
};
