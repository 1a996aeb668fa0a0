/*
 * Lays out the general settings: the launch view, how the app appears in the system, legal matters
 * and information about the app. Preferences come in through the props and are changed through the
 * rows. The version is the one value that the page requests itself, through the bridge. Links to
 * the policy, the terms and the website open externally, whereas the third-party notices are left
 * to a callback of the caller.
 */
import type { AppPreferences } from '#contracts/application/preferences';
import { offeredBridge } from '#page-services/page-bridge';
import {
  LUMAREK_WEBSITE_URL,
  openExternalLink,
  PRIVACY_POLICY_URL,
  TERMS_OF_SERVICE_URL,
} from '#page-services/window/external-links';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import {
  SelectRow,
  SettingsLinkButton,
  type SettingsPageProps,
  SettingsRow,
  SettingsSection,
  SettingsValueChip,
  SwitchRow,
} from './settings-rows';
import { useAnswer } from './use-answer';

/**
 * Version that was put in when the page was built. It stands in for the bridge's answer where
 * there is none.
 */
const BUILT_VERSION: string = import.meta.env.VITE_APP_VERSION ?? '';

/**
 * The keys are the values stored in `defaultLaunchView`, checked against its type, so a renamed
 * view has to be changed here and in the preference's type alike.
 */
const LAUNCH_VIEWS = listOptions<AppPreferences['defaultLaunchView']>({
  'mode-picker': 'Mode Picker',
  recorder: 'Recorder',
  capture: 'Capture',
});

/**
 * Keeps the props together as `page`, since the switches need the whole object and not only their
 * own value.
 */
export function GeneralSettingsPage(page: SettingsPageProps) {
  // Undefined or null until an answer arrives, for which the chip below falls back to
  // `BUILT_VERSION` with `??`.
  const [version] = useAnswer(offeredBridge().getAppVersion);
  // The select row reports only the field it changes. The website button derives its text from the
  // same constant that it opens, reduced to the host by `URL`, so text and target can't drift
  // apart. That constant has to be an absolute URL, because `new URL` throws for anything else and
  // the page would then fail to render.
  return (
    <>
      <SettingsSection title="Launch">
        <SelectRow
          label="Default launch view"
          description="Choose what opens first when the app starts"
          options={LAUNCH_VIEWS}
          value={page.preferences.defaultLaunchView}
          onChange={(defaultLaunchView) => page.updatePreferences({ defaultLaunchView })}
        />
      </SettingsSection>
      <SettingsSection title="App">
        <SwitchRow
          page={page}
          setting="startAtLogin"
          label="Start at login"
          description="Open automatically when you start your computer"
        />
        <SwitchRow
          page={page}
          setting="showDockIcon"
          label="Show icon in Dock"
          description="Keep the app visible in the macOS Dock while it is running"
        />
        <SwitchRow
          page={page}
          setting="showMenuBarIcon"
          label="Show menu bar icon"
          description="Keep quick access available from the macOS menu bar"
        />
      </SettingsSection>
      <SettingsSection title="Legal">
        <SwitchRow
          page={page}
          setting="analyticsEnabled"
          label="Share usage analytics"
          description="Help us improve Lumarek by sharing anonymized usage data, like which features you use"
        />
        <SettingsRow label="Privacy policy">
          <SettingsLinkButton onClick={() => openExternalLink(PRIVACY_POLICY_URL)}>View policy</SettingsLinkButton>
        </SettingsRow>
        <SettingsRow label="Terms of service">
          <SettingsLinkButton onClick={() => openExternalLink(TERMS_OF_SERVICE_URL)}>View terms</SettingsLinkButton>
        </SettingsRow>
        <SettingsRow label="Third-party notices">
          <SettingsLinkButton onClick={page.onOpenThirdPartyNotices}>View notices</SettingsLinkButton>
        </SettingsRow>
      </SettingsSection>
      <SettingsSection title="About">
        <SettingsRow label="Lumarek">
          <SettingsValueChip>Version {version ?? BUILT_VERSION}</SettingsValueChip>
        </SettingsRow>
        <SettingsRow label="Website">
          <SettingsLinkButton onClick={() => openExternalLink(LUMAREK_WEBSITE_URL)}>
            {new URL(LUMAREK_WEBSITE_URL).host}
          </SettingsLinkButton>
        </SettingsRow>
      </SettingsSection>
    </>
  );
}
