/** The instructions for the native export helper, which pages write as files. */
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import { getExportManifestRoot } from '../shell/files/managed-folders';
import { registerManagedRoot } from '../shell/files/managed-paths';
import { timedRandomPrefix } from '../shell/files/temporary-assets';
import { writeFileAtomic } from '../shell/files/write-file-atomic';
import { registerIpc } from '../shell/ipc/register-ipc';

const MAX_HINT_LENGTH = 80;
const DEFAULT_HINT = 'export';

function sanitizeJobIdHint(hint: string): string {
  const name = hint.trim().replace(/[^A-Za-z0-9._-]/g, '-');
  return name.replace(/-+/g, '-').slice(0, MAX_HINT_LENGTH) || DEFAULT_HINT;
}

async function writeManifest(request: unknown): Promise<{ manifestPath: string }> {
  const { jobIdHint, manifestJson } = isJsonObject(request) ? request : {};
  if (typeof manifestJson !== 'string') throw new Error('manifestJson must be a string.');
  const folder = getExportManifestRoot();
  const hint = sanitizeJobIdHint(typeof jobIdHint === 'string' ? jobIdHint : DEFAULT_HINT);
  const manifestPath = path.join(folder, `${timedRandomPrefix()}-${hint}.json`);
  await writeFileAtomic(manifestPath, manifestJson);
  // The folder may have been made anew since the start.
  await registerManagedRoot(folder);
  return { manifestPath };
}

export function registerExportManifests(): void {
  registerIpc('export:write-manifest', (_event, request) => writeManifest(request));
}
