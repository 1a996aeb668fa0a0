import type { DisplayRectangle, Size } from '#contracts/base/geometry';
import { stopTracks } from '#page-services/media/stop-tracks';
import { HiddenVideo } from './hidden-video';

const DEFAULT_FRAME_RATE = 30;

interface DesktopCaptureOptions {
  frameRate?: number;
  maxWidth?: number;
  maxHeight?: number;
}

/** Opens the video stream of a screen or window, which always includes the mouse cursor. */
export async function openDesktopCaptureStream(
  sourceId: string,
  { frameRate = DEFAULT_FRAME_RATE, maxWidth, maxHeight }: DesktopCaptureOptions = {},
): Promise<MediaStream> {
  const mandatory = {
    chromeMediaSource: 'desktop',
    chromeMediaSourceId: sourceId,
    maxFrameRate: frameRate,
    ...(maxWidth !== undefined && { maxWidth }),
    ...(maxHeight !== undefined && { maxHeight }),
  };
  // Chromium's own constraints, which TypeScript's types don't include.
  const video = { mandatory } as MediaTrackConstraints;
  return navigator.mediaDevices.getUserMedia({ audio: false, video });
}

interface CroppedStream {
  stream: MediaStream;
  /** Stops cropping, and the source stream with it. */
  cleanUp: () => void;
}

/** Crops a display's stream to an area. `display` is the size in points, to which the area refers. */
export function cropDisplayStream(
  source: MediaStream,
  area: DisplayRectangle,
  display: Size,
  frameRate: number,
): CroppedStream {
  const { width = 1920, height = 1080 } = source.getVideoTracks()[0]?.getSettings() ?? {};
  const scaleX = width / display.width;
  const scaleY = height / display.height;
  const [x, y] = [Math.round(area.x * scaleX), Math.round(area.y * scaleY)];
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(area.width * scaleX);
  canvas.height = Math.round(area.height * scaleY);
  const context = canvas.getContext('2d');
  const video = new HiddenVideo(source, () => {
    context?.drawImage(video.element, x, y, canvas.width, canvas.height, 0, 0, canvas.width, canvas.height);
  });
  return {
    stream: canvas.captureStream(frameRate),
    cleanUp: () => {
      video.end();
      stopTracks(source);
    },
  };
}
