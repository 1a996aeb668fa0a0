import { renameSync, rmSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { finishVideo } from '../recorder/finish-video';
import { planRecording, type RecorderConfig, RecorderError, type RecordingPlan } from '../recorder/recording-plan';
import { Take } from '../recorder/take';
import { WindowLayer } from '../recorder/window-layer';
import { readSystemState, type SystemState } from '../system-state';

const BACKEND = 'x11';

function print(line: Record<string, unknown>): void {
  process.stdout.write(`${JSON.stringify(line)}\n`);
}

/** One recording, from the start of this program to its end. */
class Recording {
  private readonly takes: Take[] = [];
  private isEnding = false;
  private isPaused = false;
  private isStopAsked = false;
  private isDiscarded = false;

  private readonly layer: WindowLayer | null;

  constructor(
    private readonly system: SystemState,
    private readonly plan: RecordingPlan,
    private readonly outputPath: string,
  ) {
    this.layer = plan.area && system.desktopAddress ? new WindowLayer(system, plan.area) : null;
    this.layer?.follow().catch((error) => console.error(`The application's windows are missing: ${error.message}`));
  }

  private get take(): Take {
    return this.takes.at(-1)!;
  }

  private readonly segmentPath = (number: number) => this.outputPath.replace(/(\.mp4)?$/, `-seg${number}.mp4`);

  start(): void {
    this.beginTake((wallClock) => {
      print({ status: 'started', backend: BACKEND });
      print({ status: 'firstSample', firstSampleWallClock: wallClock });
    });
  }

  private beginTake(onFirst: (wallClock: number) => void): void {
    const filePath = this.system.recordsSegments ? this.segmentPath(this.takes.length + 1) : this.outputPath;
    const take = new Take(this.plan, filePath, this.layer);
    this.takes.push(take);
    take.once('first', onFirst);
    take.on('paused', (wallClock) => print({ status: 'paused', wallClock }));
    take.on('resumed', (wallClock) => print({ status: 'resumed', wallClock }));
    take.once('ended', (wallClock) => {
      // Reports the pause that has ended this video file. A resume may already have started the next file.
      if (this.isPaused || take !== this.take) print({ status: 'paused', wallClock });
      else if (!this.isEnding) void this.finish();
    });
    void take.written.then((failure) => failure && this.fail(failure));
  }

  /**
   * Starts the next video file after a pause. Confirms the resume only when the paused file has ended and the pause was
   * reported.
   */
  private beginNextTake(): void {
    const last = this.take;
    this.beginTake((wallClock) => {
      const confirm = () => print({ status: 'resumed', wallClock });
      if (last.hasEnded) confirm();
      else last.once('ended', confirm);
    });
  }

  pause(): void {
    if (this.isEnding || this.isPaused) return;
    this.isPaused = true;
    this.take.tell(this.system.recordsSegments ? 'stop' : 'pause');
  }

  resume(): void {
    if (this.isEnding || !this.isPaused) return;
    this.isPaused = false;
    if (this.system.recordsSegments) this.beginNextTake();
    else if (this.take.hasEnded) void this.finish();
    else this.take.tell('resume');
  }

  stop(): void {
    this.isStopAsked = true;
    if (this.isEnding) return;
    this.isPaused = false;
    this.take.tell('stop');
    void this.finish();
  }

  /**
   * Finishes the files and ends the program. Without a request to stop, the recorded window has closed, which is
   * reported as an error, so that the person hears of it.
   */
  private async finish(): Promise<void> {
    this.isEnding = true;
    const failures = await Promise.all(this.takes.map(({ written }) => written));
    if (failures.some(Boolean)) return;
    await Promise.all(this.takes.map(({ filePath, video }) => finishVideo(filePath, video)));
    const duration = this.takes.reduce((sum, { seconds }) => sum + seconds, 0);
    const files = this.files();
    if (!this.isStopAsked) end(new RecorderError('window-closed', 'The recorded window was closed.'));
    print({ status: 'stopped', ...files, duration, backend: BACKEND });
    process.exit();
  }

  private files() {
    if (this.takes.length > 1) return { segmentPaths: this.takes.map(({ filePath }) => filePath) };
    renameSync(this.take.filePath, this.outputPath);
    return { path: this.outputPath };
  }

  async discard(): Promise<void> {
    if (this.isEnding) return;
    this.isEnding = true;
    this.isDiscarded = true;
    for (const take of this.takes) take.kill();
    await Promise.all(this.takes.map(({ written }) => written));
    for (const { filePath } of this.takes) rmSync(filePath, { force: true });
    process.exit();
  }

  /** Ends with an error. The files keep what was recorded so far and can be played. */
  private fail(failure: string): void {
    if (!this.isDiscarded) end(new Error(failure));
  }
}

function end(error: Error): never {
  const { message } = error;
  const isFull = /no space left/i.test(message);
  if (isFull) print({ status: 'error', error: 'disk-full', message: 'The disk is full.' });
  else print({ status: 'error', error: error instanceof RecorderError ? error.code : 'recording-failed', message });
  process.exit();
}

process.on('uncaughtException', end);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => recording.stop());
process.stdout.on('error', () => {});

const config: RecorderConfig = JSON.parse(process.argv[2] ?? '');
const system = readSystemState();
const recording = new Recording(system, planRecording(system, config), config.outputPath);
recording.start();
createInterface({ input: process.stdin })
  .on('line', (command) => {
    if (command === 'pause') recording.pause();
    if (command === 'resume') recording.resume();
    if (command === 'stop') recording.stop();
    if (command === 'discard') void recording.discard();
  })
  // Finishes the recording even if the application has ended, which closes standard input.
  .on('close', () => recording.stop());
