import { getActions } from '../actions/editor-actions';
import { applyPreset } from '../document/look-edits';
import type { RecordingPreset } from '../document/project-defaults';
import { addSuggestedZooms } from '../document/zoom-edits';
import type { Editor } from '../editor/editor';
import type { NewRecordingSetup } from '../session/launch/launch-editor';

export interface StartupPreset extends NewRecordingSetup {
  /** Tells which preset the user starts with, whenever the cache or the account has said so. */
  offer(preset: RecordingPreset | undefined): void;
}

/**
 * Gives a new recording, or an empty editor, the user's start-up preset. The preset may arrive before or after the
 * recording does. It never touches a project, recovered work, or anything that has been edited.
 */
export function createStartupPreset(editor: Editor, restartHistory: () => void): StartupPreset {
  let preset: RecordingPreset | undefined;
  /**
   * The load generation that may still take the preset; null once the user has edited it. The empty editor is load 0.
   */
  let openLoad: number | null = 0;
  editor.onEdit(({ history }) => {
    if (history !== 'none') openLoad = null;
  });

  function apply(): boolean {
    const offered = preset;
    if (!offered || openLoad !== editor.getView().loadGeneration) return false;
    editor.edit(
      (document) => {
        const styled = applyPreset(document, offered);
        // Nothing was edited, so any zooms are the automatic ones, which take their transition from the preset.
        return styled.zoomPoints.length > 0 ? addSuggestedZooms({ ...styled, zoomPoints: [] }) : styled;
      },
      { history: 'none' },
    );
    editor.setView({ backgroundStateRevision: editor.getView().backgroundStateRevision + 1 });
    return true;
  }

  return {
    applyStartupPreset(): void {
      openLoad = editor.getView().loadGeneration;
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
