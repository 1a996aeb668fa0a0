/** Defines the requests to the native media helper and their command lines. */
import path from 'node:path';

/**
 * The paths are common to all requests, and `kind` decides which other fields exist. It is also
 * the first argument of the command line, so renaming a kind changes what the helper receives.
 */
export type MediaRequest = { inputPath: string; outputPath: string } & (
  | { kind: 'extract-audio' }
  | { kind: 'normalize-camera'; wallDurationSeconds: number }
  | { kind: 'extract-waveform'; sourceFingerprint: string }
  | { kind: 'create-proxy'; maxLongEdge: number; maxFps: number; keyframeIntervalSeconds: number }
);

/**
 * Refuses an empty value too, because that isn't absolute. A null character can't be part of a
 * program's argument.
 */
function assertFilePath(value: string, label: string): string {
  if (value.includes('\0') || !path.isAbsolute(value)) {
    throw new Error(`${label} must be a non-empty absolute file path.`);
  }
  return value;
}

/**
 * NaN is refused as well, because every comparison with it is false.
 */
export function assertPositiveNumber(value: unknown, label: string): number {
  if (typeof value === 'number' && value > 0 && value < Infinity) return value;
  throw new Error(`${label} must be a positive finite number.`);
}

/**
 * Writes numbers with a fixed count of decimals: a `maxLongEdge` of 1919.6 becomes "1920" and an
 * interval of 0.25 becomes "0.250".
 */
function optionsOf(request: MediaRequest): string[] {
  switch (request.kind) {
    case 'extract-audio':
      return [];
    case 'normalize-camera':
      return ['--wall-duration', assertPositiveNumber(request.wallDurationSeconds, 'wallDurationSeconds').toFixed(6)];
    case 'extract-waveform':
      if (!/^[0-9a-f]{64}$/i.test(request.sourceFingerprint)) {
        throw new Error('sourceFingerprint must be a SHA-256 hex digest.');
      }
      return ['--source-fingerprint', request.sourceFingerprint.toLowerCase()];
    case 'create-proxy':
      return [
        ['--max-long-edge', assertPositiveNumber(request.maxLongEdge, 'maxLongEdge').toFixed(0)],
        ['--max-fps', assertPositiveNumber(request.maxFps, 'maxFps').toFixed(0)],
        [
          '--keyframe-interval',
          assertPositiveNumber(request.keyframeIntervalSeconds, 'keyframeIntervalSeconds').toFixed(3),
        ],
      ].flat();
  }
}

/**
 * Throws on an invalid request, which `runMediaRequest` relies on to fail before it starts the
 * helper.
 */
export function mediaRequestToArgs(request: MediaRequest): string[] {
  const inputPath = assertFilePath(request.inputPath, 'inputPath');
  const outputPath = assertFilePath(request.outputPath, 'outputPath');
  // Resolving first makes different spellings equal, such as "/./in put.mp4" and "/in put.mp4".
  if (path.resolve(inputPath) === path.resolve(outputPath)) {
    throw new Error('inputPath and outputPath must be different files.');
  }
  return [request.kind, '--input-path', inputPath, '--output-path', outputPath, ...optionsOf(request)];
}
