import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { openSync } from 'node:fs';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { describeSource, startScreenProgram } from '../screen-program';
import type { RecordingPlan } from './recording-plan';
import type { WindowLayer } from './window-layer';

/** Each comes with the wall clock at that moment, in milliseconds since 1970. */
interface TakeEvents {
  first: [wallClock: number];
  paused: [wallClock: number];
  resumed: [wallClock: number];
  /** No more pictures come: it was stopped, or its window has closed. */
  ended: [wallClock: number];
}

const KEY_FRAME_DISTANCE = 10;
/** The encoder begins with so many samples of silence, which a file in parts can't tell players to skip. */
const AAC_DELAY_SAMPLES = 1024;

/**
 * Each key frame begins a part of the file that plays without the rest of it, so a file that nobody could finish is
 * as long as the recording was.
 */
const encoderArguments = ({ size, soundFile }: RecordingPlan, filePath: string) => [
  ...['-v', 'error', '-nostdin', '-f', 'matroska', '-i', 'pipe:0'],
  ...(soundFile ? ['-i', `file:${soundFile}`, '-shortest'] : []),
  '-af',
  [
    ...(soundFile ? ['aresample=48000', 'apad'] : []),
    `atrim=start_sample=${AAC_DELAY_SAMPLES}`,
    'asetpts=PTS-STARTPTS',
  ].join(),
  ...['-fps_mode', 'passthrough'],
  '-vf',
  [
    ...(size ? [`scale=${size.width}:${size.height}:flags=area`] : []),
    'setparams=range=tv:colorspace=bt709:color_primaries=bt709:color_trc=bt709',
  ].join(),
  ...[
    '-c:v',
    'libx264',
    '-preset',
    'ultrafast',
    '-tune',
    'zerolatency',
    '-crf',
    '18',
    '-g',
    String(KEY_FRAME_DISTANCE),
  ],
  // Times below 0, as the silence has them, would move every picture.
  ...['-c:a', 'aac', '-b:a', '128k', '-avoid_negative_ts', 'disabled'],
  ...['-movflags', '+frag_keyframe+empty_moov+default_base_moof', '-flush_packets', '1', '-f', 'mp4', '-y'],
  `file:${filePath}`,
];

/** One video file while it is recorded: a program that takes the pictures, and one that encodes them. */
export class Take extends EventEmitter<TakeEvents> {
  private readonly camera: ChildProcess;
  private readonly encoder: ChildProcess;
  /** The open file. It stays readable when somebody clears the folder meanwhile. */
  readonly video: number;
  private startedAt = 0;
  hasEnded = false;
  /** Of the pictures so far, known once it has ended. */
  seconds = 0;
  /** Settles when the file is written: with null, or with what went wrong. The file is there in both cases. */
  readonly written: Promise<string | null>;

  constructor(
    plan: RecordingPlan,
    readonly filePath: string,
    /** What lies over the screen and belongs in the video. */
    layer: WindowLayer | null,
  ) {
    super();
    // A place that can't be written shows now, and not after the recording has started. No other video is written over.
    this.video = openSync(filePath, 'wx');
    // It may outlive this process, and then writes down what it still has.
    this.encoder = spawn('ffmpeg', encoderArguments(plan, filePath), { stdio: ['pipe', 'ignore', 'pipe'] });
    const encoderInput = this.encoder.stdin!;
    this.camera = startScreenProgram(
      ['record', describeSource(plan.source), String(plan.framesPerSecond), String(plan.pitchHz)],
      ['pipe', encoderInput, 'pipe', 'pipe', ...(layer ? [layer.file] : [])],
    );
    this.camera.stdin!.on('error', () => {});
    // Only the camera may hold it open: its end is the video's.
    encoderInput.on('error', () => {}).destroy();

    createInterface({ input: this.camera.stdio[3] as Readable }).on('line', (line) => this.hear(line));
    this.written = Promise.all([this.outcomeOf(this.encoder), this.outcomeOf(this.camera)]).then(
      ([encoding, recording]) => encoding ?? (this.hasEnded ? null : recording),
    );
  }

  private async outcomeOf(program: ChildProcess): Promise<string | null> {
    const errors = text(program.stderr!);
    const failure = await new Promise<string | null>((resolve) => {
      program.once('error', (error) => resolve(error.message));
      program.once('exit', (code, signal) =>
        resolve(code === 0 ? null : `It ended with ${signal ?? `status ${code}`}.`),
      );
    });
    return failure && ((await errors).trim() || failure);
  }

  private hear(line: string): void {
    const [word, value] = line.split(' ');
    if (word === 'first') this.startedAt = Number(value);
    if (word === 'first' || word === 'paused' || word === 'resumed') this.emit(word, Number(value));
    if (word === 'ended') {
      this.hasEnded = true;
      this.seconds = Number(value);
      this.emit('ended', this.startedAt + 1000 * this.seconds);
    }
  }

  tell(command: 'pause' | 'resume' | 'stop'): void {
    this.camera.stdin!.write(`${command}\n`);
  }

  /** Ends it at once, for a recording that nobody wants. */
  kill(): void {
    this.camera.kill('SIGKILL');
    this.encoder.kill('SIGKILL');
  }
}
