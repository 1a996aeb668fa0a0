/*
 * Connects the app preferences to the settings dialog and delays closing until pending changes are
 * flushed. The backdrop, the close button and Escape all go through the same close function.
 */
import { useRef } from 'react';
import { useAppPreferences } from '#page-services/preferences/use-app-preferences';
import type { SettingsCategoryId } from './settings-categories';
import { type DialogPlacementProps, SettingsDialog } from './settings-dialog';
import { SettingsPanelContent } from './settings-panel-content';

interface SettingsModalProps extends DialogPlacementProps {
  initialCategory?: SettingsCategoryId;
  onClose: () => void;
}

export function SettingsModal({ initialCategory, onClose, maxWidth = 560, ...placement }: SettingsModalProps) {
  const { flushPreferences, ...editing } = useAppPreferences();
  // A ref blocks a second close at once, without waiting for a render. It is never reset, and
  // onClose runs even if saving fails.
  const isClosing = useRef(false);
  /** Closes the dialog after pending changes are saved, because the window may close with it. */
  const close = () => {
    if (isClosing.current) return;
    isClosing.current = true;
    void flushPreferences().finally(onClose);
  };
  return (
    <SettingsDialog name="Settings" height={600} maxWidth={maxWidth} onClose={close} {...placement}>
      <SettingsPanelContent {...editing} initialCategory={initialCategory} onRequestClose={close} />
    </SettingsDialog>
  );
}
