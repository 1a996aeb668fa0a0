import { chmodSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { vi } from 'vitest';
import { getHelperPath, type HelperName } from '../programs/helper-programs';

function writeScript(file: string, script: string): void {
  writeFileSync(file, `#!/bin/bash\n${script}\n`);
  chmodSync(file, 0o755);
}

/** Installs a shell script as a native helper program. */
export function provideHelper(resourcesFolder: string, name: HelperName, script: string): void {
  Object.assign(process, { resourcesPath: resourcesFolder });
  writeScript(getHelperPath(name), script);
}

/** Installs a shell script as a system tool, until the test restores the environment. */
export function provideTool(folder: string, name: string, script: string): void {
  vi.stubEnv('LUMAREK_SYSTEM_TOOLS', folder);
  writeScript(path.join(folder, name), script);
}
