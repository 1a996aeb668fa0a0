import type { AppPreferences } from '#contracts/application/preferences';
import { isOneOf } from '#contracts/base/is-one-of';
import { services } from '../../services';
import { captureAnalyticsEvent, setAnalyticsEnabled } from '../analytics/analytics';

/** Internal and development settings, which analytics ignores because they aren't choices of the user. */
const ANALYTICS_EXCLUDED_SETTINGS_FIELDS = [
  'analyticsEnabled',
  'alwaysOpenExportTelemetryDevTools',
  'exportShowDevSettings',
  'showAppDocksInScreenCaptures',
  'customShortcuts',
  'shortcutOnboardingSeen',
  'shortcutOnboardingStage',
  'mediaPermissionsVerified',
  'accessibilityPromptSeen',
  'autoSaveProjectPromptSeen',
  'areaSelectionShortcutsDismissed',
  'lastMicrophoneDeviceId',
  'lastCameraDeviceId',
  'dockDisplayId',
] as const satisfies (keyof AppPreferences)[];

type ReportedPreference = Exclude<keyof AppPreferences, (typeof ANALYTICS_EXCLUDED_SETTINGS_FIELDS)[number]>;
type FreeTextPreference = {
  [Key in ReportedPreference]: string extends AppPreferences[Key] ? Key : never;
}[ReportedPreference];

/** Settings that can contain any text. Analytics only reports whether they are set. */
const ANALYTICS_REDACTED_PATH_FIELDS: Record<FreeTextPreference, true> = {
  recordingProjectFolder: true,
  captureFolder: true,
  captureEditorExportFolder: true,
};

const SETTINGS_CHANGED = 'settings_changed';

/** Turns analytics on or off. Opting out is the last event that is sent. */
export function trackAnalyticsPreference(enabled: boolean): void {
  const { account } = services;
  if (!enabled && account.hasVerifiedActiveSession()) {
    captureAnalyticsEvent(account.getVerifiedUserId(), SETTINGS_CHANGED, {
      field: 'analyticsEnabled',
      value: false,
    });
  }
  setAnalyticsEnabled(enabled);
}

/** Reports every setting that differs between the old and the new preferences. */
export function trackChangedSettingsFields(previous: AppPreferences, next: AppPreferences): void {
  const { account } = services;
  if (!account.hasVerifiedActiveSession()) return;
  const userId = account.getVerifiedUserId();
  for (const [field, value] of Object.entries(next)) {
    if (isOneOf(ANALYTICS_EXCLUDED_SETTINGS_FIELDS, field) || value === previous[field as keyof AppPreferences])
      continue;
    captureAnalyticsEvent(
      userId,
      SETTINGS_CHANGED,
      { field, value: Object.hasOwn(ANALYTICS_REDACTED_PATH_FIELDS, field) ? value !== null : value },
      field === 'globalShortcutStyle' ? { shortcut_style: value } : undefined,
    );
  }
}
