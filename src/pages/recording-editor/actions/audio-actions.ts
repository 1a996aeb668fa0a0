import type { OutputTime } from '#contracts/base/time-axes';
import type { AudioSettings } from '#contracts/project/audio-settings';
import type { Span } from '#render-model/timeline/timeline-spans';
import {
  deleteSegmentAudio,
  moveVoiceover,
  removeAudioTrack,
  removeVoiceover,
  setAudioMuted,
  updateAudioTrack,
  updateSegmentAudio,
} from '../document/audio-edits';
import type { Edit } from '../document/recording-project';
import type { Editor } from '../editor/editor';
import { getAudioTrackMode } from '../editor/editor-state';
import { withCaptionSettingsClosed } from './select-item';

export function createAudioActions(editor: Editor) {
  const editAtOnce = (change: Edit) => editor.edit(change, { history: 'immediate' });
  const showsVoiceovers = () => getAudioTrackMode(editor.getState()) === 'voiceover';
  const isMuted = (id: string) => editor.getDocument().removedVideoAudioSegmentIds.includes(id);
  const toggleMute = (id: string) => editAtOnce((document) => setAudioMuted(document, id, !isMuted(id)));

  /** Removes a voiceover, or the sound of a video segment. */
  function remove(id: string): void {
    const isRecording = editor.getView().voiceover.phase !== 'idle';
    editAtOnce((document) =>
      showsVoiceovers() ? removeVoiceover(document, id, isRecording) : deleteSegmentAudio(document, id),
    );
    editor.selection.setFields({ selectedAudioSegmentId: null });
  }

  return {
    remove,
    toggleMute,
    select: withCaptionSettingsClosed(editor, editor.selection.selectAudioSegment),
    moveVoiceover: (id: string, range: Span<OutputTime>) =>
      editor.edit((document) => moveVoiceover(document, id, range)),

    /** Removes a voiceover. The sound of a video segment is only muted first, and removed by the next call. */
    muteOrRemove(id: string): void {
      if (showsVoiceovers() || isMuted(id)) remove(id);
      else toggleMute(id);
    },

    /**
     * Removes the selected voiceover. For a video segment, mutes its sound first, and removes the sound of all segments
     * on the next call.
     */
    removeSelectedTrack(): void {
      const id = editor.getSelection().selectedAudioSegmentId;
      if (id === null) return;
      if (showsVoiceovers()) remove(id);
      else if (isMuted(id)) editAtOnce(removeAudioTrack);
      else toggleMute(id);
    },

    /** Changes the sound of the selected video segment, or the settings that all voiceovers share. */
    updateSettings(patch: Partial<AudioSettings>): void {
      const id = showsVoiceovers() ? null : editor.getSelection().selectedAudioSegmentId;
      editor.edit((document) =>
        id === null ? updateAudioTrack(document, patch) : updateSegmentAudio(document, id, patch),
      );
    },
  };
}
