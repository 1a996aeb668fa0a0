/**
 * Chromium's fake camera shows a hand that sweeps over a disc. Its pictures come late on a busy machine, and the hand
 * then, too: it tells pictures apart, but not when they were taken. A page that watches the camera knows that.
 */
import { execFileSync } from 'node:child_process';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';

/** Pixels on each side of the disc, as it is read. */
const SIDE = 240;
/** Half way between the colours of the hand and of the ground. */
const LIT_GREEN = 195;
const LIT_GRAY = 126;

/** The part of the disc that the hand has covered, from 0 to 1, at a moment. */
export interface CameraPicture {
  covered: number;
  ms: number;
}

/** Collects the pictures that a page with the camera shows from now on, in wall-clock time. */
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

/** For each picture in a video of the camera, how much of the disc is covered. */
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
