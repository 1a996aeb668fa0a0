/*
 * Keeps the waveforms in the view in step with the document's sound files. `update` is the hub: it
 * calls `startWork` for each file, which, where needed, reads a known artifact or requests one
 * from the bridge, and both kinds of work call `update` again when they end. A finished request
 * stores the artifact's path in the document, and the next pass reads it. Jobs and read results
 * belong to `load`, which is replaced when another project is loaded.
 */
import { getOwn } from '#contracts/base/get-own';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { getPageBridge } from '#page-services/page-bridge';
import type { Edit, RecordingProjectState } from '../../document/recording-project';
import type { Editor } from '../../editor/editor';
import {
  decodeWaveformLevels,
  parseWaveformArtifact,
  type WaveformState,
} from '../../timeline/waveform/waveform-artifact';
import { cancelDerivedJobs, warnUnlessCancelled } from './derived-jobs';
import { readJsonFile } from './side-files';
import { watchState } from './watch-state';

/**
 * Compared by identity below, so these two states must stay single shared objects.
 */
const PENDING: WaveformState = { status: 'pending' };
const UNAVAILABLE: WaveformState = { status: 'unavailable' };

/** A file with sound, and the path of its waveform if it has one. */
interface SoundFile {
  filePath: string | undefined;
  artifactPath: string | null | undefined;
  /** Undefined for a voiceover. */
  sourceIndex?: number;
}

/** Creates the state of all waveform jobs for one loaded project. */
const createLoad = (generation: number) => ({
  generation,
  /** Request id of each running job, by file path. */
  jobs: new Map<string, string>(),
  /** Files whose waveform was requested. A failed request isn't repeated. */
  requestedFiles: new Set<string>(),
  statesByArtifact: new Map<string, WaveformState>(),
});

const storeWaveformPath =
  ({ filePath, sourceIndex }: SoundFile, artifactPath: string): Edit =>
  (document) => {
    if (sourceIndex === undefined) {
      const voiceoverWaveformPathBySource = { ...document.voiceoverWaveformPathBySource, [filePath!]: artifactPath };
      return { ...document, voiceoverWaveformPathBySource };
    }
    // Finds the video by its path, not by the index from the time of the request, because the
    // document may have changed meanwhile. A path used twice fills both entries, and gaps become
    // null, so the list has one entry for each video.
    const audioWaveformPaths = document.videoSourcePaths.map((sourcePath, index) =>
      sourcePath === filePath ? artifactPath : (document.audioWaveformPaths[index] ?? null),
    );
    return { ...document, audioWaveformPaths };
  };

function listSoundFiles(document: RecordingProjectState) {
  const sources = document.videoSourcePaths.map((filePath, sourceIndex) => ({
    // Leaves out a missing file, whose duration is 0. The file belonged to a deleted clip.
    filePath: document.hasRecordedAudio && document.sourceDurations[sourceIndex] !== 0 ? filePath : undefined,
    artifactPath: document.audioWaveformPaths[sourceIndex],
    sourceIndex,
  }));
  const voiceovers = document.voiceoverSegments.map(({ id, audioUrl }) => {
    const filePath = document.voiceoverPathByUrl[audioUrl];
    return { id, filePath, artifactPath: filePath && document.voiceoverWaveformPathBySource[filePath] };
  });
  return { sources, voiceovers };
}

/** Requests the waveforms of all videos and voiceovers from the main process, and passes them to the timeline. */
export function loadWaveforms(editor: Editor): void {
  let load = createLoad(editor.getView().loadGeneration);

  async function requestWaveform(file: SoundFile, sourcePath: string): Promise<void> {
    const { jobs, requestedFiles, generation } = load;
    const requestId = crypto.randomUUID();
    const startedAtMs = performance.now();
    const { sourceIndex } = file;
    // Recorded before the first wait, so that further calls of `update` find the file and don't
    // request it twice.
    requestedFiles.add(sourcePath);
    jobs.set(sourcePath, requestId);
    try {
      const { artifactPath } = await getPageBridge().ensureAudioWaveform({ requestId, sourcePath });
      if (generation !== editor.getView().loadGeneration) return;
      editor.edit(storeWaveformPath(file, artifactPath), { history: 'none' });
      if (sourceIndex === undefined) return;
      const durationMs = performance.now() - startedAtMs;
      recordEditorPerformanceSample({ metric: 'waveform-job', durationMs, details: { sourceIndex } });
    } catch (error) {
      warnUnlessCancelled(
        `Failed to generate ${sourceIndex === undefined ? 'voiceover' : 'audio'} waveform sidecar:`,
        error,
      );
    } finally {
      // The job must be gone before `update` counts the rest. When the count reaches 0, it no
      // longer holds back the playback proxies.
      jobs.delete(sourcePath);
      update();
    }
  }

  async function readArtifact(artifactPath: string): Promise<void> {
    const { statesByArtifact } = load;
    // Set before reading, so that the next `update` doesn't start a second read.
    statesByArtifact.set(artifactPath, PENDING);
    try {
      const artifact = decodeWaveformLevels(parseWaveformArtifact(await readJsonFile(artifactPath, 'Waveform')));
      statesByArtifact.set(artifactPath, { status: 'ready', artifact });
    } catch {
      // Missing and invalid artifacts end alike, and `startWork` may then request the waveform
      // anew from the sound file.
      statesByArtifact.set(artifactPath, UNAVAILABLE);
    }
    update();
  }

  function startWork(file: SoundFile): void {
    const { filePath, artifactPath } = file;
    // No state means that the path is known but not yet read. Example: a stored path whose file is
    // gone is read, becomes `UNAVAILABLE`, and leads to one request for the sound file. If that
    // fails, too, `requestedFiles` prevents another.
    const state = artifactPath ? load.statesByArtifact.get(artifactPath) : UNAVAILABLE;
    if (!state) void readArtifact(artifactPath!);
    else if (state === UNAVAILABLE && filePath && !load.requestedFiles.has(filePath))
      void requestWaveform(file, filePath);
  }

  function stateOf({ artifactPath }: SoundFile, shown: WaveformState | undefined): WaveformState {
    const state = load.statesByArtifact.get(artifactPath ?? '') ?? UNAVAILABLE;
    // Keeps showing the old waveform while the same one is read again from the project after a save. This avoids
    // flicker.
    if (state === PENDING && shown?.status === 'ready') return shown;
    // While any request runs, a missing waveform counts as pending, even if the file's own request
    // has failed. It becomes unavailable when the last job ends.
    return state === UNAVAILABLE && load.jobs.size > 0 ? PENDING : state;
  }

  function update(): void {
    const { loadGeneration } = editor.getView();
    if (load.generation !== loadGeneration) {
      cancelDerivedJobs(load.jobs.values());
      load = createLoad(loadGeneration);
      // Without this, `stateOf` could keep showing the previous project's waveforms.
      editor.setView({ audioWaveformStates: [], voiceoverWaveformStates: {} });
    }
    const { sources, voiceovers } = listSoundFiles(editor.getDocument());
    // Must come before the states are computed, because new jobs and reads enter `load` at once
    // and count in this pass.
    for (const file of [...sources, ...voiceovers]) startWork(file);
    const { audioWaveformStates: shownSources, voiceoverWaveformStates: shownVoiceovers } = editor.getView();
    const sourceStates = sources.map((file, index) => stateOf(file, shownSources[index]));
    const isAsShown =
      sourceStates.length === shownSources.length &&
      sourceStates.every((state, index) => state === shownSources[index]);
    editor.setView({
      pendingWaveformJobCount: load.jobs.size,
      audioWaveformStates: isAsShown ? shownSources : sourceStates,
      voiceoverWaveformStates: Object.fromEntries(
        voiceovers.map((file) => [file.id, stateOf(file, getOwn(shownVoiceovers, file.id))]),
      ),
    });
  }

  // `watchState` doesn't call back at the start, so the first pass comes with the first change of
  // a listed value.
  watchState(
    editor,
    ({ document, view }) => [
      view.loadGeneration,
      document.hasRecordedAudio,
      document.videoSourcePaths,
      document.audioWaveformPaths,
      document.voiceoverSegments,
      document.voiceoverPathByUrl,
      document.voiceoverWaveformPathBySource,
    ],
    update,
  );
}
