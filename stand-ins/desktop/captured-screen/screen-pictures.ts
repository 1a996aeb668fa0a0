import { startProgram } from '../../start-program';
import type { CapturedScreen } from './captured-screen';
import { grabArguments } from './grab-arguments';
import { pictureReader } from './picture-reader';

const FRAMES_A_SECOND = 20;
/**
 * Drops a frame if no block of 8 × 8 pixels differs by more than one level a pixel. Every fifth frame is kept, so that
 * smaller changes arrive, too.
 */
const MOSTLY_CHANGES = 'mpdecimate=hi=64:lo=64:frac=0:max=4';
/**
 * Gives each frame a whole second, since nothing reads the times. The encoder gives up when two frames get the same
 * time.
 */
const DISTINCT_TIMES = 'setpts=N/TB';

/**
 * Sends the screen as JPEG pictures, the first at once and then one for each change. Returns a function that stops
 * this.
 */
export function watchScreen(
  { display, width, height }: Pick<CapturedScreen, 'display' | 'width' | 'height'>,
  receive: (jpeg: Buffer) => void,
) {
  const grabber = startProgram(
    'ffmpeg',
    [
      ...grabArguments(display, { x: 0, y: 0, width, height }, FRAMES_A_SECOND),
      ...['-vf', `${MOSTLY_CHANGES},${DISTINCT_TIMES}`, '-fps_mode', 'passthrough'],
      // Uses one thread, because an encoder with several threads delays each picture until later ones arrive.
      ...['-threads', '1'],
      ...['-pix_fmt', 'yuvj444p', '-q:v', '3', '-flush_packets', '1', '-f', 'mpjpeg', '-'],
    ],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  let last: Buffer = Buffer.alloc(0);
  const receiveChanged = (jpeg: Buffer) => {
    if (!jpeg.equals(last)) receive(jpeg);
    last = jpeg;
  };
  grabber.stdout!.on('data', pictureReader(receiveChanged));
  return () => void grabber.kill('SIGKILL');
}
