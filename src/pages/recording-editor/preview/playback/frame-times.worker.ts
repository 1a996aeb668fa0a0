import { readFrameTimes } from '#export-engine/decode/read-frame-times';

/** Receives the URL of a video and replies with the times of its frames. The caller terminates the worker. */
addEventListener('message', ({ data: url }: MessageEvent<string>) =>
  readFrameTimes(url)
    // Ignores files that can't be read, such as those of deleted clips.
    .catch(() => [])
    .then((frameTimesUs) => postMessage(frameTimesUs)),
);
