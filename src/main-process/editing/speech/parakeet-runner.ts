import { createRequire } from 'node:module';
import path from 'node:path';
import { setImmediate } from 'node:timers/promises';
import type { TranscriptResult } from '#contracts/project/transcript';
import { assembleTranscript, type Recognition, type RecognizedClip } from './assemble-transcript';
import type { OpenDownload } from './download-archive';
import { createModelInstaller } from './install-model';
import { MODEL_FILES, MODEL_NAME } from './model-files';
import { cutIntoPassages, joinPassages, type Wave } from './passages';
import { MODEL_FAILED_TO_LOAD, NO_AUDIO_FILES, type ReportProgress, type SpeechSettings } from './worker-protocol';

/** Shorter clips are skipped: they contain no words, and a few samples alone can crash the speech engine. */
const SHORTEST_CLIP_SECONDS = 0.1;
/**
 * Highest sample value that counts as silence: two steps at 16 bits. The engine normalises the volume and would
 * recognise words in silence.
 */
const SILENCE = 2 ** -14;

interface Stream {
  acceptWaveform(wave: Wave): void;
}

interface Recognizer {
  createStream(): Stream;
  decode(stream: Stream): void;
  getResult(stream: Stream): Recognition;
}

/** Types for the used part of the speech engine, whose package has none. */
interface SpeechEngine {
  OfflineRecognizer: new (configuration: object) => Recognizer;
  readWave(filePath: string, enableExternalBuffer: boolean): Wave;
}

const loadEngine = (): SpeechEngine => createRequire(import.meta.url)('sherpa-onnx-node');

function createRecognizer(baseFolder: string): Recognizer {
  const file = (kind: keyof typeof MODEL_FILES) => path.join(baseFolder, MODEL_NAME, MODEL_FILES[kind].name);
  const { OfflineRecognizer } = loadEngine();
  try {
    return new OfflineRecognizer({
      modelConfig: {
        transducer: { encoder: file('encoder'), decoder: file('decoder'), joiner: file('joiner') },
        tokens: file('tokens'),
        modelType: 'nemo_transducer',
        numThreads: 1,
        provider: 'cpu',
      },
      decodingMethod: 'greedy_search',
    });
  } catch (cause) {
    throw new Error(
      'Failed to create Parakeet recognizer. Delete ~/Library/Application Support/lumarek/parakeet and try again.',
      { cause },
    );
  }
}

function getTranscriptWaveDuration({ sampleRate, samples }: Wave): number {
  if (!(Number.isFinite(sampleRate) && sampleRate > 0)) {
    throw new Error('Normalized transcript audio has an invalid sample rate.');
  }
  if (samples.length === 0) throw new Error('The recording does not contain any audio samples to transcribe.');
  return samples.length / sampleRate;
}

function callEngine<Answer>(call: (engine: SpeechEngine) => Answer): Answer {
  try {
    return call(loadEngine());
  } catch (error) {
    if (!(error instanceof Error)) throw new Error(`Parakeet inference failed: ${String(error)}`);
    throw /abort/i.test(error.message) ? new Error(MODEL_FAILED_TO_LOAD, { cause: error }) : error;
  }
}

function recognize(recognizer: Recognizer, wave: Wave): Recognition {
  const isSilent = wave.samples.every((sample) => Math.abs(sample) <= SILENCE);
  if (isSilent || getTranscriptWaveDuration(wave) < SHORTEST_CLIP_SECONDS) return { text: '' };
  return callEngine(() => {
    const stream = recognizer.createStream();
    stream.acceptWaveform(wave);
    recognizer.decode(stream);
    return recognizer.getResult(stream);
  });
}

/** Returns a function that transcribes files. It keeps the recognizer, because loading the model takes seconds. */
export function createParakeetRunner(
  settings: SpeechSettings,
  onLoading: (isLoading: boolean) => void,
  openRequest: OpenDownload,
) {
  const downloadParakeet = createModelInstaller(settings, openRequest);
  let recognizer: Recognizer | undefined;

  async function getRecognizer(): Promise<Recognizer> {
    if (recognizer) return recognizer;
    onLoading(true);
    await setImmediate();
    try {
      recognizer = createRecognizer(settings.baseFolder);
      return recognizer;
    } finally {
      onLoading(false);
    }
  }

  return async function transcribeWavPaths(
    wavPaths: readonly string[],
    report: ReportProgress,
    signal: AbortSignal,
  ): Promise<TranscriptResult> {
    if (wavPaths.length === 0) throw new Error(NO_AUDIO_FILES);
    await downloadParakeet(report, signal);
    const clips: RecognizedClip[] = [];
    /** Reports progress and lets the process handle messages, such as a cancel, since the speech engine blocks it. */
    const reportClips = async (count: number) => {
      report({ phase: 'transcribing', percent: count / wavPaths.length });
      await setImmediate();
      signal.throwIfAborted();
    };
    await reportClips(0);
    for (const wavPath of wavPaths) {
      const loaded = await getRecognizer();
      // Copies the samples, because Electron doesn't allow buffers outside its own heap.
      const wave = callEngine((engine) => engine.readWave(wavPath, false));
      const duration = getTranscriptWaveDuration(wave);
      const heard = [];
      for (const { start, end, ...passage } of cutIntoPassages(wave)) {
        heard.push({ start, ...recognize(loaded, passage) });
        await reportClips(clips.length + end / duration);
      }
      clips.push({ ...joinPassages(heard), duration });
    }
    return assembleTranscript(clips);
  };
}
