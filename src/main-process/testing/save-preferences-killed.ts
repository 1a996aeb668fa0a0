/** Sets `loopPlayback` in a preferences file, in a process that kills itself at the given moment of the save. */
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { savePreferencesFile } from '../shell/preferences/preferences-store';

const [filePath, moment] = process.argv.slice(2) as [string, string];
const { renameSync, writeFileSync } = fs;
const die = () => process.kill(process.pid, 'SIGKILL');

if (moment === 'half written') {
  fs.writeFileSync = (target, content) => {
    writeFileSync(target, String(content).slice(0, 1000));
    die();
  };
} else {
  fs.renameSync = (from, to) => {
    if (moment === 'after the rename') renameSync(from, to);
    die();
  };
}
syncBuiltinESMExports();

savePreferencesFile(filePath, { ...createDefaultAppPreferences(false), loopPlayback: true });
