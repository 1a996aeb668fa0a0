import { appendFileSync } from 'node:fs';
import path from 'node:path';
import { runCommand, runProgram } from '../run-program';
import { systemFolder } from '../system-state';

/** There is no loudspeaker: the sound is decoded as slowly as it would be heard, and noted down. */
await runCommand(([soundPath]) => {
  if (!soundPath) throw new Error('usage: afplay FILE');
  appendFileSync(path.join(systemFolder(), 'played-sounds.txt'), `${soundPath}\n`);
  runProgram('ffmpeg', ['-v', 'error', '-re', '-i', `file:${soundPath}`, '-f', 'null', '-']);
});
