import { messageOf } from '#contracts/base/message-of';
import type { TranscriptProgress, TranscriptResult } from '#contracts/project/transcript';
import { createAppUiError } from '#page-services/app-ui-error';
import { getPageBridge } from '#page-services/page-bridge';
import type { Editor } from '../editor/editor';

const UNDECODABLE =
  "Lumarek could not decode this recording's audio with the native media helper. Convert the source to H.264/AAC or WAV and try again.";
const DISK_FULL = 'The disk is full. Free some space, then try again.';
const INTERNET_HINT = 'Check your internet connection if the speech model was still downloading, then try again.';

const isDiskFull = (error: unknown) => /no space left/i.test(messageOf(error));

const describeFailure = (error: unknown) =>
  createAppUiError('Transcript generation failed', "The transcript couldn't be generated for this recording.", {
    detail: isDiskFull(error) ? DISK_FULL : messageOf(error) || INTERNET_HINT,
    actionLabel: 'Dismiss',
  });

/** One attempt. Once it is no longer the current one, it touches nothing but its own files. */
interface Run {
  isRecognizing: boolean;
}

export function createTranscriptGenerator(editor: Editor, receive: (transcript: TranscriptResult) => void) {
  let current: Run | null = null;
  /** The main process refuses a new job until the cancelled one has ended. */
  let cancelled: Promise<unknown> = Promise.resolve();

  function cancel(): void {
    // The request stops whichever job runs, and until this run has one, that is another window's.
    if (current?.isRecognizing)
      cancelled = getPageBridge()
        .transcriptCancel()
        .catch(() => {});
    current = null;
    editor.setView({ transcriptProgress: null });
  }

  async function transcribe(run: Run, sourcePaths: readonly string[], wavPaths: string[]) {
    const bridge = getPageBridge();
    const report = (transcriptProgress: TranscriptProgress) =>
      current === run && editor.setView({ transcriptProgress });
    report({ phase: 'extracting', percent: 0 });
    for (const sourcePath of sourcePaths) {
      const wavPath = await bridge.extractTranscriptAudio(sourcePath).catch((cause) => {
        throw isDiskFull(cause) ? cause : new Error(UNDECODABLE, { cause });
      });
      wavPaths.push(wavPath);
      if (current !== run) return null;
      report({ phase: 'extracting', percent: wavPaths.length / sourcePaths.length });
    }
    await cancelled;
    if (current !== run) return null;
    run.isRecognizing = true;
    const stopListening = bridge.onTranscriptProgress(report);
    try {
      return JSON.parse(new TextDecoder().decode(await bridge.transcriptGenerate(wavPaths))) as TranscriptResult;
    } finally {
      run.isRecognizing = false;
      stopListening();
    }
  }

  async function generateTranscript(): Promise<void> {
    const sourcePaths = editor.getDocument().videoSourcePaths;
    if (sourcePaths.length === 0) return;
    cancel();
    const run: Run = { isRecognizing: false };
    const wavPaths: string[] = [];
    current = run;
    try {
      const transcript = await transcribe(run, sourcePaths, wavPaths);
      if (transcript && current === run) receive(transcript);
    } catch (error) {
      if (current !== run || messageOf(error).includes('cancelled')) return;
      console.error('[Transcript] Generation failed:', error);
      editor.setView({ error: describeFailure(error) });
    } finally {
      if (current === run) cancel();
      await Promise.allSettled(wavPaths.map((wavPath) => getPageBridge().deleteFilePath(wavPath)));
    }
  }

  return { generateTranscript, cancel };
}
