/*
 * Turns the sound of the project's source files into a transcript. An attempt extracts the sound
 * of one source after another, gives all the sound files to a single recognition job and passes
 * the parsed result to `receive`. `current` holds the newest attempt. An older one finds after its
 * waits that it has been replaced, and ends without changing the view.
 */
import { messageOf } from '#contracts/base/message-of';
import type { TranscriptProgress, TranscriptResult } from '#contracts/project/transcript';
import { createAppUiError } from '#page-services/app-ui-error';
import { toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { listPlayedSources } from '#render-model/timeline/segment-sources';
import type { Editor } from '../editor/editor';

const UNDECODABLE =
  "Lumarek could not decode this recording's audio with the native media helper. Convert the source to H.264/AAC or WAV and try again.";
const SILENT = 'This recording has no sound.';
const DISK_FULL = 'The disk is full. Free some space, then try again.';
const INTERNET_HINT = 'Check your internet connection if the speech model was still downloading, then try again.';

const isDiskFull = (error: unknown) => /no space left/i.test(messageOf(error));

const describeFailure = (error: unknown) =>
  createAppUiError('Transcript generation failed', "The transcript couldn't be generated for this recording.", {
    detail: isDiskFull(error) ? DISK_FULL : messageOf(error) || INTERNET_HINT,
    actionLabel: 'Dismiss',
  });

/** Returns the path of the clip's sound, or null for a clip without any. Other clips can still be transcribed. */
async function extractSound(sourcePath: string): Promise<string | null> {
  try {
    return await getPageBridge().extractTranscriptAudio(sourcePath);
  } catch (cause) {
    // Passes the error on unchanged, because describeFailure recognizes a full disk by its
    // message.
    if (isDiskFull(cause)) throw cause;
    const { hasSoundTrack } = await import('#export-engine/sources/has-sound-track');
    // If the check itself fails, the clip counts as having sound. An error is then reported
    // instead of leaving out the clip's words unnoticed.
    if (await hasSoundTrack(toLocalFileUrl(sourcePath)).catch(() => true)) throw new Error(UNDECODABLE, { cause });
    return null;
  }
}

/** @param sourceIndexes indexes of the transcribed files. In the result, these files are numbered from 0. */
function parseTranscript(json: Uint8Array, sourceIndexes: readonly number[]): TranscriptResult {
  // If source 1 of 0, 1 and 2 has no sound, the indexes are [0, 2], and a 1 in the result must
  // become 2. Without a gap the numbers already agree, which saves a call of the reviver for every
  // value.
  const wasSkipped = sourceIndexes.some((sourceIndex, index) => sourceIndex !== index);
  const restore = (key: string, value: unknown) => (key === 'sourceIndex' ? sourceIndexes[Number(value)] : value);
  return JSON.parse(new TextDecoder().decode(json), wasSkipped ? restore : undefined);
}

/** One attempt to create a transcript. An attempt that was replaced by a later one only deletes its own files. */
interface Run {
  isRecognizing: boolean;
}

export function createTranscriptGenerator(editor: Editor, receive: (transcript: TranscriptResult) => void) {
  let current: Run | null = null;
  /** Resolves when the cancelled job has ended. Until then, the main process refuses a new one. */
  let cancelled: Promise<unknown> = Promise.resolve();

  function cancel(): void {
    // Cancels only a job of this attempt. Before there is one, `transcriptCancel` could stop the job of another window.
    if (current?.isRecognizing)
      cancelled = getPageBridge()
        .transcriptCancel()
        .catch(() => {});
    // Must come after the check above, which still needs the attempt. From here on, its reports
    // and its result are ignored.
    current = null;
    editor.setView({ transcriptProgress: null });
  }

  async function transcribe(run: Run, sourcePaths: readonly string[], wavPaths: string[]) {
    const bridge = getPageBridge();
    const report = (transcriptProgress: TranscriptProgress) =>
      current === run && editor.setView({ transcriptProgress });
    report({ phase: 'extracting', percent: 0 });
    const sourceIndexes: number[] = [];
    for (const [sourceIndex, sourcePath] of sourcePaths.entries()) {
      const wavPath = await extractSound(sourcePath).catch((cause) => {
        // A failure matters only if the timeline plays this source at the moment of the failure.
        // Otherwise the source is left out like a silent one.
        if (listPlayedSources(editor.getDocument().videoSegments).has(sourceIndex)) throw cause;
        return null;
      });
      if (wavPath !== null) {
        wavPaths.push(wavPath);
        sourceIndexes.push(sourceIndex);
      }
      // Checked only after the path was added to `wavPaths`, so that the file of a replaced
      // attempt is deleted too.
      if (current !== run) return null;
      report({ phase: 'extracting', percent: (sourceIndex + 1) / sourcePaths.length });
    }
    if (wavPaths.length === 0) throw new Error(SILENT);
    // The attempt can be replaced during this wait as well, hence the second check before the job
    // starts.
    await cancelled;
    if (current !== run) return null;
    run.isRecognizing = true;
    const stopListening = bridge.onTranscriptProgress(report);
    try {
      return parseTranscript(await bridge.transcriptGenerate(wavPaths), sourceIndexes);
    } finally {
      // Lets the closing `cancel` of generateTranscript reset the view without sending a
      // cancellation for a job that has already ended.
      run.isRecognizing = false;
      stopListening();
    }
  }

  async function generateTranscript(): Promise<void> {
    const sourcePaths = editor.getDocument().videoSourcePaths;
    if (sourcePaths.length === 0) return;
    cancel();
    const run: Run = { isRecognizing: false };
    // Filled by `transcribe` as it goes instead of being returned, so that the files made before a
    // failure are known below.
    const wavPaths: string[] = [];
    current = run;
    try {
      const transcript = await transcribe(run, sourcePaths, wavPaths);
      if (transcript && current === run) receive(transcript);
    } catch (error) {
      // An error that mentions "cancelled" ends the attempt without a message, even if it is still
      // the current one.
      if (current !== run || messageOf(error).includes('cancelled')) return;
      console.error('[Transcript] Generation failed:', error);
      editor.setView({ error: describeFailure(error) });
    } finally {
      if (current === run) cancel();
      // One failed deletion neither stops the others nor rejects the promise of
      // generateTranscript.
      await Promise.allSettled(wavPaths.map((wavPath) => getPageBridge().deleteFilePath(wavPath)));
    }
  }

  return { generateTranscript, cancel };
}
