/*
 * Connects the requests of pages with the transcription jobs. A page first has the audio of a
 * recording extracted into a temporary file and then passes such paths back to be transcribed,
 * while progress is sent to it. All pages share one `TranscriptJobs`, so a second transcription is
 * refused while one runs. Signal and files are kept for each page, so that its end stops its work
 * and removes its audio.
 */
import { rm } from 'node:fs/promises';
import path from 'node:path';
import { type UtilityProcess, utilityProcess, type WebContents } from 'electron';
import { createMediaTempPath, runMediaRequest } from '../../programs/media-runner';
import { assertManagedReadPath } from '../../shell/files/managed-paths';
import { assertAbsolutePath } from '../../shell/ipc/argument-validators';
import { onPageEnd } from '../../shell/ipc/on-page-end';
import { registerIpc, sendToPage } from '../../shell/ipc/register-ipc';
import { derivedMediaManager } from '../media/derived-media';
import { isParakeetInstalled, removeInstallLeftovers } from './model-files';
import { getSpeechFolder, readModelArchive } from './speech-settings';
import { TranscriptJobs } from './transcript-jobs';
import { NO_AUDIO_FILES, type SpeechSettings } from './worker-protocol';

function startWorker(): UtilityProcess {
  // Read anew for each worker. A worker that is kept between jobs goes on with the settings it was
  // started with.
  const settings: SpeechSettings = { baseFolder: getSpeechFolder(), archive: readModelArchive() };
  const script = path.join(import.meta.dirname, 'transcript-worker.js');
  // The worker parses its last argument as the settings, so the JSON has to stay at the end of the
  // list.
  const worker = utilityProcess.fork(script, [JSON.stringify(settings)], { serviceName: 'Lumarek Speech' });
  // Only logs the error, because the worker's "exit" event fails the transcription. Without a listener, Electron would
  // throw the error.
  return worker.on('error', (type) => console.error('[transcript] The worker has failed:', type));
}

export const transcripts = new TranscriptJobs({
  startWorker,
  isModelInstalled: () => isParakeetInstalled(getSpeechFolder()),
  // Runs after a worker has exited during a job, when an unfinished download or extraction may
  // still lie in the folder.
  cleanUpAfterWorker: () => removeInstallLeftovers(getSpeechFolder()),
  derivedMedia: derivedMediaManager,
});

/**
 * Never rejects, so a failed deletion can't replace the error that led to it.
 */
const deleteFile = (filePath: string) => rm(filePath, { force: true }).catch(() => {});
const assertReadable = (value: unknown, label: string) =>
  assertManagedReadPath(assertAbsolutePath(value, label), label);

/**
 * Held weakly, so that an entry doesn't keep its page in memory.
 */
const workOfPages = new WeakMap<WebContents, { signal: AbortSignal; wavPaths: string[] }>();

/**
 * Returns the abort signal and the audio files of a page's transcriptions. When the page ends, its work is aborted and
 * its files are deleted.
 */
function getWorkOfPage(page: WebContents) {
  const known = workOfPages.get(page);
  if (known) return known;
  const controller = new AbortController();
  // The extraction adds to this same array later, so the handler below sees the files that exist
  // when the page ends.
  const work = { signal: controller.signal, wavPaths: [] as string[] };
  workOfPages.set(page, work);
  onPageEnd(page, () => {
    // Forgotten before the abort, so that a later request from the same `WebContents` gets a new
    // signal instead of an aborted one.
    workOfPages.delete(page);
    controller.abort();
    for (const wavPath of work.wavPaths) void deleteFile(wavPath);
  });
  return work;
}

export function registerTranscriptRequests(): void {
  registerIpc('media:extract-transcript-audio', async ({ sender }, given) => {
    const { signal, wavPaths } = getWorkOfPage(sender);
    const inputPath = await assertReadable(given, 'inputPath');
    const outputPath = await createMediaTempPath('wav');
    try {
      await runMediaRequest({ kind: 'extract-audio', inputPath, outputPath }, signal);
    } catch (error) {
      await deleteFile(outputPath);
      throw error;
    }
    // Listed only once the extraction has succeeded. After a failure the file is already deleted
    // above.
    wavPaths.push(outputPath);
    return outputPath;
  });
  registerIpc('transcript:generate', async ({ sender }, given) => {
    if (!Array.isArray(given) || given.length === 0) throw new Error(NO_AUDIO_FILES);
    return transcripts.generate({
      // The paths come back from the page and are therefore checked again. The index puts the
      // position into the label, such as `wavPaths[1]` for the second path.
      getWavPaths: () => Promise.all(given.map(async (each, index) => assertReadable(each, `wavPaths[${index}]`))),
      onProgress: (progress) => sendToPage(sender, 'transcript:progress', progress),
      signal: getWorkOfPage(sender).signal,
    });
  });
  // There is at most one active job, so none has to be named. Without one, this resolves at once.
  registerIpc('transcript:cancel', () => transcripts.cancelActiveTranscriptJob());
  registerIpc('transcript:installed', () => isParakeetInstalled(getSpeechFolder()));
}
