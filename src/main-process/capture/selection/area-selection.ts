/**
 * The selection of an area of the screen: one at a time, on the overlay of one display. Every opening, move and end of
 * it has a number, the generation; whoever has waited for something gives up when another generation has come.
 */
import { type BrowserWindow, type Display, screen } from 'electron';
import type { DisplayRectangle, Point } from '#contracts/base/geometry';
import type { AreaPreset } from '#contracts/capture/area-selection';
import type { DisplayPlace } from '#contracts/capture/dock';
import { services } from '../../services';
import { APP_ZOOM_FACTOR } from '../../shell/windows/window-lifecycle';
import { desktopIcons } from '../desktop/desktop-icons';
import { getCurrentDockDisplay } from '../dock/dock-placement';
import { getDock } from '../dock/dock-state';
import { tellDock } from '../dock/tell-dock';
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

/** The overlay on which a person selects an area of the screen. */
export interface AreaSelectionService {
  /** False while the overlay only frames the area that is recorded. */
  readonly isAreaSelectionShown: boolean;
  /** The corner of the overlay's display in global points, also after the selection; null before the first one. */
  readonly activeAreaDisplayOrigin: Point | null;
  /** Takes the overlay off the screen and keeps it for the next selection. */
  parkAreaSelectionWindow(): void;
  /** A person gives up, or only leaves a field of the overlay. */
  handleEscape(): void;
  /** Closes the overlay for good. */
  destroyAreaSelectionWindow(): void;
}

const FOLLOW_CURSOR_MS = 90;

/** Normally the person selects on the live screen while its frozen picture is still being taken. */
const waitsForFreeze = () => process.env.LUMAREK_DISABLE_FAST_AREA_CAPTURE === '1';

let generation = 0;
/** "selecting" from the opening on, "locked" while the area is recorded. */
let phase: 'closed' | 'selecting' | 'locked' = 'closed';
/** Where the overlay was placed last. Captures ask for it after the selection, too. */
let place: { displayId: number; origin: Point } | null = null;
let selectedArea: DisplayRectangle | null = null;
/** The screenshot must not show the icons of the desktop. */
let leavesIconsOut = false;
/** The preset to show as soon as the page listens. */
let pendingPreset: AreaPreset | null = null;
let followTimer: NodeJS.Timeout | undefined;

function placeOn({ id, bounds: { x, y } }: Display): void {
  place = { displayId: id, origin: { x, y } };
}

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
  const display = getCurrentDockDisplay();
  phase = 'selecting';
  leavesIconsOut = options.hideDesktopIcons;
  placeOn(display);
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
  followCursor(pendingPreset ? place?.displayId : undefined);
  sendPendingPreset(presetToken);
}

const stopFollowingCursor = () => clearInterval(followTimer);

const getCursorDisplay = () => screen.getDisplayNearestPoint(screen.getCursorScreenPoint());

/**
 * Until an area is drawn, the overlay is on the display that the person looks at. One that began with an area leaves its
 * display only when the cursor does, and has the area again when it comes back.
 */
function followCursor(presetDisplayId: number | undefined): void {
  stopFollowingCursor();
  if (screen.getAllDisplays().length < 2) return;
  let lastDisplayId = presetDisplayId === undefined ? place?.displayId : getCursorDisplay().id;
  followTimer = setInterval(() => {
    if (!getAreaOverlay()?.isVisible()) return stopFollowingCursor();
    const display = getCursorDisplay();
    const hasCrossed = display.id !== lastDisplayId;
    lastDisplayId = display.id;
    if (!hasCrossed || display.id === place?.displayId) return;
    moveTo(display);
    if (display.id !== presetDisplayId || !selectedArea) return;
    sendToAreaOverlay('area-message', { type: 'preset', rect: selectedArea, presetIndex: -1 });
  }, FOLLOW_CURSOR_MS);
}

function moveTo(display: Display): void {
  placeOn(display);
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
}

/** What a preset means on its display. Stored ones are counted as the page counts, in smaller units. */
function getAreaOf({ rect, presetIndex }: AreaPreset): DisplayRectangle {
  const scale = presetIndex < 0 ? 1 : APP_ZOOM_FACTOR;
  return { x: rect.x * scale, y: rect.y * scale, width: rect.width * scale, height: rect.height * scale };
}

/** Selects an area that the person has used or stored before. */
export function queueAreaPreset(preset: AreaPreset): void {
  pendingPreset = preset;
  // The page answers a stored preset with its area too, but a capture may begin before that.
  const area = getAreaOf(preset);
  selectArea(area);
  tellDock('area-rect-updated', area);
  // The overlay would leave the preset behind when it follows the cursor to another display.
  stopFollowingCursor();
}

export function sendPendingPreset(token?: number): void {
  if (!pendingPreset || !isAreaPageListening()) return;
  sendToAreaOverlay('area-message', { type: 'preset', ...pendingPreset, ...(token !== undefined && { token }) });
  pendingPreset = null;
}

export const getSelectedArea = () => selectedArea;
export function selectArea(area: DisplayRectangle): void {
  selectedArea = area;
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
  if (isDrawing) stopFollowingCursor();
  tellDock('area-drawing-active', isDrawing);
}

/** Leaves the overlay as a frame around the area that is recorded. */
export function lockAreaOverlay(): void {
  stopFollowingCursor();
  if (phase !== 'selecting') return;
  phase = 'locked';
  sendToAreaOverlay('area-message', { type: 'lock' });
  getAreaOverlay()?.setIgnoreMouseEvents(true);
}

export function unlockAreaOverlay(): void {
  if (phase !== 'locked') return;
  phase = 'selecting';
  sendToAreaOverlay('area-message', { type: 'unlock' });
  getAreaOverlay()?.setIgnoreMouseEvents(false);
}

/** The display of the area that was selected last. */
export function getAreaDisplay(): DisplayPlace {
  const display = screen.getAllDisplays().find(({ id }) => id === place?.displayId) ?? getCurrentDockDisplay();
  return { id: display.id, bounds: display.bounds };
}

export const areaSelection: AreaSelectionService = {
  get isAreaSelectionShown() {
    return phase === 'selecting';
  },
  get activeAreaDisplayOrigin() {
    return place?.origin ?? null;
  },
  parkAreaSelectionWindow,
  handleEscape,
  destroyAreaSelectionWindow,
};
