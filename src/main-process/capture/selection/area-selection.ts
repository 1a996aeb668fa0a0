/**
 * The selection of an area of the screen: one at a time, on the overlay of one display. Every opening, move and end of
 * it has a number, the generation; whoever has waited for something gives up when another generation has come.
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
import { tellDock } from '../dock/tell-dock';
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
import { letMouseThrough, takeInput } from './selection-overlay';

/** The overlay on which a person selects an area of the screen. */
export interface AreaSelectionService {
  /** False while the overlay only frames the area that is recorded. */
  readonly isAreaSelectionShown: boolean;
  /** Takes the overlay off the screen and keeps it for the next selection. */
  parkAreaSelectionWindow(): void;
  /** A person gives up, or only leaves a field of the overlay. */
  handleEscape(): void;
  /** Closes the overlay for good. */
  destroyAreaSelectionWindow(): void;
  /** Keeps the overlay over its display when that changes. */
  refitAreaOverlay(): void;
}

const FOLLOW_CURSOR_MS = 90;

/** Normally the person selects on the live screen while its frozen picture is still being taken. */
const waitsForFreeze = () => process.env.LUMAREK_DISABLE_FAST_AREA_CAPTURE === '1';

let generation = 0;
/** "selecting" from the opening on, "locked" while the area is recorded. */
let phase: 'closed' | 'selecting' | 'locked' = 'closed';
/** The display on which the overlay was placed last. */
let displayId: number | null = null;
/** While the overlay is on another display, nothing shows it, and nobody can capture it. */
let selectedArea: DisplayArea | null = null;
/** The screenshot must not show the icons of the desktop. */
let leavesIconsOut = false;
/** The preset to show as soon as the page listens. */
let pendingPreset: { rect: DisplayRectangle; presetIndex: number } | null = null;
let followTimer: NodeJS.Timeout | undefined;

const findDisplay = (id: number | null) => screen.getAllDisplays().find((display) => display.id === id);

/** The overlay's display; after that is gone, the dock's. */
const getOverlayDisplay = (): Display => findDisplay(displayId) ?? getCurrentDockDisplay();

const freeze = ({ bounds }: Display, traceId: number) =>
  areaFreeze.beginAreaFreezeRequest({ generation, traceId, bounds });

/** The frozen picture must not show the icons, though the person goes on seeing them. */
async function freezeWithoutDesktopIcons(display: Display, traceId: number): Promise<void> {
  const opening = generation;
  const hasHidden = await desktopIcons.setDesktopIconsHidden(true);
  if (opening === generation) await freeze(display, traceId).ended;
  if (hasHidden) await desktopIcons.setDesktopIconsHidden(false);
}

interface Opening {
  /** Leaves the icons of the desktop out of the frozen picture. */
  hideDesktopIcons: boolean;
  /** Whom the keyboard goes to: the overlay, the application that the person uses, or that one with the dock in view. */
  focus: 'overlay' | 'current-app' | 'current-app-and-dock';
  /** The selection to begin with. */
  preset: AreaPreset | null;
  traceId?: number;
}

export async function openAreaSelection(options: Opening): Promise<void> {
  const { preset, traceId = startAreaCaptureTrace('area-overlay-open-requested') } = options;
  const opening = ++generation;
  const ownDisplay = preset && 'displayId' in preset.rect ? findDisplay(preset.rect.displayId) : undefined;
  const display = ownDisplay ?? getCurrentDockDisplay();
  phase = 'selecting';
  leavesIconsOut = options.hideDesktopIcons;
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

/** Shows the overlay with what the page is to begin with. */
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

/** At the dock, the person is about to use the area, also when that is on another display. */
function getWantedDisplay(): Display {
  const ownDisplay = selectedArea && isCursorAtDock() ? findDisplay(selectedArea.displayId) : undefined;
  return ownDisplay ?? screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
}

/**
 * Until an area is drawn, the overlay is on the display that the person looks at. One that began with an area leaves its
 * display only when the cursor does, and has the area again when it comes back.
 */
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
  // Hiding the icons takes seconds, and happens on the whole desktop: too much for a cursor that only passes by.
  areaFreeze.beginAreaFreezeRequest({
    generation,
    traceId,
    bounds: display.bounds,
    isForLoupeOnly: leavesIconsOut,
  });
  const area = getSelectedArea();
  if (!area) return;
  const rect = selectArea(fitInto(area, display.bounds));
  sendToAreaOverlay('area-message', { type: 'preset', rect, presetIndex: -1 });
}

/**
 * A display has changed or is gone. The system would leave the overlay as large as it was, or lay it somewhere on another
 * display, and the area would be counted from the wrong corner.
 */
function refitAreaOverlay(): void {
  const overlay = getAreaOverlay();
  if (!overlay?.isVisible()) return;
  const display = getOverlayDisplay();
  const isGone = display.id !== displayId;
  if (!isGone && isDeepStrictEqual(overlay.getBounds(), display.bounds)) return;
  if (phase === 'locked') {
    // The recorder, too, keeps to the display that it began with.
    if (!isGone) overlay.setBounds(display.bounds, false);
    return;
  }
  moveTo(display);
  if (isGone) dropSelectedArea();
}

/** Stored areas are counted as the page counts, in smaller units than points. */
function toPoints({ x, y, width, height }: Rectangle): DisplayRectangle {
  const scale = APP_ZOOM_FACTOR;
  return { x: x * scale, y: y * scale, width: width * scale, height: height * scale };
}

/**
 * Selects an area that the person has used or stored before, maybe on a larger display. The dock remembers what it is
 * told: one that it only wants to be shown again would lose the size and the display that it was remembered with.
 */
export function queueAreaPreset({ rect, presetIndex }: AreaPreset): void {
  const area = fitInto(presetIndex < 0 ? rect : toPoints(rect), getOverlayDisplay().bounds);
  pendingPreset = { rect: area, presetIndex };
  const selected = selectArea(area);
  if (presetIndex >= 0) tellDock('area-rect-updated', selected);
}

export function sendPendingPreset(token?: number): void {
  if (!pendingPreset || !isAreaPageListening()) return;
  sendToAreaOverlay('area-message', { type: 'preset', ...pendingPreset, ...(token !== undefined && { token }) });
  pendingPreset = null;
}

/** What the overlay shows as selected. */
export const getSelectedArea = (): DisplayArea | null =>
  selectedArea?.displayId === getOverlayDisplay().id ? selectedArea : null;

/** For the dock's button: a quick click comes before the overlay is back at the area. */
export function getAreaForDock(): DisplayArea | null {
  const display = getWantedDisplay();
  if (selectedArea?.displayId === display.id && display.id !== displayId) moveTo(display);
  return getSelectedArea();
}

/** What is captured is whole pixels of the display: those between the edges that the frame is painted on. */
function selectArea({ x, y, width, height }: DisplayRectangle): DisplayArea {
  const { id, scaleFactor } = getOverlayDisplay();
  const round = (position: number) => Math.round(position * scaleFactor) / scaleFactor;
  const [left, top] = [round(x), round(y)];
  selectedArea = { displayId: id, x: left, y: top, width: round(x + width) - left, height: round(y + height) - top };
  return selectedArea;
}

/** The person draws an area or changes it. From then on, the overlay no longer follows the cursor. */
export function takeDrawnArea(area: DisplayRectangle): DisplayArea {
  stopFollowingCursor();
  return selectArea(area);
}

/** The person has clicked beside the area, or its display is gone. */
export function dropSelectedArea(): void {
  selectedArea = null;
  followCursor();
}

/** What every end of a selection has in common. `removeOverlay` takes it off the screen. */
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
  tellDock('area-cancelled');
}

/** In the overlay, Escape may be meant for a field: its page decides. */
function handleEscape(): void {
  if (getAreaOverlay()?.isFocused()) sendToAreaOverlay('area-message', { type: 'escape' });
  else cancelAreaSelection();
}

/** Without its overlay a selection can't go on. A recording can. */
function handleOverlayLost(): void {
  if (phase === 'selecting') cancelAreaSelection();
  else destroyAreaSelectionWindow();
}

/** Once an area is drawn, the overlay no longer follows the cursor to other displays. */
export function handleDrawing(isDrawing: boolean): void {
  if (isDrawing) {
    stopFollowingCursor();
    selectedArea = null;
  }
  tellDock('area-drawing-active', isDrawing);
}

/** Leaves the overlay as a frame around the area that is recorded. */
export function lockAreaOverlay(): void {
  stopFollowingCursor();
  if (phase !== 'selecting') return;
  phase = 'locked';
  sendToAreaOverlay('area-message', { type: 'lock' });
  const overlay = getAreaOverlay();
  if (!overlay) return;
  letMouseThrough(overlay);
  releaseKeyboard(overlay);
}

export function unlockAreaOverlay(): void {
  if (phase !== 'locked') return;
  phase = 'selecting';
  sendToAreaOverlay('area-message', { type: 'unlock' });
  const overlay = getAreaOverlay();
  if (overlay) takeInput(overlay);
}

/** The display of the area that was selected last. */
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
