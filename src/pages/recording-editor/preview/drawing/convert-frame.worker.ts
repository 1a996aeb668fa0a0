const canvas = new OffscreenCanvas(1, 1);
const context = canvas.getContext('2d', { alpha: false })!;

/** Gets video frames, and answers each with its picture. */
addEventListener('message', ({ data: frame }: MessageEvent<VideoFrame>) => {
  canvas.width = frame.displayWidth;
  canvas.height = frame.displayHeight;
  context.drawImage(frame, 0, 0);
  frame.close();
  const picture = canvas.transferToImageBitmap();
  postMessage(picture, { transfer: [picture] });
});
