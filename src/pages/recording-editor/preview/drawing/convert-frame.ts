import type { PictureFit } from './picture-fit';

export interface FrameToConvert {
  frame: VideoFrame;
  fit: PictureFit | null;
}

export interface ConvertedFrame {
  full: ImageBitmap;
  /** What shows of it with the fit that was asked for, to be copied pixel by pixel. */
  scaled: ImageBitmap | null;
}

type Receive = (pictures: ConvertedFrame | null) => void;

let worker: Worker | null = null;
/** In the order in which the worker answers. */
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

/** Makes pictures of a video frame, which it takes over, beside the page's thread. Null when that has failed. */
export function convertFrame(frame: VideoFrame, fit: PictureFit | null): Promise<ConvertedFrame | null> {
  worker ??= openWorker();
  worker.postMessage({ frame, fit } satisfies FrameToConvert, [frame]);
  return new Promise((resolve) => waiting.push(resolve));
}

export function closePictures(pictures: ConvertedFrame | null): void {
  pictures?.full.close();
  pictures?.scaled?.close();
}
