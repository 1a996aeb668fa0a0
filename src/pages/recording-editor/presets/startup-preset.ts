import { getActions } from '../actions/editor-actions';
import { applyPreset } from '../document/look-edits';
import type { RecordingPreset } from '../document/project-defaults';
import { addSuggestedZooms } from '../document/zoom-edits';
import type { Editor } from '../editor/editor';
import type { NewRecordingSetup } from '../session/launch/launch-editor';

export interface StartupPreset extends NewRecordingSetup {
  /** Passes on the user's start-up preset each time it was loaded from the cache or the account. */
  offer(preset: RecordingPreset | undefined): void;
}

/**
 * Applies the start-up preset to a new recording or an empty editor. The preset may arrive before or after the
 * recording. Projects, recovered work and edited recordings are never changed.
 */
export function createStartupPreset(editor: Editor, restartHistory: () => void): StartupPreset {
  let preset: RecordingPreset | undefined;
  /**
   * Number of the opened recording that may still get the start-up preset. Null after an edit by the user, 0 for the
   * empty editor.
   */
  let eligibleLoad: number | null = 0;
  editor.onEdit(({ history }) => {
    if (history !== 'none') eligibleLoad = null;
  });

  function apply(): boolean {
    const offered = preset;
    if (!offered || eligibleLoad !== editor.getView().loadGeneration) return false;
    editor.edit(
      (document) => {
        const styled = applyPreset(document, offered);
        // Creates the zooms again, because their transitions come from the preset. Without edits, all of them are
        // automatic ones.
        return styled.zoomPoints.length > 0 ? addSuggestedZooms({ ...styled, zoomPoints: [] }) : styled;
      },
      { history: 'none' },
    );
    editor.setView({ backgroundStateRevision: editor.getView().backgroundStateRevision + 1 });
    return true;
  }

  return {
    applyStartupPreset(): void {
      eligibleLoad = editor.getView().loadGeneration;
      apply();
    },
    applySuggestedZooms: () => getActions(editor).zooms.applySuggestions('none'),
    offer(offered): void {
      preset = offered;
      if (!editor.getView().isOpeningMedia && offered?.id !== editor.getDocument().activePresetId && apply()) {
        restartHistory();
      }
    },
  };
}
