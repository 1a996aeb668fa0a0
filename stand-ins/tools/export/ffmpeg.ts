import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { startProgram } from '../../start-program';

const running = new Set<ChildProcess>();

export interface MediaProgram {
  input: Writable;
  output: Readable;
  /** Resolves at a successful end, and rejects with the program's error output. */
  ended: Promise<void>;
}

function start(command: string, args: readonly string[]): MediaProgram {
  const child = startProgram(command, ['-v', 'error', ...args], { stdio: 'pipe' });
  running.add(child);
  // Ignores write errors, because a program that stops reading reports the reason when it ends.
  child.stdin!.on('error', () => {});
  // Adds a listener, because Node.js otherwise drops output that was printed before the process ended.
  child.stdout!.on('readable', () => {});
  const ended = Promise.all([text(child.stderr!), once(child, 'exit')]).then(([complaint, [status, signal]]) => {
    running.delete(child);
    if (status === 0) return;
    throw new Error(
      complaint.trim().split('\n').slice(-4).join('\n') || `${command} ended with ${signal ?? `status ${status}`}.`,
    );
  });
  ended.catch(() => {});
  return { input: child.stdin!, output: child.stdout!, ended };
}

export const startFfmpeg = (...args: string[]): MediaProgram => start('ffmpeg', ['-nostdin', '-y', ...args]);

export function killMediaPrograms(): void {
  for (const child of running) child.kill('SIGKILL');
}

/** Writes the bytes and waits until the program can take more. */
export async function feed({ input, ended }: MediaProgram, bytes: Uint8Array): Promise<void> {
  const error = await new Promise((resolve) => input.write(bytes, resolve));
  if (!error) return;
  await ended;
  throw error;
}

export async function finish({ input, ended }: MediaProgram): Promise<void> {
  input.end();
  await ended;
}

/** Marks a path as a file, because ffmpeg takes the text before a colon for a protocol. */
export const asFile = (source: string): string => (source.startsWith('/') ? `file:${source}` : source);

interface MediaFacts {
  seconds: number;
  width: number;
  height: number;
  /** Number of audio channels, or 0 without sound. */
  channels: number;
}

async function runProbe(source: string): Promise<MediaFacts> {
  const entries = 'stream=width,height,channels:format=duration';
  const { output, ended } = start('ffprobe', ['-of', 'json', '-show_entries', entries, asFile(source)]);
  const [answer] = await Promise.all([text(output), ended]);
  const { streams, format } = JSON.parse(answer) as { streams: Partial<MediaFacts>[]; format: { duration?: string } };
  const read = (key: keyof MediaFacts) => streams.find((stream) => stream[key])?.[key] ?? 0;
  return {
    seconds: Number(format.duration ?? 0),
    width: read('width'),
    height: read('height'),
    channels: read('channels'),
  };
}

const probes = new Map<string, Promise<MediaFacts>>();

/** Reads a file's properties, once for each file: starting ffprobe takes longer than exporting a second of video. */
export function probeMedia(source: string): Promise<MediaFacts> {
  const probe = probes.get(source) ?? runProbe(source);
  probes.set(source, probe);
  return probe;
}
