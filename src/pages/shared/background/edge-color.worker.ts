import { getDominantEdgeColorFromBitmap } from '#render-model/screenshot/screenshot-pixels';

/**
 * Receives the URL of an image and replies with the main colour of its border, or null. The caller terminates the
 * worker.
 */
addEventListener('message', ({ data: url }: MessageEvent<string>) =>
  fetch(url)
    .then((response) => response.blob())
    .then((file) => createImageBitmap(file))
    .then(getDominantEdgeColorFromBitmap)
    .catch(() => null)
    .then((color) => postMessage(color)),
);
