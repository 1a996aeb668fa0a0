import { getDominantEdgeColorFromBitmap } from '#render-model/screenshot/screenshot-pixels';

/** Gets a picture's address, and answers with the colour of its border, or null. Its owner ends it afterwards. */
addEventListener('message', ({ data: url }: MessageEvent<string>) =>
  fetch(url)
    .then((response) => response.blob())
    .then((file) => createImageBitmap(file))
    .then(getDominantEdgeColorFromBitmap)
    .catch(() => null)
    .then((color) => postMessage(color)),
);
