/*
 * Checks `runMediaRequest` with shell scripts in place of the native media helper. A script
 * answers as the helper does: progress as JSON lines on the standard output, the reason of a
 * failure on the error output, and an exit code. Every request here ends in a rejection, so the
 * results are read from the error and from the collected reports.
 */
import { expect, test } from 'vitest';
import { provideHelper } from '../testing/provide-helper';
import { temporaryFolder } from '../testing/temporary-folder';
import type { MediaRequest } from './media-contract';
import { type MediaProgress, runMediaRequest } from './media-runner';

const paths = { inputPath: '/in put.mp4', outputPath: '/out' };
const audio: MediaRequest = { kind: 'extract-audio', ...paths };
const proxy: MediaRequest = {
  kind: 'create-proxy',
  ...paths,
  maxLongEdge: 1919.6,
  maxFps: 30,
  keyframeIntervalSeconds: 0.25,
};
const helperDoes = (script: string) => provideHelper(temporaryFolder(), 'lumarek-media-helper', script);

test.each<[MediaRequest, string]>([
  [audio, 'extract-audio|--input-path|/in put.mp4|--output-path|/out|'],
  [{ kind: 'normalize-camera', ...paths, wallDurationSeconds: 12.5 }, '/out|--wall-duration|12.500000|'],
  [{ kind: 'extract-waveform', ...paths, sourceFingerprint: 'AB'.repeat(32) }, `fingerprint|${'ab'.repeat(32)}|`],
  [proxy, '/out|--max-long-edge|1920|--max-fps|30|--keyframe-interval|0.250|'],
  [{ ...audio, inputPath: 'in.mp4' }, 'inputPath must be a non-empty absolute file path.'],
  [{ ...audio, outputPath: '/./in put.mp4' }, 'must be different files'],
  [{ kind: 'extract-waveform', ...paths, sourceFingerprint: 'ab' }, 'must be a SHA-256 hex digest'],
  [{ ...proxy, maxFps: Number.NaN }, 'maxFps must be a positive finite number.'],
])('a request becomes its command line, or is refused (%#)', async (request, expected) => {
  // Prints each argument followed by "|" as error output and fails, which turns the command line
  // into the error's message. Refused requests never get as far as the script.
  helperDoes('printf "%s|" "$@" >&2; exit 1');
  await expect(runMediaRequest(request)).rejects.toThrow(expected);
});

test('progress is clamped, other lines are ignored, and a silent failure names its code', async () => {
  // The values -0.2 and 1.7 become 0 and 1. The word "chatter" is no JSON, and null is JSON but
  // not an object. Nothing is written to the error output, so the message falls back to the exit
  // code.
  helperDoes(
    `echo '{"phase":"a","progress":-0.2}'; echo chatter; echo null; echo '{"phase":"b","progress":1.7}'; exit 3`,
  );
  const reports: MediaProgress[] = [];
  const running = runMediaRequest(audio, undefined, (report) => reports.push(report));
  await expect(running).rejects.toThrow('Native media helper exited with code 3');
  expect(reports).toEqual([
    { phase: 'a', progress: 0 },
    { phase: 'b', progress: 1 },
  ]);
});

test('a helper that ignores the request to end is killed, and counts as cancelled', async () => {
  // An ignored signal stays ignored after `exec`, so only SIGKILL ends `sleep`. The progress line
  // comes after `trap`, so the abort that it triggers can't arrive too early.
  helperDoes(`trap '' TERM; echo '{"phase":"deaf","progress":0}'; exec sleep 600`);
  const controller = new AbortController();
  await expect(runMediaRequest(audio, controller.signal, () => controller.abort())).rejects.toThrow(/^cancelled$/);
});
