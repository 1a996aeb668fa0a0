import { chmodSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { HelperName } from '../helper-programs';

/** Puts a shell script in the place of a native helper program. */
export function provideHelper(resourcesFolder: string, name: HelperName, script: string): void {
  Object.assign(process, { resourcesPath: resourcesFolder });
  const file = path.join(resourcesFolder, name);
  writeFileSync(file, `#!/bin/bash\n${script}\n`);
  chmodSync(file, 0o755);
}
