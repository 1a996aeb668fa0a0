import type { PictureTimes, RecordingStreamKind } from '#contracts/capture/recording';
import { RecordingFile } from '#page-services/media/recording-file';
import { stopTracks } from '#page-services/media/stop-tracks';
import { hasPageBridge } from '#page-services/page-bridge';
import { describeFailure } from '../describe-failure';
import { HiddenVideo } from './hidden-video';

/** Video formats in order of preference. */
const RECORDER_MIME_CANDIDATES = [
  'video/mp4;codecs=h264,aac',
  'video/mp4',
  'video/webm;codecs=vp9,opus',
  'video/webm;codecs=vp8,opus',
  'video/webm;codecs=vp8',
  'video/webm',
];
/**
 * Interval in milliseconds at which the recording is written to disk. A crash loses about twice as much, since the
 * browser writes complete groups of frames.
 */
const SLICE_MS = 500;

/** Number of frames whose time is stored, to find out when the video starts. */
const TIMED_PICTURES = 200;

const LEAST_BITS_PER_SECOND = 12_000_000;
/** Bit rate for 1920 × 1080 pixels at 30 frames per second. */
const USUAL_BITS_PER_SECOND = 18_000_000;

function chooseBitsPerSecond(stream: MediaStream, frameRate: number): number {
  const { width = 1920, height = 1080 } = stream.getVideoTracks()[0]?.getSettings() ?? {};
  const size = (width * height) / (1920 * 1080);
  return Math.round(Math.max(LEAST_BITS_PER_SECOND, (size * USUAL_BITS_PER_SECOND * Math.max(1, frameRate)) / 30));
}

interface RecorderOptions {
  kind: RecordingStreamKind;
  frameRate?: number;
  videoBitsPerSecond?: number;
}

/** Records a stream with the browser's `MediaRecorder`. In the application, the video is written to a file. */
export class ScreenMediaRecorder {
  readonly mimeType: string;
  /** Resolves when the recorder has stopped for any reason. */
  readonly ended: Promise<void>;
  /** The file that is being written. Null before the start and outside the application. */
  file: RecordingFile | null = null;
  readonly pictureTimes: PictureTimes = { startedAtEpochMs: 0, takenAtEpochMs: [] };
  /** Total length of all completed pauses in milliseconds. */
  pausedMs = 0;

  private readonly recorder: MediaRecorder;
  /** Start of the last pause, in epoch milliseconds. */
  private pausedAtEpochMs = 0;
  private probe: HiddenVideo | null = null;

  constructor(
    readonly stream: MediaStream,
    private readonly options: RecorderOptions,
  ) {
    const { frameRate = 60, videoBitsPerSecond = chooseBitsPerSecond(stream, frameRate) } = options;
    const mimeType = RECORDER_MIME_CANDIDATES.find((candidate) => MediaRecorder.isTypeSupported(candidate));
    const recorderOptions = {
      videoBitsPerSecond,
      videoKeyFrameIntervalDuration: SLICE_MS,
      ...(mimeType && { mimeType }),
    };
    this.recorder = new MediaRecorder(stream, recorderOptions);
    this.mimeType = this.recorder.mimeType || mimeType || 'video/webm';
    this.recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) this.file?.append(data);
    });
    this.ended = new Promise((resolve) => {
      this.recorder.addEventListener('stop', () => {
        this.endProbe();
        resolve();
      });
    });
  }

  get state(): RecordingState {
    return this.recorder.state;
  }

  private endProbe(): void {
    this.probe?.end();
    this.probe = null;
  }

  /** Reason, for the user, why the recorder has stopped by itself. */
  get problem(): string {
    const { failure } = this.file ?? {};
    if (failure) return describeFailure(failure);
    return this.options.kind === 'camera' ? 'The camera was disconnected.' : 'The recorded screen or window is gone.';
  }

  start(): void {
    const { kind } = this.options;
    this.recorder.start(SLICE_MS);
    this.pictureTimes.startedAtEpochMs = Date.now();
    if (hasPageBridge()) {
      this.file = new RecordingFile({ kind, mimeType: this.mimeType }, () => void this.stop());
    }
    const { takenAtEpochMs } = this.pictureTimes;
    this.probe = new HiddenVideo(this.stream, (time, { captureTime = time }) => {
      // Converts the time of capture to epoch milliseconds. `performance.timeOrigin` would be wrong, because the page's
      // clock stops while the machine sleeps.
      takenAtEpochMs.push(Date.now() - (performance.now() - captureTime));
      if (takenAtEpochMs.length === TIMED_PICTURES) this.endProbe();
    });
  }

  pause(): void {
    if (this.state !== 'recording') return;
    this.recorder.pause();
    this.pausedAtEpochMs = Date.now();
    this.endProbe();
  }

  resume(): void {
    if (this.state !== 'paused') return;
    this.recorder.resume();
    this.pausedMs += Date.now() - this.pausedAtEpochMs;
  }

  /** Stops the recorder. Resolves when all data has been passed to the file. */
  async stop(): Promise<void> {
    if (this.state !== 'inactive') this.recorder.stop();
    await this.ended;
  }

  /** Stops the recorder and deletes its file. */
  async discard(): Promise<void> {
    await this.stop();
    await this.file?.discard();
  }

  stopTracks(): void {
    this.endProbe();
    stopTracks(this.stream);
  }
}
