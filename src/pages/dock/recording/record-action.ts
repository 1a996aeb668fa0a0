import type { DisplayRectangle, GlobalRectangle, Point } from '#contracts/base/geometry';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { isCountingDown } from '../dock-state';
import type { Dock } from '../dock-store';
import { askForArea, openDisplayPicker, openWindowPicker } from '../dock-targets';
import type { RecordingStartRequest } from '../recording-start';
import { copyArea, markAreaActionSucceeded } from '../remembered-area';
import {
  beginRecordingOrCountdown,
  chosenInputs,
  finalizeRecordingStart,
  handleRecordingStartFailure,
  restoreDockFromHiddenState,
} from './begin-recording';
import { armCameraRecorder, prepareCamera } from './media/camera-recorder';
import { ScreenMediaRecorder } from './media/screen-media-recorder';
import { beginPerformanceRun } from './performance-run';

/** Returns a request to record the primary display with the current settings of the dock. */
export const describeRecordingStart = (dock: Dock): RecordingStartRequest => ({
  sourceId: null,
  cursorRect: null,
  ...chosenInputs(dock),
  countdownSeconds: dock.state.countInSeconds,
});

const toGlobal = ({ x, y, width, height }: DisplayRectangle, origin: Point): GlobalRectangle => ({
  x: x + origin.x,
  y: y + origin.y,
  width,
  height,
});

async function recordArea(dock: Dock): Promise<void> {
  const bridge = getPageBridge();
  const [area, display] = await Promise.all([bridge.getAreaRect(), bridge.getAreaDisplay()]);
  if (!area || area.displayId !== display?.id) {
    await restoreDockFromHiddenState(dock);
    await askForArea(dock);
    return;
  }
  await beginRecordingOrCountdown(dock, {
    ...describeRecordingStart(dock),
    displayId: display.id,
    cursorRect: toGlobal(area, display.bounds),
    cropRect: copyArea(area),
    lockAreaOverlay: true,
  });
  markAreaActionSucceeded(dock, area);
}

async function recordDisplay(dock: Dock, isCurrent?: () => boolean): Promise<void> {
  const displays = await getPageBridge().getDisplays();
  if (isCurrent?.() === false) return;
  if (displays.length > 1) {
    await openDisplayPicker(dock, isCurrent);
    return;
  }
  await beginRecordingOrCountdown(dock, {
    ...describeRecordingStart(dock),
    // Keeps the display's ID, because another display may be the primary one when this recording is restarted.
    displayId: displays[0]!.id,
    // Shows the dock again, which the status menu has hidden, because the user needs it to stop the recording.
    restoreDockAfterSelection: true,
  });
}

/** Records in a browser without the application. The video can't be saved. */
async function recordInBrowser(dock: Dock): Promise<void> {
  const request = describeRecordingStart(dock);
  beginPerformanceRun(dock, request);
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: { frameRate: 60 }, audio: false });
  const recorder = new ScreenMediaRecorder(stream, { kind: 'screen', frameRate: 60 });
  recorder.start();
  dock.fields.screenRecorder = recorder;
  if (request.cameraId !== null) {
    dock.fields.cameraArming = true;
    const camera = await prepareCamera(dock, request.cameraId);
    if (camera) armCameraRecorder(dock, camera);
  }
  finalizeRecordingStart(dock, 'media-recorder');
}

/** Handles the "Record" button and equivalent commands. A newer command cancels an older one. */
export async function handleRecord(dock: Dock, isCurrent?: () => boolean): Promise<void> {
  // While the screen is being prepared, the button still says "Record". Another click would open a picker over the
  // recording.
  if (isCountingDown(dock.state)) return;
  try {
    if (!hasPageBridge()) await recordInBrowser(dock);
    else if (dock.state.captureMode === 'area') await recordArea(dock);
    else if (dock.state.captureMode === 'window') await openWindowPicker(dock, 'record', isCurrent);
    else await recordDisplay(dock, isCurrent);
  } catch (error) {
    handleRecordingStartFailure(dock, 'Failed to start recording:', error);
  }
}

/** Returns the current position of the recorded window or display, or null if it no longer exists. */
async function findTarget({ windowId, displayId }: RecordingStartRequest): Promise<GlobalRectangle | null> {
  const bridge = getPageBridge();
  const found =
    windowId === undefined
      ? (await bridge.getDisplays()).find(({ id }) => id === displayId)
      : (await bridge.getWindowBounds({ isReadAnew: true })).find(({ id }) => id === windowId);
  if (!found) return null;
  const { x, y, width, height } = found;
  return { x, y, width, height };
}

/**
 * Records the previous target again, with the current devices. The user must select another target if it no longer
 * exists.
 */
export async function recordAgain(dock: Dock): Promise<void> {
  const { lastRequest } = dock.fields;
  if (!lastRequest || lastRequest.cropRect) return handleRecord(dock);
  const { sourceId } = lastRequest;
  try {
    const cursorRect = await findTarget(lastRequest);
    if (!cursorRect) return await handleRecord(dock);
    await beginRecordingOrCountdown(dock, { ...lastRequest, ...describeRecordingStart(dock), sourceId, cursorRect });
  } catch (error) {
    handleRecordingStartFailure(dock, 'Failed to start recording:', error);
  }
}
