import { parseArgs } from 'node:util';
import { normalizeCamera } from '../media/normalize-camera';
import { runCommand } from '../run-program';

type Options = Record<string, string | undefined>;

function required(options: Options, name: string): string {
  const value = options[name];
  if (!value) throw new Error(`--${name} is missing.`);
  return value;
}

/** What it can do, each under the name of its command. */
const operations: Record<string, (inputPath: string, outputPath: string, options: Options) => Promise<void>> = {
  'normalize-camera': (inputPath, outputPath, options) =>
    normalizeCamera(inputPath, outputPath, Number(required(options, 'wall-duration'))),
};

await runCommand(async ([name = '', ...args]) => {
  const operation = operations[name];
  if (!operation) throw new Error(`"${name}" is no operation. There are: ${Object.keys(operations).join(', ')}.`);
  const { values } = parseArgs({
    args,
    options: {
      'input-path': { type: 'string' },
      'output-path': { type: 'string' },
      'wall-duration': { type: 'string' },
    },
  });
  await operation(required(values, 'input-path'), required(values, 'output-path'), values);
});
