import type { PictureFit } from './picture-fit';

export interface FrameToConvert {
  frame: VideoFrame;
  fit: PictureFit | null;
}

export interface ConvertedFrame {
  full: ImageBitmap;
  /** Visible part of the video frame, already scaled to its size on the canvas. */
  scaled: ImageBitmap | null;
}

type Receive = (pictures: ConvertedFrame | null) => void;

let worker: Worker | null = null;
/** Callbacks of the pending requests, in the order in which the worker replies. */
const waiting: Receive[] = [];

function openWorker(): Worker {
  const opened = new Worker(new URL('./convert-frame.worker.ts', import.meta.url), { type: 'module' });
  opened.onmessage = ({ data }: MessageEvent<ConvertedFrame>) => waiting.shift()?.(data);
  opened.onerror = () => {
    opened.terminate();
    worker = null;
    for (const receive of waiting.splice(0)) receive(null);
  };
  return opened;
}

/** Converts a video frame to bitmaps in a worker, and closes the frame. Returns null if the conversion fails. */
export function convertFrame(frame: VideoFrame, fit: PictureFit | null): Promise<ConvertedFrame | null> {
  worker ??= openWorker();
  worker.postMessage({ frame, fit } satisfies FrameToConvert, [frame]);
  return new Promise((resolve) => waiting.push(resolve));
}

export function closePictures(pictures: ConvertedFrame | null): void {
  pictures?.full.close();
  pictures?.scaled?.close();
}
