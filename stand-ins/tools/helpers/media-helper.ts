/*
 * Runs one media operation, named by the first argument, on an input file and an output file. The
 * options are parsed as text in one shared set, and each entry of `operations` picks out and
 * converts those that its function needs. An error thrown on the way rejects the function given to
 * `runCommand`.
 */
import { parseArgs } from 'node:util';
import { createProxy } from '../media/create-proxy';
import { extractAudio } from '../media/extract-audio';
import { extractWaveform } from '../media/extract-waveform';
import { normalizeCamera } from '../media/normalize-camera';
import { runCommand } from '../run-program';

type Options = Record<string, string | undefined>;

/**
 * Treats an empty value as missing, but lets "0" through, because it is a string with content.
 * Ranges are left to the operations.
 */
function required(options: Options, name: string): string {
  const value = options[name];
  if (!value) throw new Error(`--${name} is missing.`);
  return value;
}

/** The media helper's operations, by the name of their command. */
const operations: Record<string, (inputPath: string, outputPath: string, options: Options) => Promise<void>> = {
  'normalize-camera': (inputPath, outputPath, options) =>
    normalizeCamera(inputPath, outputPath, Number(required(options, 'wall-duration'))),
  'extract-audio': extractAudio,
  'extract-waveform': (inputPath, outputPath, options) =>
    extractWaveform(inputPath, outputPath, required(options, 'source-fingerprint')),
  'create-proxy': (inputPath, outputPath, options) =>
    createProxy(inputPath, outputPath, {
      maxLongEdge: Number(required(options, 'max-long-edge')),
      maxFps: Number(required(options, 'max-fps')),
      keyframeIntervalSeconds: Number(required(options, 'keyframe-interval')),
    }),
};

// Without arguments the name becomes empty, which leads to the error that lists the operations.
await runCommand(async ([name = '', ...args]) => {
  const operation = operations[name];
  if (!operation) throw new Error(`"${name}" is no operation. There are: ${Object.keys(operations).join(', ')}.`);
  // Options of other operations are accepted and ignored. Unknown ones make `parseArgs` throw.
  const { values } = parseArgs({
    args,
    options: {
      'input-path': { type: 'string' },
      'output-path': { type: 'string' },
      'wall-duration': { type: 'string' },
      'source-fingerprint': { type: 'string' },
      'max-long-edge': { type: 'string' },
      'max-fps': { type: 'string' },
      'keyframe-interval': { type: 'string' },
    },
  });
  await operation(required(values, 'input-path'), required(values, 'output-path'), values);
});
