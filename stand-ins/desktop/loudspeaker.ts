import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { endProgram, hasEnded, startProgram } from '../start-program';
import { SOUND_SAMPLE_RATE } from './desktop-records';
import { FatalError, until } from './remote/deadline';

/** A PulseAudio server without a device. */
export interface Loudspeaker {
  /** Address of the sound server, for the environment variable PULSE_SERVER. */
  readonly server: string;
  close(): Promise<void>;
}

const SINK = 'loudspeaker';
const BYTES_PER_SAMPLE = 2;

export async function openLoudspeaker(): Promise<Loudspeaker> {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'loudspeaker-'));
  const socket = path.join(folder, 'socket');
  const program = startProgram(
    'pulseaudio',
    [
      ...['-n', '--daemonize=no', '--exit-idle-time=-1', '--use-pid-file=no', '--disable-shm=yes'],
      ...['-L', `module-null-sink sink_name=${SINK} rate=${SOUND_SAMPLE_RATE} norewinds=1`],
      ...['-L', `module-native-protocol-unix socket=${socket} auth-anonymous=1`],
    ],
    // Starts the server in a process group of its own: Ctrl-C in the terminal must not end it, since the application
    // may first ask a question.
    { detached: true, env: { PATH: process.env.PATH, HOME: folder, XDG_RUNTIME_DIR: folder } },
  );
  await until('the sound server', () => {
    if (hasEnded(program)) throw new FatalError('The sound server did not start: is "pulseaudio" installed?');
    return existsSync(socket) || undefined;
  });
  return {
    server: `unix:${socket}`,
    async close() {
      await endProgram(program);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** Calls back with the played sound, as 16-bit mono samples, until the returned function is called. */
export function listenTo(server: string, onSound: (samples: Buffer) => void): () => void {
  const recorder = startProgram(
    'parec',
    [
      ...[`--server=${server}`, `--device=${SINK}.monitor`, '--latency-msec=30'],
      ...['--raw', '--format=s16le', '--channels=1', `--rate=${SOUND_SAMPLE_RATE}`],
    ],
    { detached: true, stdio: ['ignore', 'pipe', 'ignore'] },
  );
  let rest = Buffer.alloc(0);
  recorder.stdout!.on('data', (chunk: Buffer) => {
    const bytes = Buffer.concat([rest, chunk]);
    const wholeLength = bytes.length - (bytes.length % BYTES_PER_SAMPLE);
    rest = bytes.subarray(wholeLength);
    onSound(bytes.subarray(0, wholeLength));
  });
  return () => void recorder.kill();
}
