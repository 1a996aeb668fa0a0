import type { DockShortcutCommand } from '#contracts/capture/dock';
import { appState } from '../../app-state';

/** The dock command for the view that the user chose to begin with. */
export function getDefaultLaunchCommand(): DockShortcutCommand {
  const { defaultLaunchView } = appState.preferences;
  if (defaultLaunchView === 'recorder') return 'show-recording-dock';
  if (defaultLaunchView === 'capture') return 'show-capture-dock';
  return 'show-mode-picker';
}
