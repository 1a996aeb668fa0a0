import { EventEmitter } from 'node:events';
import type { SystemPreferences } from 'electron';
import { desktop } from '../desktop-state';

type SystemPreferencesPart = Pick<
  SystemPreferences,
  'getMediaAccessStatus' | 'askForMediaAccess' | 'isTrustedAccessibilityClient' | 'getAnimationSettings'
>;

class DesktopSystemPreferences extends EventEmitter implements SystemPreferencesPart {
  getMediaAccessStatus(mediaType: 'microphone' | 'camera' | 'screen') {
    const { permissions } = desktop.state;
    return (mediaType === 'screen' && permissions.staleScreen) || permissions[mediaType];
  }

  /** The system asks once; later it gives the same answer without asking. */
  async askForMediaAccess(mediaType: 'microphone' | 'camera'): Promise<boolean> {
    const { permissions } = desktop.state;
    if (permissions[mediaType] === 'not-determined') {
      desktop.patch('permissions', { [mediaType]: permissions.grantsWhenAsked ? 'granted' : 'denied' });
    }
    return desktop.state.permissions[mediaType] === 'granted';
  }

  isTrustedAccessibilityClient = (_prompt: boolean) => desktop.state.permissions.accessibility;
  getAnimationSettings = () => ({
    shouldRenderRichAnimation: true,
    scrollAnimationsEnabledBySystem: true,
    prefersReducedMotion: false,
  });
}

export const systemPreferences = new DesktopSystemPreferences();
