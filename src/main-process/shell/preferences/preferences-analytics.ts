import type { AppPreferences } from '#contracts/application/preferences';
import { services } from '../../services';
import { captureAnalyticsEvent, setAnalyticsEnabled } from '../analytics/analytics';

type TextPreference = {
  [Key in keyof AppPreferences]: string extends AppPreferences[Key] ? Key : never;
}[keyof AppPreferences];

/** Any text may stand in these, so only whether one does is reported, never which. */
const ANALYTICS_REDACTED_FIELDS: Record<TextPreference, true> = {
  recordingProjectFolder: true,
  captureFolder: true,
  captureEditorExportFolder: true,
  lastMicrophoneDeviceId: true,
  lastCameraDeviceId: true,
};

/** Internal and development state, which is no choice of the user. */
const ANALYTICS_EXCLUDED_SETTINGS_FIELDS: ReadonlySet<string> = new Set<keyof AppPreferences>([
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
]);

const SETTINGS_CHANGED = 'settings_changed';

/** Opens or closes the gate of all analytics. Opting out is the last event that passes. */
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

/** Reports each choice that differs between the two records. */
export function trackChangedSettingsFields(previous: AppPreferences, next: AppPreferences): void {
  const { account } = services;
  if (!account.hasVerifiedActiveSession()) return;
  const userId = account.getVerifiedUserId();
  for (const [field, value] of Object.entries(next)) {
    if (ANALYTICS_EXCLUDED_SETTINGS_FIELDS.has(field) || value === previous[field as keyof AppPreferences]) continue;
    captureAnalyticsEvent(
      userId,
      SETTINGS_CHANGED,
      { field, value: Object.hasOwn(ANALYTICS_REDACTED_FIELDS, field) ? value !== null : value },
      field === 'globalShortcutStyle' ? { shortcut_style: value } : undefined,
    );
  }
}
