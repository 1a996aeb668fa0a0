import { isJsonObject } from '../base/json';

export type GlobalShortcutStyle = 'option' | 'command';
export type ShortcutOnboardingStage = 'none' | 'prompt' | 'setup';
export type RecordingResolution = '720p' | '1080p' | '1440p' | '4k';

/** Everything the user chooses for the application as a whole: one record a machine. */
export interface AppPreferences {
  alwaysOpenExportTelemetryDevTools: boolean;
  showAppDocksInScreenCaptures: boolean;
  customShortcuts: Record<string, string>;
  globalShortcutStyle: GlobalShortcutStyle;
  shortcutOnboardingSeen: boolean;
  shortcutOnboardingStage: ShortcutOnboardingStage;
  mediaPermissionsVerified: boolean;
  accessibilityPromptSeen: boolean;
  defaultLaunchView: 'mode-picker' | 'recorder' | 'capture';
  startAtLogin: boolean;
  showDockIcon: boolean;
  showMenuBarIcon: boolean;
  autoGenerateZooms: boolean;
  autoGenerateTranscript: boolean;
  optimizedPlaybackEnabled: boolean;
  microphoneEnabledByDefault: boolean;
  cameraEnabledByDefault: boolean;
  lastMicrophoneDeviceId: string | null;
  lastCameraDeviceId: string | null;
  askBeforeClosingUnsavedRecordings: boolean;
  recordingProjectFolder: string | null;
  playRecordingCountdownTicks: boolean;
  copyCapturesToClipboard: boolean;
  playCaptureSoundEffect: boolean;
  capturePreviewPosition: 'right' | 'left';
  preserveLatestAreaSelection: boolean;
  areaSelectionShortcutsDismissed: boolean;
  startCaptureProjectsWithSystemWallpaper: boolean;
  askBeforeClosingUnsavedCaptures: boolean;
  replaceOriginalOnCopy: boolean;
  captureFolder: string | null;
  captureEditorExportFolder: string | null;
  revealExportsAfterSave: boolean;
  autoSaveProjectAfterExport: boolean;
  autoSaveProjectPromptSeen: boolean;
  notifyWhenRecordingExportComplete: boolean;
  exportPerformanceMode: 'auto' | 'off';
  exportWorkerJobMode: 'auto' | 'off';
  exportDecoderMode: 'auto' | 'force-html-seek-capture';
  exportShowDevSettings: boolean;
  previewUncappedResolution: boolean;
  autoplayAfterSeeking: boolean;
  loopPlayback: boolean;
  keepCaptureDrawingToolActive: boolean;
  dockDisplayId: number | null;
  recordingResolution: RecordingResolution;
  analyticsEnabled: boolean;
}

type FieldRule<Value> = (value: unknown) => Value;

const flag =
  (fallback: boolean): FieldRule<boolean> =>
  (value) =>
    typeof value === 'boolean' ? value : fallback;

const choice =
  <Option extends string>(fallback: Option, ...others: Option[]): FieldRule<Option> =>
  (value) =>
    others.includes(value as Option) ? (value as Option) : fallback;

const filledText: FieldRule<string | null> = (value) => (typeof value === 'string' && value.trim()) || null;

const absolutePath: FieldRule<string | null> = (value) => {
  const text = filledText(value);
  return text?.startsWith('/') ? text : null;
};

const finiteNumber: FieldRule<number | null> = (value) => (Number.isFinite(value) ? (value as number) : null);

/** The accelerators that a stored value holds, by shortcut id, without blank or foreign entries. */
function sanitizeCustomShortcuts(value: unknown): Record<string, string> {
  const entries = Object.entries(isJsonObject(value) ? value : {}).flatMap(([id, accelerator]) => {
    const shortcut = filledText(accelerator);
    return id.trim() && shortcut ? [[id.trim(), shortcut] as const] : [];
  });
  return Object.fromEntries(entries);
}

/** How each stored value is read: what does not fit becomes the default. Saved files keep this order of keys. */
const fieldRules: { readonly [Key in keyof AppPreferences]: FieldRule<AppPreferences[Key]> } = {
  alwaysOpenExportTelemetryDevTools: flag(false),
  showAppDocksInScreenCaptures: flag(false),
  customShortcuts: sanitizeCustomShortcuts,
  globalShortcutStyle: choice('option', 'command'),
  shortcutOnboardingSeen: flag(false),
  shortcutOnboardingStage: choice('none', 'prompt', 'setup'),
  mediaPermissionsVerified: flag(false),
  accessibilityPromptSeen: flag(false),
  defaultLaunchView: choice('mode-picker', 'recorder', 'capture'),
  startAtLogin: flag(false),
  showDockIcon: flag(true),
  showMenuBarIcon: flag(true),
  autoGenerateZooms: flag(false),
  autoGenerateTranscript: flag(false),
  optimizedPlaybackEnabled: flag(true),
  microphoneEnabledByDefault: flag(false),
  cameraEnabledByDefault: flag(false),
  lastMicrophoneDeviceId: filledText,
  lastCameraDeviceId: filledText,
  askBeforeClosingUnsavedRecordings: flag(true),
  recordingProjectFolder: absolutePath,
  playRecordingCountdownTicks: flag(true),
  copyCapturesToClipboard: flag(false),
  playCaptureSoundEffect: flag(true),
  capturePreviewPosition: choice('right', 'left'),
  preserveLatestAreaSelection: flag(true),
  areaSelectionShortcutsDismissed: flag(false),
  startCaptureProjectsWithSystemWallpaper: flag(true),
  askBeforeClosingUnsavedCaptures: flag(false),
  replaceOriginalOnCopy: flag(true),
  captureFolder: absolutePath,
  captureEditorExportFolder: absolutePath,
  revealExportsAfterSave: flag(false),
  autoSaveProjectAfterExport: flag(false),
  autoSaveProjectPromptSeen: flag(false),
  notifyWhenRecordingExportComplete: flag(true),
  exportPerformanceMode: choice('auto', 'off'),
  exportWorkerJobMode: choice('auto', 'off'),
  exportDecoderMode: choice('auto', 'force-html-seek-capture'),
  exportShowDevSettings: flag(false),
  previewUncappedResolution: flag(false),
  autoplayAfterSeeking: flag(false),
  loopPlayback: flag(false),
  keepCaptureDrawingToolActive: flag(false),
  dockDisplayId: finiteNumber,
  recordingResolution: choice('1080p', '720p', '1440p', '4k'),
  analyticsEnabled: flag(true),
};

const developmentOnlyKeys = [
  'alwaysOpenExportTelemetryDevTools',
  'showAppDocksInScreenCaptures',
  'exportShowDevSettings',
] as const;

export function createDefaultAppPreferences(isDev: boolean): AppPreferences {
  return { ...normalizeAppPreferences({}, isDev), alwaysOpenExportTelemetryDevTools: isDev };
}

/** Reads any value as a complete record. One of the two icons always stays, or the app could not be reached. */
export function normalizeAppPreferences(value: unknown, isDev: boolean): AppPreferences {
  const stored = isJsonObject(value) ? value : {};
  const preferences = Object.fromEntries(
    Object.entries(fieldRules).map(([key, rule]) => [key, rule(stored[key])]),
  ) as unknown as AppPreferences;
  if (!isDev) for (const key of developmentOnlyKeys) preferences[key] = false;
  if (!preferences.showDockIcon && !preferences.showMenuBarIcon) preferences.showDockIcon = true;
  return preferences;
}

/** The complete record after a partial change. */
export function normalizeAppPreferencePatch(current: AppPreferences, patch: unknown, isDev: boolean): AppPreferences {
  const changes = isJsonObject(patch) ? patch : {};
  const next = normalizeAppPreferences({ ...current, ...changes }, isDev);
  // Hiding the last icon brings the other one back; without this, hiding the Dock icon would do nothing.
  if (changes.showDockIcon === false && changes.showMenuBarIcon !== true && !current.showMenuBarIcon) {
    return { ...next, showDockIcon: false, showMenuBarIcon: true };
  }
  return next;
}

export function shouldRunShortcutOnboarding(preferences: AppPreferences): boolean {
  const { shortcutOnboardingStage, shortcutOnboardingSeen, globalShortcutStyle } = preferences;
  return shortcutOnboardingStage !== 'none' || (!shortcutOnboardingSeen && globalShortcutStyle !== 'command');
}
