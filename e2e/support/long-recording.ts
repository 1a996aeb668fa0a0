/*
 * Builds a long video cheaply by encoding a single numbered minute and repeating it without
 * encoding again. A synthetic cursor track of the same length goes into a JSON file beside it, and
 * the returned paths form part of a recording handoff.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import type { RecordingHandoff } from '../../src/contracts/editing/editor-launch';
import type { Machine } from './machine';
import { makeNumberedVideo } from './numbered-video';
import { recordingPath } from './open-editor';

const FRAME_MS = 1000 / 60;

/** Creates a recording of this length with a cursor track, for `openEditor`. Its pictures repeat every minute. */
export async function makeLongRecording(
  machine: Machine,
  minutes: number,
): Promise<Partial<RecordingHandoff> & { videoPath: string }> {
  const minute = await makeNumberedVideo(recordingPath(machine, 'minute.mp4'), {
    seconds: 60,
    width: 640,
    height: 360,
  });
  const videoPath = recordingPath(machine, 'long.mp4');
  const seconds = 60 * minutes;
  // The loop count is the number of extra plays, so the input is one minute longer than needed: 3
  // gives four plays, or 240 s, which `-t` cuts to 180 s.
  const input = ['-v', 'error', '-stream_loop', `${minutes}`, '-i', minute];
  execFileSync('ffmpeg', [...input, '-t', `${seconds}`, '-c', 'copy', videoPath]);
  const cursorPath = recordingPath(machine, 'cursor.json');
  // Sixty positions a second must match FRAME_MS, or the track and the video differ in length. The
  // pointer stays within 0.2 to 0.8 across and 0.7 to 0.9 down, and is pressed for 5 of every 400
  // positions.
  const positions = Array.from({ length: seconds * 60 }, (_, index) => ({
    x: 0.5 + 0.3 * Math.sin(index / 200),
    y: 0.8 + 0.1 * Math.cos(index / 130),
    timestamp: index * FRAME_MS,
    pressed: index % 400 < 5,
  }));
  writeFileSync(cursorPath, JSON.stringify({ positions, screenWidth: 640, screenHeight: 360 }));
  return { videoPath, cursorPath, hasMicAudio: true };
}
