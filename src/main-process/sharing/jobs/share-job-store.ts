import { existsSync, readFileSync } from 'node:fs';
import { isJsonObject } from '#contracts/base/json';
import { decodeSecureJson, encodeSecureJson, type SecureJsonCrypto } from '../../account/secure-json';
import { setAsideCorruptFile } from '../../shell/files/set-aside-corrupt-file';
import { writeFileAtomicSync } from '../../shell/files/write-file-atomic';
import { type ShareJobRecord, withRecordDefaults } from './share-job-record';

class ShareJobStoreUnlockError extends Error {
  override name = 'ShareJobStoreUnlockError';

  constructor(
    readonly filePath: string,
    cause: unknown,
  ) {
    super('Could not unlock encrypted share job storage.', { cause });
  }
}

const isStoredJob = (value: unknown) =>
  isJsonObject(value) && typeof value.jobId === 'string' && typeof value.createdAtIso === 'string';

/**
 * Stores all share jobs in an encrypted file. If the file can't be read at the moment, every method throws, so that
 * unseen jobs are never overwritten.
 */
export class ShareJobStore {
  private jobs: Map<string, ShareJobRecord> | null = null;

  constructor(
    private readonly getFilePath: () => string,
    private readonly crypto: SecureJsonCrypto,
    /**
     * Whether the system's encryption key is available. If it is, a file that can't be decrypted was written with a
     * lost key.
     */
    private readonly isKeyThere: () => boolean,
  ) {}

  /** Returns all jobs, the newest first. */
  listJobs(): ShareJobRecord[] {
    return [...this.load().values()].sort((a, b) => b.createdAtIso.localeCompare(a.createdAtIso));
  }

  getJob(jobId: string): ShareJobRecord | null {
    return this.load().get(jobId) ?? null;
  }

  saveJob(record: ShareJobRecord): void {
    this.load().set(record.jobId, record);
    this.persist();
  }

  removeJob(jobId: string): void {
    if (this.load().delete(jobId)) this.persist();
  }

  private load(): Map<string, ShareJobRecord> {
    if (this.jobs) return this.jobs;
    const { records, reencrypt } = this.readFile();
    this.jobs = new Map(records.map((record) => [record.jobId, record]));
    if (reencrypt) this.persist();
    return this.jobs;
  }

  private readFile(): { records: ShareJobRecord[]; reencrypt: boolean } {
    const filePath = this.getFilePath();
    if (!existsSync(filePath)) return { records: [], reencrypt: false };
    const { value, reencrypt } = this.unlock(filePath, readFileSync(filePath));
    if (Array.isArray(value) && value.every(isStoredJob)) return { records: value.map(withRecordDefaults), reencrypt };
    console.error(
      '[share-job-store] failed to read job storage:',
      `damaged, moved to ${setAsideCorruptFile(filePath)}`,
    );
    return { records: [], reencrypt: false };
  }

  private unlock(filePath: string, bytes: Buffer): ReturnType<typeof decodeSecureJson> {
    try {
      return decodeSecureJson(bytes, this.crypto);
    } catch (error) {
      if (!this.isKeyThere()) throw new ShareJobStoreUnlockError(filePath, error);
      return { value: null, reencrypt: false };
    }
  }

  private persist(): void {
    const bytes = encodeSecureJson([...this.load().values()], this.crypto);
    try {
      writeFileAtomicSync(this.getFilePath(), bytes);
    } catch (error) {
      // Only logs the error, and continues with the shares in memory.
      console.error('[share-job-store] failed to persist job storage:', error);
    }
  }
}
