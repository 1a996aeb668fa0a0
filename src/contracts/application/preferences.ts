/*
 * Defines the preferences through one table of rules, and turns any value into a complete record.
 * Each rule takes an unknown value and returns either a usable one or its default; the type of the
 * record follows from the rules, and the defaults come from reading an empty record. Full records
 * and patches pass through the same table, after which the development keys and the icons are
 * adjusted. The functions keep no state and don't change their arguments.
 */
import { isOneOf } from '../base/is-one-of';
import { isJsonObject } from '../base/json';

/**
 * These are also the choices of `recordingResolution`, so a new entry becomes a valid stored value
 * at once.
 */
export const EXPORT_RESOLUTIONS = ['720p', '1080p', '1440p', '4k'] as const;
export type RecordingResolution = (typeof EXPORT_RESOLUTIONS)[number];

/**
 * A rule must accept undefined, which it gets for a missing key. It must also leave its own
 * results unchanged, because a patch sends the current values through the rules again.
 */
type FieldRule<Value> = (value: unknown) => Value;

/**
 * Converts nothing: the text "true" and the number 0 both give the fallback.
 */
const flag =
  (fallback: boolean): FieldRule<boolean> =>
  (value) =>
    typeof value === 'boolean' ? value : fallback;

/**
 * The fallback needn't be among the others, since a value equal to it isn't found there and leads
 * to the same text. Listing it twice, as `recordingResolution` does, is harmless.
 */
const choice =
  <Option extends string>(fallback: Option, ...others: Option[]): FieldRule<Option> =>
  (value) =>
    isOneOf(others, value) ? value : fallback;

/**
 * Trims the text, so " mic " becomes "mic". Blank text becomes empty, which `||` turns into null,
 * as it does for values of other types.
 */
const filledText: FieldRule<string | null> = (value) => (typeof value === 'string' && value.trim()) || null;

/**
 * Checks the first character after trimming: "  /shots " becomes "/shots", and "shots" becomes
 * null. Whether the folder exists isn't checked.
 */
const absolutePath: FieldRule<string | null> = (value) => {
  const text = filledText(value);
  return text?.startsWith('/') ? text : null;
};

/**
 * `Number.isFinite` converts nothing, so the text "7" is refused, while 3.5 is kept.
 */
const finiteNumber: FieldRule<number | null> = (value) => (Number.isFinite(value) ? (value as number) : null);

/** Reads the custom accelerators by shortcut id, and drops empty or invalid entries. */
function sanitizeCustomShortcuts(value: unknown): Record<string, string> {
  // Returning an empty list drops an entry, so { " area ": " Cmd+1 ", " ": "Cmd+2" } becomes {
  // area: "Cmd+1" }. If two ids are equal after trimming, the later one wins.
  const entries = Object.entries(isJsonObject(value) ? value : {}).flatMap(([id, accelerator]) => {
    const shortcut = filledText(accelerator);
    return id.trim() && shortcut ? [[id.trim(), shortcut] as const] : [];
  });
  return Object.fromEntries(entries);
}

/** Reads each stored value. Invalid values become the default. Saved files have their keys in this order. */
const fieldRules = {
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
  recordingResolution: choice('1080p', ...EXPORT_RESOLUTIONS),
  analyticsEnabled: flag(true),
};

/** The application's settings on this machine. */
export type AppPreferences = { [Key in keyof typeof fieldRules]: ReturnType<(typeof fieldRules)[Key]> };
export type GlobalShortcutStyle = AppPreferences['globalShortcutStyle'];
export type ShortcutOnboardingStage = AppPreferences['shortcutOnboardingStage'];

/** Whether a value is valid for this preference. */
export const isPreferenceValue = (key: keyof AppPreferences, value: unknown): boolean =>
  fieldRules[key](value) === value;

/**
 * An ordinary build reads these as false whatever is stored, so each key listed here must be a
 * flag.
 */
const developmentOnlyKeys = [
  'alwaysOpenExportTelemetryDevTools',
  'showAppDocksInScreenCaptures',
  'exportShowDevSettings',
] as const;

/**
 * Reading an empty record gives each rule undefined, and so yields its default. The telemetry key
 * is set afterwards, because its default depends on the build.
 */
export function createDefaultAppPreferences(isDev: boolean): AppPreferences {
  return { ...normalizeAppPreferences({}, isDev), alwaysOpenExportTelemetryDevTools: isDev };
}

/**
 * Reads any value as complete preferences. Turns on the menu-bar icon or the Dock icon if both are off, because the
 * application couldn't be reached.
 */
export function normalizeAppPreferences(value: unknown, isDev: boolean): AppPreferences {
  const stored = isJsonObject(value) ? value : {};
  // Goes through the rules rather than the stored keys, so unknown keys disappear and missing ones
  // get their default.
  const preferences = Object.fromEntries(
    Object.entries(fieldRules).map(([key, rule]) => [key, rule(stored[key])]),
  ) as AppPreferences;
  if (!isDev) for (const key of developmentOnlyKeys) preferences[key] = false;
  // Must come after the rules, since an icon value may be missing or invalid until then.
  if (!preferences.showDockIcon && !preferences.showMenuBarIcon) preferences.showDockIcon = true;
  return preferences;
}

/** Applies a partial change and returns the complete record. */
export function normalizeAppPreferencePatch(current: AppPreferences, patch: unknown, isDev: boolean): AppPreferences {
  const changes = isJsonObject(patch) ? patch : {};
  // An invalid value in the patch leads to the default, not to the current value: if
  // `loopPlayback` is true, a patch with the text "yes" makes it false.
  const next = normalizeAppPreferences({ ...current, ...changes }, isDev);
  // Shows the menu-bar icon if the user hides the Dock icon and no other icon is left, so that the application stays
  // reachable.
  if (changes.showDockIcon === false && changes.showMenuBarIcon !== true && !current.showMenuBarIcon) {
    // Overrules `next`, in which the Dock icon may be on again. With the Dock icon on and the
    // menu-bar icon off, hiding the Dock icon leaves both off, so the normalization restores the
    // Dock icon; this line swaps the two.
    return { ...next, showDockIcon: false, showMenuBarIcon: true };
  }
  return next;
}

/**
 * An open stage keeps the onboarding running even after it was seen. Without one, it runs only
 * while it is unseen and the shortcut style isn't "command".
 */
export function shouldRunShortcutOnboarding(preferences: AppPreferences): boolean {
  const { shortcutOnboardingStage, shortcutOnboardingSeen, globalShortcutStyle } = preferences;
  return shortcutOnboardingStage !== 'none' || (!shortcutOnboardingSeen && globalShortcutStyle !== 'command');
}
