/*
 * Answers two questions that a window asks before a recording: may the microphone be used, and may
 * the screen be captured. The microphone can still be prompted for, whereas a missing screen
 * permission leads through a dialog to the system's settings.
 */
import { systemPreferences } from 'electron';
import { isMac } from '../../platform';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { showMessageBox } from '../../shell/windows/show-message-box';
import { validateScreencaptureAccess } from '../screenshot/screencapture-access';
import { getMediaStatus } from './permission-statuses';
import { openSystemSettings } from './system-settings';

async function ensureMicrophoneAccess(): Promise<boolean> {
  if (!isMac()) return false;
  const status = getMediaStatus('microphone');
  // Prompts only while the question is open. After a refusal the result is false without another
  // prompt.
  return status === 'not-determined' ? systemPreferences.askForMediaAccess('microphone') : status === 'granted';
}

/** Checks the permission right before a recording, which would otherwise fail after it has started. */
async function ensureScreenRecordingAccess(): Promise<boolean> {
  // The test capture runs only if the system says "granted", since that status alone doesn't prove
  // that capturing works. Outside macOS the answer is true, unlike for the microphone.
  if (!isMac() || (getMediaStatus('screen') === 'granted' && (await validateScreencaptureAccess()))) return true;
  const { response } = await showMessageBox({
    type: 'warning',
    title: 'Screen Recording permission needed',
    message: 'Lumarek does not have Screen Recording permission.',
    detail:
      'macOS can pause this permission periodically. Enable Lumarek under Privacy & Security → Screen Recording, then start the recording again.',
    buttons: ['Open System Settings', 'Cancel'],
    defaultId: 0,
    cancelId: 1,
  });
  if (response === 0) await openSystemSettings('screenRecording');
  // False even after the settings were opened, because the user has to start the recording again.
  return false;
}

export function registerRecordingAccess(): void {
  registerIpc('ensure-microphone-access', ensureMicrophoneAccess);
  registerIpc('ensure-screen-recording-access', ensureScreenRecordingAccess);
}
