import type { RecordedStream, RecordingStreamEnd, RecordingStreamStart } from '#contracts/capture/recording';
import { getPageBridge } from '../page-bridge';
import { appendToRecordingStream } from './stream-media-to-disk';

/**
 * A recording that is written to disk while it goes on: however long it gets, the page holds only its last moments, and
 * what was written outlives the page.
 */
export class RecordingFile {
  private readonly token: Promise<string>;
  /** Settles when everything appended so far is on disk, or has failed. */
  private written: Promise<unknown>;
  /** The first write that failed. Nothing is written after it: the file would have a hole. */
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

  /** Gives what could be written, which after a failure is the beginning. Rejects when that is nothing. */
  async finish(facts: Omit<RecordingStreamEnd, 'token'> = {}): Promise<RecordedStream> {
    await this.written;
    const end = { token: await this.token, ...facts, ...(this.failure && { isCutShort: true }) };
    return getPageBridge().recordingStreamFinish(end);
  }

  /** Deletes it. */
  async discard(): Promise<void> {
    await this.written;
    await getPageBridge().recordingStreamAbort(await this.token);
  }
}
