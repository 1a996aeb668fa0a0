/** Lets the hidden page that renders an export write its video to a temporary file in chunks. */
import { randomUUID } from 'node:crypto';
import { constants, type FileHandle, mkdir, open, rm } from 'node:fs/promises';
import path from 'node:path';
import type { WebContents } from 'electron';
import { services } from '../services';
import { assertArrayBufferLike, assertNonEmptyString } from '../shell/ipc/argument-validators';
import { onPageEnd } from '../shell/ipc/on-page-end';
import { registerIpc } from '../shell/ipc/register-ipc';
import { assertWritablePath } from './file-store';

const MAX_CHUNK_BYTES = 8 * 1024 * 1024;
/** Creates or truncates the file, but fails if the path has become a symbolic link since it was checked. */
const OPEN_FLAGS = constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC | constants.O_NOFOLLOW;

interface ExportOutput {
  readonly page: WebContents;
  readonly filePath: string;
  readonly file: FileHandle;
  readonly forgetPage: () => void;
}

const outputs = new Map<string, ExportOutput>();

/** Ends a page's access to the file that it writes. */
function unregisterOutput(token: string, page: WebContents): ExportOutput | null {
  const output = outputs.get(token);
  if (output?.page !== page) return null;
  outputs.delete(token);
  output.forgetPage();
  return output;
}

async function discard({ file, filePath }: Pick<ExportOutput, 'file' | 'filePath'>): Promise<void> {
  await file.close().catch(() => {});
  await rm(filePath, { force: true }).catch(() => {});
}

async function abortOutput(token: string, page: WebContents): Promise<void> {
  const output = unregisterOutput(token, page);
  if (output) await discard(output);
}

async function openOutput(page: WebContents, value: unknown): Promise<string> {
  const filePath = await assertWritablePath(value, 'filePath');
  if (!services.exports.ownsOutput(page, filePath)) throw new Error('Output does not belong to an active export.');
  await mkdir(path.dirname(filePath), { recursive: true });
  const file = await open(filePath, OPEN_FLAGS);
  if (page.isDestroyed()) {
    // Deletes the file here, because the page has closed in the meantime and can't delete it.
    await discard({ file, filePath });
    throw new Error('Output does not belong to an active export.');
  }
  const token = randomUUID();
  outputs.set(token, { page, filePath, file, forgetPage: onPageEnd(page, () => abortOutput(token, page)) });
  return token;
}

const isPosition = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

/** Writes a chunk of an exported video. Chunks may arrive in any order, and several may be written at once. */
async function writeOutput(page: WebContents, token: unknown, position: unknown, data: unknown): Promise<void> {
  const output = outputs.get(assertNonEmptyString(token, 'token'));
  if (output?.page !== page) throw new Error('Invalid export output token.');
  if (!services.exports.ownsOutput(page, output.filePath)) throw new Error('Export is no longer active.');
  if (!isPosition(position)) throw new Error('Invalid export output position.');
  const bytes = new Uint8Array(assertArrayBufferLike(data, 'data'));
  if (bytes.length > MAX_CHUNK_BYTES) throw new Error('Export output chunk exceeds 8 MiB.');
  // Repeats the call until all data is written, because a single call may write only part of it.
  for (let done = 0; done < bytes.length; ) {
    const { bytesWritten } = await output.file.write(bytes, done, bytes.length - done, position + done);
    done += bytesWritten;
  }
}

async function finalizeOutput(page: WebContents, token: unknown): Promise<void> {
  const output = unregisterOutput(assertNonEmptyString(token, 'token'), page);
  if (!output) throw new Error('Invalid export output token.');
  try {
    await output.file.sync();
    await output.file.close();
  } catch (error) {
    // Deletes the incomplete file here, because the page can no longer do so.
    await discard(output);
    throw error;
  }
}

export function registerExportOutputs(): void {
  registerIpc('export-output:open', ({ sender }, filePath) => openOutput(sender, filePath));
  registerIpc('export-output:write', ({ sender }, token, position, data) => writeOutput(sender, token, position, data));
  registerIpc('export-output:finalize', ({ sender }, token) => finalizeOutput(sender, token));
  registerIpc('export-output:abort', ({ sender }, token) => abortOutput(assertNonEmptyString(token, 'token'), sender));
}
