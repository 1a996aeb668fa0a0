/*
 * Answers questions about media and accessibility permissions from the desktop's shared state,
 * read anew on each call, and leaves asking the person to askPermission.
 */
import { EventEmitter } from 'node:events';
import type { SystemPreferences } from 'electron';
import { desktop } from '../desktop-state';
import { askPermission } from './windows/ask-permission';

type SystemPreferencesPart = Pick<
  SystemPreferences,
  'getMediaAccessStatus' | 'askForMediaAccess' | 'isTrustedAccessibilityClient'
>;

class DesktopSystemPreferences extends EventEmitter implements SystemPreferencesPart {
  getMediaAccessStatus(mediaType: 'microphone' | 'camera' | 'screen') {
    const { permissions } = desktop.state;
    // A stale screen status, if set, wins over the stored one; the microphone and the camera skip
    // it.
    return (mediaType === 'screen' && permissions.staleScreen) || permissions[mediaType];
  }

  askForMediaAccess = (mediaType: 'microphone' | 'camera') => askPermission(mediaType);

  isTrustedAccessibilityClient = (_prompt: boolean) => desktop.state.permissions.accessibility;
}

export const systemPreferences = new DesktopSystemPreferences();
