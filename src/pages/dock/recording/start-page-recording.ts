/*
 * Records the screen with a recorder in this page. It finds a capture source, opens its stream,
 * cropped if an area is wanted, and starts the recorder once video arrives. The recorder and the
 * clean-up of the crop are kept in dock.fields, where recording-session.ts finds them to release
 * or discard.
 */
import type { Size } from '#contracts/base/geometry';
import { stopTracks } from '#page-services/media/stop-tracks';
import { getPageBridge } from '#page-services/page-bridge';
import { EXPORT_RESOLUTION_WIDTHS } from '#render-model/frame/export-resolutions';
import type { Dock } from '../dock-store';
import type { RecordingStartRequest } from '../recording-start';
import { cropDisplayStream, openDesktopCaptureStream } from './media/desktop-capture-stream';
import { ScreenMediaRecorder } from './media/screen-media-recorder';
import { waitForVideoReady } from './media/video-frames';
import { measureRecorderDuration } from './performance-run';
import { startCompanions, stopCompanions } from './recording-companions';
import { discardRecorders } from './recording-session';
import { stopRecording } from './stop-recording';

async function findSource({ sourceId, windowId, displayId }: RecordingStartRequest): Promise<string> {
  if (sourceId !== null) return sourceId;
  // The lookup below knows displays only, so a window must come with its source.
  if (windowId !== undefined) throw new Error('MediaRecorder fallback requires a desktop capture source.');
  const source = await getPageBridge().getPrimaryScreenSourceId(displayId);
  if (source !== null) return source;
  const display = displayId === undefined ? 'primary' : 'chosen';
  throw new Error(`Unable to match the ${display} display to a screen capture source.`);
}

async function getDisplaySize({ displayId }: RecordingStartRequest): Promise<Size> {
  const displays = await getPageBridge().getDisplays();
  // Without a displayId nothing matches, and the size of the screen that shows this page is used.
  return displays.find(({ id }) => id === displayId) ?? window.screen;
}

async function openStream({ state, fields }: Dock, request: RecordingStartRequest): Promise<MediaStream> {
  const { cropRect, fps: frameRate } = request;
  const sourceId = await findSource(request);
  if (!cropRect) {
    // The same limit applies to both sides, so a portrait display is bounded by its height. With a
    // limit of 1920, a screen of 1080 by 1920 would fit as it is.
    const longEdge = EXPORT_RESOLUTION_WIDTHS[state.recordingResolution];
    return openDesktopCaptureStream(sourceId, { frameRate, maxWidth: longEdge, maxHeight: longEdge });
  }
  const { stream, cleanUp } = cropDisplayStream(
    await openDesktopCaptureStream(sourceId, { frameRate }),
    cropRect,
    await getDisplaySize(request),
    frameRate,
  );
  // releaseRecorders calls this and clears it, also when the start fails later on.
  fields.cleanUpCrop = cleanUp;
  return stream;
}

/** Stops the recording if the recorder ends by itself. */
async function watchScreenRecorder(dock: Dock, recorder: ScreenMediaRecorder): Promise<void> {
  await recorder.ended;
  // The field is null after releaseRecorders and holds another recorder in a later recording. In
  // both cases this end no longer concerns the dock and must not stop anything.
  if (dock.fields.screenRecorder === recorder) await stopRecording(dock, recorder.problem);
}

/** Records in this page, without sound. Used if the system's recorder isn't available or has failed. */
export function startPageRecording(
  dock: Dock,
  request: RecordingStartRequest,
  onStarted: (startedAtEpochMs: number) => void,
): Promise<void> {
  const { fields } = dock;
  const { micId, cursorRect, fps: frameRate } = request;
  return measureRecorderDuration(dock, 'record-media-recorder-start', { backend: 'media-recorder' }, async () => {
    // Declared outside the try block, so that the stream can be closed even if the failure comes
    // before a recorder owns it.
    let stream: MediaStream | null = null;
    try {
      if (micId !== null) throw new Error('Microphone capture must use native ScreenCaptureKit.');
      fields.captureRect = cursorRect;
      stream = await openStream(dock, request);
      // Waits for the first frame, so that the recorder receives video from its start.
      await waitForVideoReady(stream);
      const recorder = new ScreenMediaRecorder(stream, { kind: 'screen', frameRate });
      recorder.start();
      // Set before watchScreenRecorder is called, which compares this field with its recorder to
      // recognize an unexpected end.
      fields.screenRecorder = recorder;
      const { startedAtEpochMs } = recorder.pictureTimes;
      fields.screenStartedAtEpochMs = startedAtEpochMs;
      void watchScreenRecorder(dock, recorder);
      onStarted(startedAtEpochMs);
      // The companions get the recorder's own start time, the same one that the dock's timer uses.
      await startCompanions(request, startedAtEpochMs);
    } catch (error) {
      stopTracks(stream);
      // Clears screenRecorder as well, so the watcher above ignores the end that this causes.
      await discardRecorders(dock);
      await stopCompanions(request);
      fields.captureRect = null;
      throw error;
    }
  });
}
