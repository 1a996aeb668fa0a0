import type { DockShortcutCommand } from '#contracts/capture/dock';
import { appState } from '../../app-state';

/** Returns the command that makes the dock show the view that the user has chosen for the start. */
export function getDefaultLaunchCommand(): DockShortcutCommand {
  const { defaultLaunchView } = appState.preferences;
  if (defaultLaunchView === 'recorder') return 'show-recording-dock';
  if (defaultLaunchView === 'capture') return 'show-capture-dock';
  return 'show-mode-picker';
}
