/*
 * Shows an export scene in the real editor, so that its preview can be compared with an exported
 * picture. Media files are copied to where recordings lie, and a project written to disk refers to
 * these copies. Once the editor has opened it, everything else in the scene, from settings to
 * captions, is merged into the open document. The caller then gets two functions: one moves the
 * playhead, the other takes the picture, so seek first.
 */
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import type { OutputTime, VideoTime } from '../../../src/contracts/base/time-axes';
import type { ExportScene } from '../../../src/contracts/export/export-scene';
import type { TranscriptResult } from '../../../src/contracts/project/transcript';
import { getDefaultPreset } from '../../../src/render-model/text/subtitle-presets';
import { EDITOR_ROOT } from '../editor-handle';
import type { Lumarek, Machine } from '../machine';
import { openEditor, recordingPath } from '../open-editor';
import { previewPicture } from '../preview';
import { writeProject } from '../write-project';

const toUrl = (file: string) => `lumarek-file://${encodeURI(file)}`;

/** Creates the transcript from which the editor makes the scene's captions. */
function transcribeCaptions({ subtitleCaptions, videoSegments }: ExportScene): TranscriptResult {
  // Finds the clip that contains a time and converts the time to that clip's source. For a clip
  // that starts at 5 but shows its source from 8, the shift is 3, and a word from 6 to 6.5 is
  // anchored at 9 to 9.5. The clips must be sorted by start, and one must start at or before the
  // time.
  const place = (start: VideoTime, end: VideoTime) => {
    const {
      startTime,
      sourceStartTime = startTime,
      sourceIndex = 0,
    } = videoSegments.findLast((segment) => segment.startTime <= start)!;
    const shift = sourceStartTime - startTime;
    return { start, end, anchor: { sourceIndex, start: start + shift, end: end + shift } };
  };
  const segments = subtitleCaptions.map(({ id, startTime, endTime, lines }) => {
    const words = lines
      .flat()
      .map((word) => ({ id: word.id, text: word.text, ...place(word.timelineStart, word.timelineEnd) }));
    return { id, text: words.map(({ text }) => text).join(' '), words, ...place(startTime, endTime) };
  });
  // The transcript lasts until the end of the last caption, or 0 without captions.
  return { language: 'en', duration: segments.at(-1)?.end ?? 0, segments };
}

/** Opens an editor with this scene as its project, but without sound. */
export async function showSceneInPreview(machine: Machine, lumarek: Lumarek, scene: ExportScene) {
  function copy(file: string, index: number): string {
    const copied = recordingPath(machine, `copy-${index}.mp4`);
    copyFileSync(file, copied);
    return copied;
  }
  const sources = scene.videoSources.map(copy);
  // All camera clips share the file of the first one. Its number follows those of the screen
  // videos: with two sources, they become copy-0 and copy-1, and the camera becomes copy-2.
  const camera = scene.cameraSegments[0] && copy(scene.cameraSegments[0].videoUrl, sources.length);
  const { videoSegments, cameraSettingsById } = scene;
  const cameraSegments = scene.cameraSegments.map((clip) => ({ ...clip, videoUrl: path.basename(camera!) }));
  const projectDir = writeProject(
    path.join(machine.home, `Scene ${path.parse(scene.videoSrc).name}.lumarek`),
    { sources, ...(camera && { camera }) },
    { videoSegments, cameraSegments, cameraSettingsById },
  );
  const editor = await openEditor(lumarek, { projectDir });

  const { settings, cropRegion, fillerBlocks, zoomPoints, cursorData, cursorSettings, annotationData } = scene;
  const { wallpaperUploadUrl } = settings.background;
  const background = {
    ...settings.background,
    ...(wallpaperUploadUrl && { wallpaperUploadUrl: toUrl(wallpaperUploadUrl) }),
  };
  const pieces = {
    ...{ cropRegion, fillerBlocks, zoomPoints, cursorData, cursorSettings, annotationData },
    settings: { ...settings, background },
    imageOverlays: scene.imageOverlays.map((overlay) => ({ ...overlay, src: toUrl(overlay.src) })),
    textOverlays: scene.textOverlays,
    blurOverlays: scene.blurOverlays,
    transcriptData: transcribeCaptions(scene),
    showSubtitles: true,
    // Hides each caption exactly after its last word, as in the scene.
    activeSubtitlePreset: { ...getDefaultPreset(), lingerSeconds: 0 },
  };
  // Fields that the scene doesn't set keep the value of the opened project. This includes
  // undefined ones, because `JSON.stringify` omits them.
  await editor.evaluate(`{
    const { editor } = ${EDITOR_ROOT};
    editor.restoreDocument({ ...editor.getDocument(), ...${JSON.stringify(pieces)} });
  }`);
  return {
    picture: () => previewPicture(editor),
    // Needs the moment on both time axes, since title cards take up output time but no video time.
    // The page itself looks up whether the output time falls into such a card.
    seek: (time: VideoTime, outputTime: OutputTime) =>
      editor.evaluate(`{
        const { editor } = ${EDITOR_ROOT};
        const isInFillerPeriod = editor.getTimeMaps().isInFillerPeriod(${outputTime});
        editor.store.patch({ seekTimelinePos: ${outputTime}, isInFillerPeriod });
        editor.store.seekCurrentTime(${time});
      }`),
  };
}
