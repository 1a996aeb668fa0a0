/*
 * Turns a scene into a finished video result, in memory or in a file. `executeVideoExport` starts
 * the telemetry, has `encodeScene` produce the bytes, hands them to the output writer and closes
 * the telemetry with success or error. Within `encodeScene`, the source files are probed first,
 * then media are loaded, frames rendered and, if the scene wants sound, an audio mix is muxed in.
 * The options, the telemetry and the abort signal are passed down through these steps, and
 * progress goes through one callback that drops decreasing values.
 */
import { messageOf } from '#contracts/base/message-of';
import { clamp, lerp } from '#render-model/base/numbers';
import { isExportAbortError, throwIfAborted } from '../abort';
import { buildExportAudioMix } from '../audio/audio-mix';
import { muxExportAudio } from '../audio/mux-audio';
import { planAudioClips } from '../plan/audio-clips';
import { countOutputFrames, createRenderPlan } from '../plan/render-plan';
import { decoderFailureMarks, exportSourceKey } from '../runtime/decoder-failure-marks';
import { resolveExportPerformancePolicy, resolveWorkerJobModePolicy } from '../runtime/performance-policy';
import { workerJobFailures } from '../runtime/worker-job-policy';
import { assertFilesUnchanged } from '../sources/fetch-source';
import { MediaElements } from '../sources/media-elements';
import type { EngineScene, ExportEngineOptions } from './engine-options';
import { findSourceFiles, listVideoSources, loadExportMedia } from './export-media';
import type { ExportTelemetry } from './export-telemetry';
import { type VideoExportResult, writeExportResultToTarget } from './output-writer';
import { renderVideo } from './render-video';
import { startTelemetry } from './start-telemetry';

/**
 * The values must ascend in the order in which they are reported, because `preventDecrease` drops
 * one that isn't above the highest so far. Frames fill the range from 0.1 to 0.7.
 */
const PROGRESS = { started: 0.05, loaded: 0.1, rendered: 0.7, encoded: 0.85, mixing: 0.88, muxing: 0.95, done: 1 };
const AUDIO_PATH = 'signalsmith_stretch_mediabunny_aac';

type ProgressCallback = (fraction: number) => void;

/** Returns a callback that never reports less progress than before, because another renderer may start over. */
function preventDecrease(onProgress: ProgressCallback): ProgressCallback {
  // Reports of 0.4, 0.1 and 0.5 reach the callback as 0.4 and 0.5. A report of 0 is dropped too,
  // because the comparison starts there.
  let highest = 0;
  return (fraction) => {
    const value = clamp(fraction, 0, 1);
    if (value <= highest) return;
    highest = value;
    onProgress(value);
  };
}

/**
 * Records the policies before rendering starts, so the telemetry has them even if the export fails
 * later. The result is spread into the arguments of `renderVideo`.
 */
function resolvePolicies(options: ExportEngineOptions, telemetry: ExportTelemetry) {
  const { performanceMode = 'auto', workerJobMode = 'auto', decoderMode = 'auto' } = options;
  const policy = resolveExportPerformancePolicy(performanceMode);
  const workerJobPolicy = resolveWorkerJobModePolicy(workerJobMode);
  telemetry.record('performance_policy', policy);
  telemetry.record('worker_job_policy', { ...workerJobPolicy });
  // This branch only writes telemetry. The renderer learns of the forced mode through the returned
  // `decoderMode`.
  if (decoderMode === 'force-html-seek-capture') {
    telemetry.record('decoder_mode_forced_fallback', { decoderMode, workerJobEnabledForExport: false });
  }
  telemetry.record('worker_job_auto_session_state', workerJobFailures.describe());
  return { policy, workerJobPolicy, decoderMode };
}

async function encodeScene(
  scene: EngineScene,
  report: ProgressCallback,
  options: ExportEngineOptions,
  telemetry: ExportTelemetry,
): Promise<{ bytes: ArrayBuffer; finalPath: string }> {
  const { abortSignal: signal, normalizeSourceUrl: toUrl = (source) => source } = options;
  // Forgets an earlier decoder failure of this source and crop, so that it doesn't affect this
  // export. The key is built from the converted URL, as in `loadExportMedia`.
  decoderFailureMarks.delete(exportSourceKey(toUrl(scene.videoSrc), scene.cropRegion));
  report(PROGRESS.started);
  throwIfAborted(signal);
  const policies = resolvePolicies(options, telemetry);
  // Stays outside the `try` because no elements exist yet that would need a release if probing
  // fails.
  const files = await findSourceFiles(scene, toUrl, signal);
  const elements = new MediaElements(toUrl, signal);
  try {
    const media = await loadExportMedia(scene, { files, elements, toUrl, telemetry, signal });
    report(PROGRESS.loaded);

    const { videoWidth: width, videoHeight: height } = media.videoOf(0);
    const plan = createRenderPlan(scene, { width, height });
    const frameCount = countOutputFrames(plan);
    // Maps finished frames to the rendering range: 150 of 300 frames give 0.4. The comparison
    // comes first, so a plan without frames reports 0.7 and never divides by zero.
    const reportFrames = (count: number) =>
      report(count >= frameCount ? PROGRESS.rendered : lerp(PROGRESS.loaded, PROGRESS.rendered, count / frameCount));
    const video = await renderVideo({ scene, plan, media, files, ...policies, telemetry, signal, reportFrames });
    report(PROGRESS.encoded);
    if (!scene.includeAudioTrack) return video;

    report(PROGRESS.mixing);
    telemetry.record('audio_path_selected', { path: AUDIO_PATH, audioTrackMode: scene.audioTrackMode });
    // Replaces the scene's own list of sources with the one used for loading, so that source
    // indexes mean the same for sound and picture.
    const clips = planAudioClips({ ...scene, videoSources: listVideoSources(scene) }, plan);
    const fetchable = clips.map((clip) => ({ ...clip, source: toUrl(clip.source) }));
    // The length of the mix comes from the frame count, so sound and picture match: 300 frames at
    // 30 fps need 10 seconds.
    const mix = await buildExportAudioMix(fetchable, frameCount / plan.fps, signal);
    report(PROGRESS.muxing);
    return { bytes: await muxExportAudio(video.bytes, mix, signal), finalPath: AUDIO_PATH };
  } finally {
    // Runs before the file check because that check can reject, and the elements must be released
    // in either case.
    elements.release();
    // Checks whether a source file has changed during the export, which would explain any other error.
    await assertFilesUnchanged(files, signal);
  }
}

/** Exports a scene as an H.264 MP4. Rejects with a message for the user, or with an abort error after a cancel. */
export async function executeVideoExport(
  scene: EngineScene,
  onProgress: ProgressCallback,
  options: ExportEngineOptions = {},
): Promise<VideoExportResult> {
  const { outputTarget = { kind: 'memory' }, outputBridge, abortSignal } = options;
  const { includeAudioTrack, audioTrackMode } = scene;
  const telemetry = startTelemetry(scene, options);
  const report = preventDecrease(onProgress);
  try {
    const { bytes, finalPath } = await encodeScene(scene, report, options, telemetry);
    throwIfAborted(abortSignal);
    // Progress reaches 1 before the output is written. A caller must wait for the promise to know
    // that the export has succeeded.
    report(PROGRESS.done);
    const result = await writeExportResultToTarget(bytes, outputTarget, outputBridge, abortSignal);
    telemetry.finish('success', { finalPath, includeAudioTrack });
    return result;
  } catch (cause) {
    // Treats an abort error as a failure if nobody has cancelled. The platform also throws abort errors for other
    // reasons, such as a script that fails to load.
    const isUnexpectedAbort = isExportAbortError(cause) && !abortSignal?.aborted;
    const error = isUnexpectedAbort ? new Error(`The export was interrupted. ${messageOf(cause)}`, { cause }) : cause;
    // Ignores a failed deletion, so that the caller still gets the error that ended the export.
    if (outputTarget.kind === 'file') await outputBridge?.deleteFilePath(outputTarget.tempPath).catch(() => {});
    telemetry.finish('error', { includeAudioTrack, audioTrackMode, errorMessage: messageOf(error) });
    throw error;
  }
}

/** Exports a video into the page's memory. */
export async function encodeVideoWithZooms(
  scene: EngineScene,
  onProgress: ProgressCallback,
  options: ExportEngineOptions = {},
): Promise<Blob> {
  // The target comes after the spread options and thereby overrides one that the caller has set.
  const result = await executeVideoExport(scene, onProgress, { ...options, outputTarget: { kind: 'memory' } });
  if (result.kind !== 'memory') throw new Error('encodeVideoWithZooms expected an in-memory export result.');
  return result.blob;
}
