/*
 * Runs one ffmpeg process for a stream and feeds its JPEG output through pictureReader to the
 * receiver. The source is looked up first, so an unknown id rejects before a process starts.
 */
import { startProgram } from '../../../start-program';
import type { DesktopStreamRequest } from '../../bridge/messages';
import { pictureReader } from '../../captured-screen/picture-reader';
import { findSource, grabScreenArguments } from './capture-sources';

/** Sends a page pictures of a display or window, with the pointer, until the returned function is called. */
export async function startDesktopStream(
  { sourceId, frameRate, maxWidth, maxHeight }: DesktopStreamRequest,
  receive: (jpeg: Buffer) => void,
): Promise<() => void> {
  const { bounds } = await findSource(sourceId);
  // The picture only shrinks: 1000x600 with a maxWidth of 500 gives 0.5, and without limits 1. The
  // filter below then rounds both sides down to even numbers.
  const scale = Math.min(1, (maxWidth ?? Infinity) / bounds.width, (maxHeight ?? Infinity) / bounds.height);
  const grabber = startProgram(
    'ffmpeg',
    [
      ...grabScreenArguments(bounds, frameRate, true),
      ...['-vf', `scale=trunc(iw*${scale}/2)*2:trunc(ih*${scale}/2)*2`],
      ...['-pix_fmt', 'yuvj444p', '-q:v', '2', '-flush_packets', '1', '-f', 'mpjpeg', '-'],
    ],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  grabber.stdout!.on('data', pictureReader(receive));
  return () => void grabber.kill('SIGKILL');
}
