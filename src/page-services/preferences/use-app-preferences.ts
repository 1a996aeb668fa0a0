/*
 * Gives each component that uses the hook its own editor, kept for as long as it is mounted. React
 * renders again when the editor shows other preferences.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import type { AppPreferences } from '#contracts/application/preferences';
import { createPreferencesEditor, type PreferencesEditor } from './preferences-editor';

interface EditablePreferences extends Pick<PreferencesEditor, 'updatePreferences' | 'flushPreferences'> {
  preferences: AppPreferences;
}

/** Provides the preferences to a screen that shows and edits them. */
export function useAppPreferences(): EditablePreferences {
  const [editor] = useState(createPreferencesEditor);
  const preferences = useSyncExternalStore(editor.subscribe, editor.getPreferences);
  // Passes on the function that stops the editor, so React calls it on unmount.
  useEffect(() => editor.start(), [editor]);
  return { preferences, updatePreferences: editor.updatePreferences, flushPreferences: editor.flushPreferences };
}
