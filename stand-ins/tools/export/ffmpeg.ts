import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { startProgram } from '../../start-program';

const running = new Set<ChildProcess>();

export interface MediaProgram {
  input: Writable;
  output: Readable;
  /** Fails with what the program complained of. */
  ended: Promise<void>;
}

function start(command: string, args: readonly string[]): MediaProgram {
  const child = startProgram(command, ['-v', 'error', ...args], { stdio: 'pipe' });
  running.add(child);
  // A program that has stopped reading says why when it ends.
  child.stdin!.on('error', () => {});
  // Node.js drops what a program has printed when it ends before anybody listens.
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

/** Waits until the program has taken the bytes. */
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

/** Keeps a name with a colon in it from being taken for a protocol. */
export const asFile = (source: string): string => (source.startsWith('/') ? `file:${source}` : source);

interface MediaFacts {
  seconds: number;
  width: number;
  height: number;
  /** 0 without sound. */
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

/** Each source is looked at once: the program takes longer to start than a second of video takes to export. */
export function probeMedia(source: string): Promise<MediaFacts> {
  const probe = probes.get(source) ?? runProbe(source);
  probes.set(source, probe);
  return probe;
}
