import type { Rectangle } from '../desktop-records';

/** ffmpeg arguments that read a part of an X display as the first input. Only videos need a frame rate. */
export const grabArguments = (
  display: string,
  { x, y, width, height }: Rectangle,
  framesPerSecond?: number,
  showsPointer = false,
): string[] => [
  ...['-v', 'error', '-f', 'x11grab', '-draw_mouse', showsPointer ? '1' : '0'],
  ...(framesPerSecond === undefined ? [] : ['-framerate', String(framesPerSecond)]),
  ...['-video_size', `${width}x${height}`, '-i', `${display}+${x},${y}`],
];
