import { statSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import path from 'node:path';

/** Name of the folder in the archive and of the installed model. */
export const MODEL_NAME = 'sherpa-onnx-nemo-parakeet-tdt-0.6b-v3-int8';

export const MODEL_FILES = {
  encoder: { name: 'encoder.int8.onnx', minBytes: 10_000_000 },
  decoder: { name: 'decoder.int8.onnx', minBytes: 1_000_000 },
  joiner: { name: 'joiner.int8.onnx', minBytes: 1_000_000 },
  tokens: { name: 'tokens.txt', minBytes: 1000 },
};

/** Matches the temporary files and folders of an installation. */
const WORKING_NAME = /^parakeet-(download|extract)-/;

/**
 * Whether the speech model is installed. Missing or truncated files make it count as missing, so that it is downloaded
 * again.
 */
export function isParakeetInstalled(baseFolder: string): boolean {
  try {
    return Object.values(MODEL_FILES).every(
      ({ name, minBytes }) => statSync(path.join(baseFolder, MODEL_NAME, name)).size >= minBytes,
    );
  } catch {
    return false;
  }
}

/**
 * Deletes temporary files that an installation of the speech model has left. The archive alone takes hundreds of
 * megabytes.
 */
export async function removeInstallLeftovers(baseFolder: string): Promise<void> {
  const names = (await readdir(baseFolder).catch(() => [])).filter((name) => WORKING_NAME.test(name));
  await Promise.allSettled(names.map((name) => rm(path.join(baseFolder, name), { recursive: true, force: true })));
}
