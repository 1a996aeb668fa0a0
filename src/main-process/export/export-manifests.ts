/** Stores the instructions for the native export helper, which pages write as manifest files. */
import { createHash } from 'node:crypto';
import { constants, createReadStream } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { isJsonObject } from '#contracts/base/json';
import { getExportManifestRoot } from '../shell/files/managed-folders';
import { assertPathWithinRoot, registerManagedRoot } from '../shell/files/managed-paths';
import { timedRandomPrefix } from '../shell/files/temporary-assets';
import { writeFileAtomic } from '../shell/files/write-file-atomic';
import { assertAbsolutePath } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';

const MAX_HINT_LENGTH = 80;
const DEFAULT_HINT = 'export';
/** Opens the file only if it exists: appending to a deleted file must not create one without its beginning. */
const APPEND_FLAGS = constants.O_WRONLY | constants.O_APPEND | constants.O_NOFOLLOW;

function sanitizeJobIdHint(hint: string): string {
  const name = hint.trim().replace(/[^A-Za-z0-9._-]/g, '-');
  return name.replace(/-+/g, '-').slice(0, MAX_HINT_LENGTH) || DEFAULT_HINT;
}

function assertManifestText(value: unknown): string {
  if (typeof value !== 'string') throw new Error('manifestJson must be a string.');
  return value;
}

const assertManifestPath = (value: unknown): Promise<string> =>
  assertPathWithinRoot(assertAbsolutePath(value, 'manifestPath'), getExportManifestRoot(), 'manifestPath');

async function writeManifest(request: unknown): Promise<{ manifestPath: string }> {
  const { jobIdHint, manifestJson } = isJsonObject(request) ? request : {};
  const text = assertManifestText(manifestJson);
  const folder = getExportManifestRoot();
  const hint = sanitizeJobIdHint(typeof jobIdHint === 'string' ? jobIdHint : DEFAULT_HINT);
  const manifestPath = path.join(folder, `${timedRandomPrefix()}-${hint}.json`);
  await writeFileAtomic(manifestPath, text);
  // Gives pages access to the manifest folder again, which may have been deleted and created again since the start.
  await registerManagedRoot(folder);
  return { manifestPath };
}

async function appendToManifest(value: unknown, manifestJson: unknown): Promise<void> {
  const text = assertManifestText(manifestJson);
  // Writes the text to disk at once, because a share may continue after a power cut and then needs the whole manifest.
  await appendFile(await assertManifestPath(value), text, { flag: APPEND_FLAGS, flush: true });
}

async function hashManifest(value: unknown): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(await assertManifestPath(value)), hash);
  return hash.digest('hex');
}

export function registerExportManifests(): void {
  registerIpc('export:write-manifest', (_event, request) => writeManifest(request));
  registerIpc('export:append-manifest', (_event, manifestPath, text) => appendToManifest(manifestPath, text));
  registerIpc('export:hash-manifest', (_event, manifestPath) => hashManifest(manifestPath));
}
