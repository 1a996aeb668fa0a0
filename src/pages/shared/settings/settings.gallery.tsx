/*
 * Defines the gallery pictures of the settings and account dialogs. Each picture installs a fake
 * page bridge with fixed answers when it is shown and then returns its content. The elements are
 * created when the module loads, but their components render only later, so they find the fake
 * bridge in place.
 */
import type { ReactNode } from 'react';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { AccountModal } from '../account/account-modal';
import type { SettingsCategoryId } from './settings-categories';
import { SettingsModal } from './settings-modal';

/**
 * Parses into one section titled "Inter" with a one-paragraph description, a source and a license.
 */
const NOTICES = '## Inter\n\nThe typeface of the interface.\n\nSource: https://fonts.example/inter\nLicense: OFL-1.1\n';

const dialog = (content: ReactNode, blocked: string[] = []): Picture => ({
  width: 620,
  height: 660,
  waitMs: 200,
  show: () => {
    installFakePageBridge({
      getAppPreferences: () => ({
        ...createDefaultAppPreferences(false),
        globalShortcutStyle: 'command',
        recordingProjectFolder: '/Users/ada/Movies/Tutorials/2026',
      }),
      getAppVersion: () => '1.0.0',
      getGlobalShortcutStatus: () => ({ style: 'command', blocked }),
      getThirdPartyNotices: () => NOTICES,
      authGetStatus: () => ({
        loggedIn: true,
        email: 'ada@example.org',
        firstName: 'Ada',
        lastName: 'Byron',
        avatarDataUrl: null,
      }),
    });
    return content;
  },
});

/**
 * The blocked shortcuts reach the page through the fake bridge's shortcut status, not through
 * props.
 */
const settings = (category: SettingsCategoryId, blocked?: string[]) =>
  dialog(<SettingsModal initialCategory={category} onClose={() => {}} />, blocked);
const account = dialog(<AccountModal onClose={() => {}} />);

/**
 * Variants such as "notices" reuse a base picture and add an element to press.
 */
export default {
  general: settings('general'),
  recorder: settings('recorder'),
  capture: settings('capture'),
  export: settings('export'),
  shortcuts: settings('shortcuts'),
  conflict: settings('shortcuts', ['Command+Shift+3', 'Command+Shift+4', 'Command+Shift+5']),
  notices: { ...settings('general'), press: 'text="View notices"' },
  account,
  'delete-account': { ...account, press: 'button:text("Delete account")' },
} satisfies Pictures;
