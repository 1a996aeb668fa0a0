/*
 * Connects the pages to the cache of waveforms and playback proxies. A request for one of these is
 * first checked, then gets the page's id and a function that sends its progress back, and goes on
 * to the shared manager. The id ties jobs and files to their page, so that both can be given up
 * when the page ends.
 */
import type { WebContents } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import type { DerivedMediaProgress } from '#contracts/editing/derived-media';
import { assertPositiveNumber } from '../../programs/media-contract';
import { CANCELLED, type MediaProgress } from '../../programs/media-runner';
import { assertManagedReadPath } from '../../shell/files/managed-paths';
import { copyIntoManagedTempIfNeeded } from '../../shell/files/readable-files';
import { assertAbsolutePath, assertNonEmptyString } from '../../shell/ipc/argument-validators';
import { onPageEnd } from '../../shell/ipc/on-page-end';
import { registerIpc, sendToPage } from '../../shell/ipc/register-ipc';
import { derivedMediaManager } from './derived-media';

const derivedMediaObservedSenders = new Set<number>();

function observeDerivedMediaSender(page: WebContents): void {
  const senderId = page.id;
  // A page can send many requests, but its end must be handled once.
  if (derivedMediaObservedSenders.has(senderId)) return;
  derivedMediaObservedSenders.add(senderId);
  onPageEnd(page, () => {
    derivedMediaObservedSenders.delete(senderId);
    // Cancels first, so that a job can't register another file for this page after its files are
    // released.
    derivedMediaManager.cancelForSender(senderId);
    void derivedMediaManager.releaseTransientForSender(senderId);
  });
}

async function readRequest(page: WebContents, kind: DerivedMediaProgress['kind'], request: unknown) {
  if (!isJsonObject(request)) throw new Error(`Invalid ${kind} request.`);
  const requestId = assertNonEmptyString(request.requestId, 'requestId');
  const sourcePath = await assertManagedReadPath(assertAbsolutePath(request.sourcePath, 'sourcePath'), 'sourcePath');
  // The page may have closed during the path check. Its end could then go unnoticed, and the job
  // would run for nobody.
  if (page.isDestroyed()) throw new Error(CANCELLED);
  observeDerivedMediaSender(page);
  const onProgress = (progress: MediaProgress) =>
    sendToPage(page, 'media:derived-progress', { requestId, kind, ...progress });
  // `fields` still holds the unchecked values, from which a proxy request takes its duration.
  return { fields: request, job: { requestId, sourcePath, senderId: page.id, onProgress } };
}

export function registerMediaRequests(): void {
  registerIpc('media:ensure-audio-waveform', async ({ sender }, request) =>
    derivedMediaManager.ensureWaveform((await readRequest(sender, 'waveform', request)).job),
  );
  registerIpc('media:ensure-playback-proxy', async ({ sender }, request) => {
    const { fields, job } = await readRequest(sender, 'proxy', request);
    const durationSeconds = assertPositiveNumber(fields.durationSeconds, 'durationSeconds');
    return derivedMediaManager.ensureProxy({ ...job, durationSeconds });
  });
  registerIpc('media:cancel-derived-job', ({ sender }, requestId) => {
    // The id of the page comes from Electron, not from the request, so a page reaches only its own
    // jobs.
    derivedMediaManager.cancel(assertNonEmptyString(requestId, 'requestId'), sender.id);
  });
  registerIpc('media:derived-cache-info', () => derivedMediaManager.getCacheInfo());
  registerIpc('media:clear-derived-cache', () => derivedMediaManager.clearCache());
  registerIpc('media:import-video', (_event, filePath) => copyIntoManagedTempIfNeeded(filePath, 'filePath'));
}
