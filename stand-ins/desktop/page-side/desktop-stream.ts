/**
 * Media streams of displays and windows. The browser can't capture the desktop, so the main process sends it pictures.
 */
import type { DesktopStreamRequest } from '../bridge/messages';
import type { MainProcess } from './main-process';

interface DesktopConstraints {
  chromeMediaSource?: string;
  chromeMediaSourceId?: string;
  maxFrameRate?: number;
  maxWidth?: number;
  maxHeight?: number;
}

/** Declared here, because it exists only in Chromium and the standard types lack it. */
declare const MediaStreamTrackGenerator: new (options: {
  kind: 'video';
}) => MediaStreamTrack & { writable: WritableStream<VideoFrame> };

const DEFAULT_FRAME_RATE = 30;
const MICROSECONDS = 1000;

const receivers = new Map<number, (jpeg: ArrayBuffer) => void>();
let lastStreamId = 0;

export function receiveDesktopPicture(streamId: number, jpeg: ArrayBuffer): void {
  receivers.get(streamId)?.(jpeg);
}

/** Finds the desktop source that the constraints request, in either of the two forms that pages use. */
export function desktopRequestOf(constraints: MediaStreamConstraints | undefined): DesktopStreamRequest | null {
  const video = constraints?.video as ({ mandatory?: DesktopConstraints } & DesktopConstraints) | undefined;
  const wanted = video?.mandatory ?? video;
  if (wanted?.chromeMediaSource !== 'desktop') return null;
  const { chromeMediaSourceId = '', maxFrameRate = DEFAULT_FRAME_RATE, maxWidth, maxHeight } = wanted;
  return {
    sourceId: chromeMediaSourceId,
    frameRate: maxFrameRate,
    ...(maxWidth !== undefined && { maxWidth }),
    ...(maxHeight !== undefined && { maxHeight }),
  };
}

export async function openDesktopStream(mainProcess: MainProcess, request: DesktopStreamRequest): Promise<MediaStream> {
  lastStreamId += 1;
  const streamId = lastStreamId;
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const writer = track.writable.getWriter();
  const end = () => {
    if (receivers.delete(streamId)) mainProcess.post(['end desktop stream', streamId]);
  };
  const stop = track.stop.bind(track);
  track.stop = () => {
    stop();
    end();
  };

  // The generated track reports no size, so the size of its pictures is added to its settings.
  let size = {};
  const getSettings = track.getSettings.bind(track);
  track.getSettings = () => ({ ...getSettings(), ...size });

  let isBusy = false;
  const firstPicture = new Promise<void>((resolve) => {
    receivers.set(streamId, async (jpeg) => {
      // Drops pictures while the page is busy, so that later ones aren't delayed.
      if (isBusy) return;
      isBusy = true;
      const timestamp = performance.now() * MICROSECONDS;
      const bitmap = await createImageBitmap(new Blob([jpeg], { type: 'image/jpeg' }));
      size = { width: bitmap.width, height: bitmap.height };
      await writer.write(new VideoFrame(bitmap, { timestamp })).catch(end);
      bitmap.close();
      isBusy = false;
      resolve();
    });
  });
  await mainProcess.ask({ kind: 'desktop stream', streamId, request });
  await firstPicture;
  return new MediaStream([track]);
}
