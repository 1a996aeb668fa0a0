import { appendFileSync } from 'node:fs';
import path from 'node:path';
import { runCommand, runProgram } from '../run-program';
import { systemFolder } from '../system-state';

/** Plays a sound on the desktop's loudspeaker, or waits as long without one. The sound is also written to a log. */
await runCommand(([soundPath]) => {
  if (!soundPath) throw new Error('usage: afplay FILE');
  appendFileSync(path.join(systemFolder(), 'played-sounds.txt'), `${soundPath}\n`);
  if (process.env.PULSE_SERVER) runProgram('paplay', ['--', soundPath]);
  else runProgram('ffmpeg', ['-v', 'error', '-re', '-i', `file:${soundPath}`, '-f', 'null', '-']);
});
