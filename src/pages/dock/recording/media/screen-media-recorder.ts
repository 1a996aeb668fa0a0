import type { RecordingStreamKind } from '#contracts/capture/recording';
import { RecordingFile } from '#page-services/media/recording-file';
import { stopTracks } from '#page-services/media/stop-tracks';
import { hasPageBridge } from '#page-services/page-bridge';
import { describeFailure } from '../describe-failure';
import { HiddenVideo } from './hidden-video';

/** In order of preference. */
const RECORDER_MIME_CANDIDATES = [
  'video/mp4;codecs=h264,aac',
  'video/mp4',
  'video/webm;codecs=vp9,opus',
  'video/webm;codecs=vp8,opus',
  'video/webm;codecs=vp8',
  'video/webm',
];
/**
 * How often the recording is written to disk. The browser writes whole groups of pictures, each with the slice after its
 * end, so about twice as much is lost when the page dies.
 */
const SLICE_MS = 500;

const LEAST_BITS_PER_SECOND = 12_000_000;
/** For 1920 × 1080 pixels at 30 pictures a second. */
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

/** Records a stream with the browser's own recorder, to a file if the page is in the application. */
export class ScreenMediaRecorder {
  readonly mimeType: string;
  /** Settles when nothing more comes: after a stop, or when the stream has ended or the recorder has failed. */
  readonly ended: Promise<void>;
  /** Present once it has started. */
  file: RecordingFile | null = null;
  /** These two are wall-clock times. */
  startedAtEpochMs: number | null = null;
  firstFrameEpochMs: number | null = null;

  private readonly recorder: MediaRecorder;
  /** Wall-clock time of the last start or resume; null while it doesn't record. */
  private activeAnchorMs: number | null = null;
  /** Before the last pause. */
  private accumulatedActiveMs = 0;
  private firstFrameProbe: HiddenVideo | null = null;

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
    this.recorder.addEventListener('start', () => this.markStarted());
    this.ended = new Promise((resolve) => {
      this.recorder.addEventListener('stop', () => {
        this.closeActiveStretch();
        this.endFirstFrameProbe();
        resolve();
      });
    });
  }

  get state(): RecordingState {
    return this.recorder.state;
  }

  /** Without pauses. */
  get activeDurationMs(): number {
    return this.accumulatedActiveMs + (this.activeAnchorMs === null ? 0 : Date.now() - this.activeAnchorMs);
  }

  private markStarted(): void {
    this.startedAtEpochMs = Date.now();
    this.countFromBeginning();
  }

  /**
   * The browser reports the start once it has encoded something, up to a third of a second into the video. Counted from
   * there, a camera's video would be squeezed by as much, and run ahead of the voice.
   */
  private countFromBeginning(): void {
    const hasPaused = this.activeAnchorMs === null || this.accumulatedActiveMs > 0;
    if (!hasPaused) this.activeAnchorMs = this.firstFrameEpochMs ?? this.startedAtEpochMs;
  }

  private closeActiveStretch(): void {
    this.accumulatedActiveMs = this.activeDurationMs;
    this.activeAnchorMs = null;
  }

  private endFirstFrameProbe(): void {
    this.firstFrameProbe?.end();
    this.firstFrameProbe = null;
  }

  /** Why it has ended though nobody has stopped it, for the person. */
  get problem(): string {
    const { failure } = this.file ?? {};
    if (failure) return describeFailure(failure);
    return this.options.kind === 'camera' ? 'The camera was disconnected.' : 'The screen has gone.';
  }

  start(): void {
    const { kind } = this.options;
    this.recorder.start(SLICE_MS);
    this.activeAnchorMs = Date.now();
    this.markStarted();
    if (hasPageBridge()) {
      this.file = new RecordingFile({ kind, mimeType: this.mimeType }, () => void this.stop());
    }
    this.firstFrameProbe = new HiddenVideo(this.stream, (time) => {
      // Not from the page's time origin: its clock stands still while the machine sleeps, and the dock lives for days.
      this.firstFrameEpochMs = Date.now() - (performance.now() - time);
      this.countFromBeginning();
      this.endFirstFrameProbe();
    });
  }

  pause(): void {
    if (this.state !== 'recording') return;
    this.recorder.pause();
    this.closeActiveStretch();
  }

  resume(): void {
    if (this.state !== 'paused') return;
    this.recorder.resume();
    this.activeAnchorMs = Date.now();
  }

  /** Settles when everything recorded has been handed to the file. */
  async stop(): Promise<void> {
    if (this.state !== 'inactive') this.recorder.stop();
    await this.ended;
  }

  /** Leaves no file. */
  async discard(): Promise<void> {
    await this.stop();
    await this.file?.discard();
  }

  stopTracks(): void {
    this.endFirstFrameProbe();
    stopTracks(this.stream);
  }
}
