/*
 * Turns the command line into one of three actions: report the capabilities, write a thumbnail or
 * run an export. The first argument picks the action and the rest are parsed as options, each
 * checked when the action asks for its path. What the action returns is handed to `runCommand`.
 */
import path from 'node:path';
import { parseArgs } from 'node:util';
import type { NativeExportCapabilities } from '#contracts/export/export-job';
import { HELPER_VERSION } from '../export/export-events';
import { runExport } from '../export/run-export';
import { writeThumbnail } from '../export/write-thumbnail';
import { runCommand } from '../run-program';

const capabilities: NativeExportCapabilities = {
  version: HELPER_VERSION,
  platform: 'darwin',
  available: true,
  supportsNativeExport: true,
  supportsVideoToolbox: false,
  supportsMetal: false,
  supportedOutputModes: ['mp4', 'animated-gif'],
};

const OPTION_NAMES = [
  'source-path',
  'output-path',
  'job-id',
  'manifest-path',
  'temp-output-path',
  'final-output-path',
] as const;

await runCommand(([command, ...args]) => {
  // Comes before the parsing, so further arguments after this command are ignored rather than
  // refused.
  if (command === '--capabilities') return capabilities;
  const { values } = parseArgs({
    args,
    options: Object.fromEntries(OPTION_NAMES.map((name) => [name, { type: 'string' }])),
  });
  const pathOf = (name: (typeof OPTION_NAMES)[number]): string => {
    const value = values[name];
    // Refuses an empty value too, since `path.resolve('')` would return the working directory.
    if (typeof value !== 'string' || !value) throw new Error(`--${name} is missing.`);
    return path.resolve(value);
  };
  if (command === 'thumbnail') return writeThumbnail(pathOf('source-path'), pathOf('output-path'));
  if (command !== 'run') throw new Error(`"${command}" is no command. There are: --capabilities, thumbnail, run.`);
  return runExport({
    manifestPath: pathOf('manifest-path'),
    tempPath: pathOf('temp-output-path'),
    finalPath: pathOf('final-output-path'),
  });
});
