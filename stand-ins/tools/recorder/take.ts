import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { openSync } from 'node:fs';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { describeSource, startScreenProgram } from '../screen-program';
import type { RecordingPlan } from './recording-plan';
import type { WindowLayer } from './window-layer';

/** Events of one recorded video file, with the wall-clock time in milliseconds since 1970. */
interface TakeEvents {
  first: [wallClock: number];
  paused: [wallClock: number];
  resumed: [wallClock: number];
  /** The last picture has arrived, because the recording was stopped or paused, or its window has closed. */
  ended: [wallClock: number];
}

const KEY_FRAME_DISTANCE = 10;
/** Silence that the AAC encoder adds at the start. A fragmented file can't tell players to skip it. */
const AAC_DELAY_SAMPLES = 1024;

/**
 * ffmpeg arguments for a fragmented file. Each key frame begins a fragment that can be played without the rest, so that
 * a crash loses at most the last one.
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
  // Keeps the negative times of the silence that the AAC encoder adds at the start. Shifting them to 0 would delay
  // every picture.
  ...['-c:a', 'aac', '-b:a', '128k', '-avoid_negative_ts', 'disabled'],
  ...['-movflags', '+frag_keyframe+empty_moov+default_base_moof', '-flush_packets', '1', '-f', 'mp4', '-y'],
  `file:${filePath}`,
];

/** One recorded video file, with a program that captures pictures and one that encodes them. */
export class Take extends EventEmitter<TakeEvents> {
  private readonly camera: ChildProcess;
  private readonly encoder: ChildProcess;
  /** File descriptor of the video. It stays readable even if the file is deleted. */
  readonly video: number;
  private startedAt = 0;
  hasEnded = false;
  /** Duration of the recorded pictures in seconds, set when the last one has arrived. */
  seconds = 0;
  /** Resolves once the video file is written, with null or an error message. There is a file in both cases. */
  readonly written: Promise<string | null>;

  constructor(
    plan: RecordingPlan,
    readonly filePath: string,
    /** The application's windows over the recorded screen, which belong in the video. */
    layer: WindowLayer | null,
  ) {
    super();
    // Creates the file now, to notice a read-only folder before the recording starts. An existing video is never
    // overwritten.
    this.video = openSync(filePath, 'wx');
    // Lets the encoder outlive this process, to write its remaining data.
    this.encoder = spawn('ffmpeg', encoderArguments(plan, filePath), { stdio: ['pipe', 'ignore', 'pipe'] });
    const encoderInput = this.encoder.stdin!;
    this.camera = startScreenProgram(
      ['record', describeSource(plan.source), String(plan.framesPerSecond), String(plan.pitchHz)],
      ['pipe', encoderInput, 'pipe', 'pipe', ...(layer ? [layer.file] : [])],
    );
    this.camera.stdin!.on('error', () => {});
    // Closes this process's end of the pipe. The video ends when the pipe closes, so only the capturing program may
    // hold it open.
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

  /** Kills the capturing program and the encoder, for a recording that is discarded. */
  kill(): void {
    this.camera.kill('SIGKILL');
    this.encoder.kill('SIGKILL');
  }
}
