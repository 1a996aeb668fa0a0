import type { Span } from '#render-model/timeline/timeline-spans';
import { getActions } from '../actions/editor-actions';
import { createRecordingProject, type RecordingProjectState } from '../document/recording-project';
import { createEditor } from '../editor/editor';
import { layOutCamera } from '../session/launch/lay-out-recording';

export type Range = readonly [start: number, end: number];

/** Returns the ranges in order of time, rounded to milliseconds. */
export const rangesOf = (items: readonly Span[]): Range[] =>
  items
    .map(({ startTime, endTime }): Range => [Math.round(startTime * 1000) / 1000, Math.round(endTime * 1000) / 1000])
    .sort((a, b) => a[0] - b[0]);

interface SampleOptions extends Partial<RecordingProjectState> {
  /** Seconds between the starts of the screen and the camera recording. Without a value, there is no camera. */
  cameraOffset?: number;
}

/** Creates an editor with a recording of 20 seconds with sound. Its segments have the ids "a", "b" and so on. */
export function createSampleEditor(
  ranges: readonly Range[] = [[0, 20]],
  { cameraOffset, ...pieces }: SampleOptions = {},
) {
  const videoSegments = ranges.map(([startTime, endTime], index) => ({
    id: 'abcdef'[index]!,
    startTime,
    endTime,
    speed: 1,
  }));
  const editor = createEditor();
  editor.edit(
    () => ({
      ...createRecordingProject(),
      videoSrc: 'screen.mp4',
      duration: 20,
      sourceVideoDimensions: { width: 1920, height: 1080 },
      hasRecordedAudio: true,
      audioTrackEnabled: true,
      videoSegments,
      cameraSegments:
        cameraOffset === undefined
          ? []
          : layOutCamera(videoSegments, 'camera.mp4', { cameraStartOffsetSeconds: cameraOffset }),
      ...pieces,
    }),
    { history: 'none' },
  );
  const actions = getActions(editor);
  actions.transport.followEdits();
  return {
    ...actions,
    editor,
    project: editor.getDocument,
    segmentIds: () => editor.getTimeMaps().sortedSegments.map(({ id }) => id),
    /** Adds a title card with a text and returns its id. */
    addCard(slot: number, text = ''): string {
      actions.cards.add(slot);
      const id = editor.getSelection().selectedFillerBlockId!;
      actions.cards.update(id, { text });
      return id;
    },
    /** Returns the title cards in the order of playback, each as "slot:text". */
    readCards: () =>
      editor.getTimeMaps().validFillerBlocks.map(({ sequenceIndex, text }) => `${sequenceIndex}:${text}`),
  };
}
