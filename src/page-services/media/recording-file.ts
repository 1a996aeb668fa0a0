import type { RecordedStream, RecordingStreamEnd, RecordingStreamStart } from '#contracts/capture/recording';
import { getPageBridge } from '../page-bridge';
import { appendToRecordingStream } from './stream-media-to-disk';

/**
 * Writes a recording to disk while it is being made. The page only keeps the last moments in memory, and the file
 * outlives the page.
 */
export class RecordingFile {
  private readonly token: Promise<string>;
  /** Settles when everything appended so far has been written or has failed. */
  private written: Promise<unknown>;
  /** The first failed write. Nothing is written after it, since the file would have a gap. */
  failure: Error | null = null;
  sizeBytes = 0;

  constructor(
    start: RecordingStreamStart,
    private readonly onFailure: (failure: Error) => void,
  ) {
    this.token = getPageBridge().recordingStreamBegin(start);
    this.written = this.token.catch((error) => this.fail(error));
  }

  private fail(failure: Error): void {
    this.failure = failure;
    this.onFailure(failure);
  }

  append(data: Blob): void {
    this.sizeBytes += data.size;
    this.written = this.written.then(async () => {
      if (this.failure) return;
      await appendToRecordingStream(await this.token, data).catch((error) => this.fail(error));
    });
  }

  /** Finishes the file. After a failed write, the file ends before it; if the file is empty then, this rejects. */
  async finish(facts: Omit<RecordingStreamEnd, 'token'> = {}): Promise<RecordedStream> {
    await this.written;
    const end = { token: await this.token, ...facts, ...(this.failure && { isCutShort: true }) };
    return getPageBridge().recordingStreamFinish(end);
  }

  /** Deletes the recording. */
  async discard(): Promise<void> {
    await this.written;
    await getPageBridge().recordingStreamAbort(await this.token);
  }
}
