type Receive = (picture: ImageBitmap | null) => void;

let worker: Worker | null = null;
/** In the order in which the worker answers. */
const waiting: Receive[] = [];

function openWorker(): Worker {
  const opened = new Worker(new URL('./convert-frame.worker.ts', import.meta.url), { type: 'module' });
  opened.onmessage = ({ data }: MessageEvent<ImageBitmap>) => waiting.shift()?.(data);
  opened.onerror = () => {
    opened.terminate();
    worker = null;
    for (const receive of waiting.splice(0)) receive(null);
  };
  return opened;
}

/** Makes a picture of a video frame, which it takes over, beside the page's thread. Null when that has failed. */
export function convertFrame(frame: VideoFrame): Promise<ImageBitmap | null> {
  worker ??= openWorker();
  worker.postMessage(frame, [frame]);
  return new Promise((resolve) => waiting.push(resolve));
}
