import { systemPreferences } from 'electron';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { updateAppPreferences } from '../../shell/preferences/preferences-service';
import { validateScreencaptureAccess } from '../screenshot/screencapture-access';
import { getMediaStatus } from './permission-statuses';
import { warmUpScreenRecordingTcc } from './screen-permission';
import { openSystemSettings } from './system-settings';

let screenRecordingAskedThisRun = false;

async function requestMedium(medium: 'microphone' | 'camera', wantsSettings: boolean): Promise<void> {
  const status = getMediaStatus(medium);
  if (wantsSettings || status === 'denied') await openSystemSettings(medium);
  else if (status === 'not-determined') await systemPreferences.askForMediaAccess(medium).catch(() => false);
}

async function requestAccessibility(): Promise<void> {
  if (systemPreferences.isTrustedAccessibilityClient(false)) return;
  const wasPrompted = appState.preferences.accessibilityPromptSeen;
  // Asks the system every time, because this also adds the application to the list in the system's settings.
  systemPreferences.isTrustedAccessibilityClient(true);
  // Opens the system's settings if the user has already seen the system's prompt, which appears only once.
  if (wasPrompted) await openSystemSettings('accessibility');
  else updateAppPreferences({ accessibilityPromptSeen: true });
}

async function requestScreenRecording(): Promise<void> {
  if (getMediaStatus('screen') === 'granted') {
    await validateScreencaptureAccess();
    return;
  }
  const isFirstAsk = !screenRecordingAskedThisRun;
  screenRecordingAskedThisRun = true;
  await warmUpScreenRecordingTcc();
  await validateScreencaptureAccess();
  // Opens the settings from the second request on. At the first request, the system's own dialog offers to open them.
  if (!isFirstAsk) await openSystemSettings('screenRecording');
}

/**
 * Requests one permission, through the system's prompt if it can still appear, otherwise through the system's settings.
 */
export async function requestPermission(key: unknown, wantsSettings: boolean): Promise<void> {
  if (!isMac()) return;
  if (key === 'microphone' || key === 'camera') await requestMedium(key, wantsSettings);
  else if (key === 'accessibility') await requestAccessibility();
  else if (key === 'screenRecording') await requestScreenRecording();
}
