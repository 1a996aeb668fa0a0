import { statSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import path from 'node:path';

/** The folder at the top of the archive, and the model's folder once it is installed. */
export const MODEL_NAME = 'sherpa-onnx-nemo-parakeet-tdt-0.6b-v3-int8';

export const MODEL_FILES = {
  encoder: { name: 'encoder.int8.onnx', minBytes: 10_000_000 },
  decoder: { name: 'decoder.int8.onnx', minBytes: 1_000_000 },
  joiner: { name: 'joiner.int8.onnx', minBytes: 1_000_000 },
  tokens: { name: 'tokens.txt', minBytes: 1000 },
};

/** All that an installation makes on its way. */
const WORKING_NAME = /^parakeet-(download|extract)-/;

/** A file that is missing or too short counts as no model, which the next download replaces. */
export function isParakeetInstalled(baseFolder: string): boolean {
  try {
    return Object.values(MODEL_FILES).every(
      ({ name, minBytes }) => statSync(path.join(baseFolder, MODEL_NAME, name)).size >= minBytes,
    );
  } catch {
    return false;
  }
}

/** Also what an installation left that was killed: the archive alone has hundreds of megabytes. */
export async function removeInstallLeftovers(baseFolder: string): Promise<void> {
  const names = (await readdir(baseFolder).catch(() => [])).filter((name) => WORKING_NAME.test(name));
  await Promise.allSettled(names.map((name) => rm(path.join(baseFolder, name), { recursive: true, force: true })));
}
