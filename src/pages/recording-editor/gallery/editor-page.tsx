/*
 * Builds gallery pictures of the whole editor, filled with a sample recording. `page` installs a
 * fake page bridge, creates an editor and its session, lets a stage edit the sample through the
 * editor's actions, and returns the rendered editor. `everyBlock` is the shared stage that gives
 * the sample its title card, overlays and split segments, and `afterEveryBlock` runs another stage
 * on top of it. The small id helpers read the current document, so they must be called again after
 * edits.
 */
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import type { Picture } from '#ui-kit/gallery/picture.ts';
import { type EditorActions, getActions } from '../actions/editor-actions';
import { createEditor, type Editor } from '../editor/editor';
import { createStartupPreset } from '../presets/startup-preset';
import { RecordingEditor } from '../recording-editor';
import { createEditorSession, type EditorSession } from '../session/editor-session';
import { createSampleRecording, SAMPLE_WAVEFORM } from './sample-recording';

type Stage = (editor: Editor, actions: EditorActions, session: EditorSession) => void;

/**
 * Picture of the whole editor for the gallery. `stage` edits the sample recording first. Null shows an empty editor.
 */
export const page = (
  stage: Stage | null,
  { hasCamera = false, ...picture }: Partial<Picture> & { hasCamera?: boolean } = {},
): Picture => ({
  width: 1800,
  height: 1125,
  waitMs: 3000,
  ...picture,
  async show() {
    installFakePageBridge({ getAppPreferences: () => DEFAULT_APP_PREFERENCES, transcriptInstalled: () => false });
    const editor = createEditor();
    const session = createEditorSession(editor);
    if (stage) {
      const recording = await createSampleRecording(hasCamera);
      // Replaces the whole document, because the edit ignores its input. The history is restarted
      // after this and before the stage makes its own edits.
      editor.edit(() => recording);
      session.history.restart();
      stage(editor, getActions(editor), session);
      // Sets the sample waveform only after the editor has reset its waveforms, which it does because there is no sound
      // file.
      setTimeout(() => editor.setView({ audioWaveformStates: [SAMPLE_WAVEFORM] }));
    }
    // Also runs for an empty editor, which has no stage.
    editor.setView({ isOpeningMedia: false });
    const startupPreset = createStartupPreset(editor, session.history.restart);
    return <RecordingEditor editor={editor} session={session} startupPreset={startupPreset} />;
  },
});

/** Returns the ids of the first title card and its text. */
export function firstCardText(editor: Editor): [card: string, layer: string] {
  // Needs a title card with at least one layer. Otherwise reading the id throws.
  const card = editor.getDocument().fillerBlocks[0]!;
  return [card.id, getFillerLayers(card)[0]!.id];
}

/**
 * The index follows the sorted order, not the order of creation, so a split can change which
 * segment an index means.
 */
export const segmentId = (editor: Editor, index: number) => editor.getTimeMaps().sortedSegments[index]!.id;

export const everyBlock = (editor: Editor, actions: EditorActions): void => {
  const { look, segments, cards, zooms, overlays, audio, transport } = actions;
  // Read before the update so that the spreads below keep all other video and background settings.
  const { video, background } = editor.getDocument().settings;
  look.updateSettings({
    video: { ...video, shadow: { ...video.shadow, enabled: true } },
    background: { ...background, type: 'gradient', color: '#4F6BFF', secondaryColor: '#B44FFF' },
  });
  zooms.applySuggestions();
  segments.split(18, true);
  // Comes after the first split, because a title card must exist by now.
  cards.updateLayer(...firstCardText(editor), { text: 'The numbers' });
  segments.split(33);
  // Index 2 needs at least three segments, so both splits must come before this.
  segments.update(segmentId(editor, 2), { endTime: 45 });
  audio.toggleMute(segmentId(editor, 2));
  for (const [kind, time] of [
    ['text', 2],
    ['blur', 3],
    ['image', 24],
  ] as const) {
    // The playhead decides where the overlay is added, so each seek comes first: text at 2, blur
    // at 3, image at 24.
    transport.seek(time);
    overlays[kind].addAtPlayhead();
  }
  // Reads the document again, since the overlays added by the loop aren't in any document read
  // earlier.
  const { textOverlays, blurOverlays } = editor.getDocument();
  overlays.text.update(textOverlays[0]!.id, { text: 'Our best quarter', y: 0.36, backgroundEnabled: true });
  overlays.blur.resize(blurOverlays[0]!.id, { x: 0.755, y: 0.4, width: 0.12, height: 0.48 });
  // Leaves nothing selected, so a following stage starts from a clean selection.
  editor.selection.resetAllSelections();
  // The loop has left the playhead at 24.
  transport.seek(4.5);
};

export const afterEveryBlock =
  (stage: Stage): Stage =>
  (editor, actions, session) => {
    // Must run first: the stage may need the items it adds, and its final reset would clear a
    // selection made by the stage.
    everyBlock(editor, actions);
    stage(editor, actions, session);
  };
