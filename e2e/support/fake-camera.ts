/**
 * Reads Chromium's fake camera, which shows a hand that moves over a disc. The hand only identifies a picture: on a
 * busy machine, it is late. A page that watches the camera records the picture's real time.
 */
import { execFileSync } from 'node:child_process';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';

/** Side length of the disc's picture in pixels. */
const SIDE = 240;
/** Green level between the colours of the hand and of the background. */
const LIT_GREEN = 195;
const LIT_GRAY = 126;

/** A picture of the camera: the covered part of the disc, from 0 to 1, and its time. */
export interface CameraPicture {
  covered: number;
  ms: number;
}

/** Starts recording the pictures of the camera in a page, with wall-clock times. */
export const watchCamera = (page: RemoteWindow): Promise<unknown> =>
  page.evaluate(`(() => {
    const video = document.querySelector('video');
    const context = new OffscreenCanvas(${SIDE}, ${SIDE}).getContext('2d', { willReadFrequently: true });
    window.cameraPictures = [];
    const see = (now, { captureTime }) => {
      video.requestVideoFrameCallback(see);
      const { videoWidth, videoHeight } = video;
      const side = videoHeight / 2;
      context.drawImage(video, (videoWidth - side) / 2, side / 2, side, side, 0, 0, ${SIDE}, ${SIDE});
      const { data } = context.getImageData(0, 0, ${SIDE}, ${SIDE});
      const covered = data.filter((value, index) => index % 4 === 1 && value > ${LIT_GREEN}).length / ${SIDE ** 2};
      window.cameraPictures.push({ covered, ms: Date.now() - performance.now() + captureTime });
    };
    video.requestVideoFrameCallback(see);
  })()`);

export const watchedPictures = async (page: RemoteWindow): Promise<CameraPicture[]> =>
  (await page.evaluate('window.cameraPictures')) as CameraPicture[];

/** Returns the covered part of the disc for each picture in a camera video. */
export function readCovered(file: string): number[] {
  const filters = `crop=ih/2:ih/2,scale=${SIDE}:${SIDE}`;
  const gray = execFileSync(
    'ffmpeg',
    [
      ...['-v', 'fatal', '-i', `file:${file}`, '-vf', `${filters},format=gray`, '-fps_mode'],
      ...['passthrough', '-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
    ],
    { maxBuffer: 2 ** 30 },
  );
  const size = SIDE ** 2;
  return Array.from(
    { length: gray.length / size },
    (_, index) => gray.subarray(index * size, (index + 1) * size).filter((value) => value > LIT_GRAY).length / size,
  );
}
