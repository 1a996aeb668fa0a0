/*
 * Turns the dock's settings into groups of rows for the settings menu, one set for recordings and
 * one for screenshots. Rows with choices carry the label of the current value and a callback per
 * option, while action rows carry a single callback. Nothing is stored here: a choice calls the
 * owner's handler, and the rows change once they are built again from new settings.
 */
import { EXPORT_RESOLUTIONS, type RecordingResolution } from '#contracts/application/preferences';
import type { DisplayInfo } from '#contracts/capture/screen-sources';
import { EXPORT_RESOLUTION_WIDTHS, formatResolutionLabel } from '#render-model/frame/export-resolutions';
import type { ActionRow, SettingRow, SettingsGroup } from './settings-menu';

type FrameRate = 30 | 60;

/**
 * Pairs each current value with the handler that changes it. The optional handlers belong to
 * features that the owner may not offer.
 */
export interface DockSettings {
  fps: FrameRate;
  recordingResolution: RecordingResolution;
  /** Seconds to count down before a recording, or null for none. */
  countInSeconds: number | null;
  showCameraPreviewEnabled: boolean;
  /** Whether the desktop icons are visible in recordings and screenshots. */
  showDesktopIcons: boolean;
  showAreaGrid: boolean;
  onFpsChange: (fps: FrameRate) => void;
  onRecordingResolutionChange: (resolution: RecordingResolution) => void;
  onCountInSecondsChange: (seconds: number | null) => void;
  onShowCameraPreviewChange: (show: boolean) => void;
  onShowDesktopIconsChange: (show: boolean) => void;
  onShowAreaGridChange: (show: boolean) => void;
  onUploadVideo: () => void;
  onOpenProject: () => void;
  onOpenSettings?: (() => void) | undefined;
  onOpenAccount?: (() => void) | undefined;
  showSettingsAlert?: boolean;
  crashReportAvailable?: boolean;
  onOpenCrashReport?: (() => void) | undefined;
  onDismissCrashReport?: (() => void) | undefined;
}

/** Returns the longest edge of all displays in pixels, or null if there is no display. */
export function largestDisplayWidth(displays: DisplayInfo[]): number | null {
  // Uses the longer edge, so a rotated display counts the same, and converts it to physical
  // pixels. A display of 1440 × 900 with a scale factor of 2 gives 2880.
  const edges = displays.map(({ width, height, scaleFactor }) => Math.round(Math.max(width, height) * scaleFactor));
  // `Math.max` without arguments returns `-Infinity`, so an empty list is handled separately.
  return edges.length > 0 ? Math.max(...edges) : null;
}

/**
 * Builds a row from options of any value type. Values are compared with `===`, so they should be
 * primitives. If `current` matches no option, the row's value is empty and no choice is selected.
 */
const choiceRow = <Value>(
  label: string,
  options: { value: Value; label: string; isDisabled?: boolean }[],
  current: Value,
  onChange: (value: Value) => void,
): SettingRow => ({
  label,
  value: options.find(({ value }) => value === current)?.label ?? '',
  choices: options.map(({ value, ...option }) => ({
    ...option,
    isSelected: value === current,
    // The option's value is kept only in this closure. The menu sees the label and the flags, and
    // needn't know the type.
    choose: () => onChange(value),
  })),
});

const yesNoRow = (label: string, current: boolean, onChange: (value: boolean) => void): SettingRow =>
  choiceRow(
    label,
    [
      { value: true, label: 'Yes' },
      { value: false, label: 'No' },
    ],
    current,
    onChange,
  );

/**
 * Row for the recording's resolution. A resolution is disabled if the next smaller one already covers every display.
 */
const resolutionRow = (
  { recordingResolution, onRecordingResolutionChange }: DockSettings,
  displayWidth: number | null,
): SettingRow =>
  choiceRow(
    'Resolution',
    EXPORT_RESOLUTIONS.map((value, index) => {
      // Relies on `EXPORT_RESOLUTIONS` being sorted from small to large. The first has no smaller
      // neighbour and is compared with 0, so it stays available on a real display.
      const smaller = EXPORT_RESOLUTIONS[index - 1];
      // If the next smaller resolution is 1920 wide, a display of 1920 disables this one, since
      // 1920 <= 1920, but a display of 2560 keeps it. An unknown width disables nothing.
      const isDisabled = displayWidth !== null && displayWidth <= (smaller ? EXPORT_RESOLUTION_WIDTHS[smaller] : 0);
      return { value, label: formatResolutionLabel(value), isDisabled };
    }),
    recordingResolution,
    onRecordingResolutionChange,
  );

const frameRateRow = ({ fps, onFpsChange }: DockSettings): SettingRow =>
  choiceRow<FrameRate>(
    'Frame rate',
    [
      { value: 30, label: '30 FPS' },
      { value: 60, label: '60 FPS' },
    ],
    fps,
    onFpsChange,
  );

/**
 * Null is an ordinary option here, so a missing count-in is shown as "None" and not as an empty
 * value.
 */
const countInRow = ({ countInSeconds, onCountInSecondsChange }: DockSettings): SettingRow =>
  choiceRow<number | null>(
    'Count-in time',
    [{ value: null, label: 'None' }, ...[1, 2, 3, 4, 5].map((seconds) => ({ value: seconds, label: `${seconds}s` }))],
    countInSeconds,
    onCountInSecondsChange,
  );

/**
 * Returns a list so that callers can spread it: without a report or either handler, it adds no row
 * at all.
 */
function crashReportRows(settings: DockSettings): ActionRow[] {
  const { crashReportAvailable, onOpenCrashReport, onDismissCrashReport } = settings;
  if (!crashReportAvailable || !onOpenCrashReport || !onDismissCrashReport) return [];
  const dismissal = { name: 'Dismiss Crash Report', dismiss: onDismissCrashReport };
  return [{ label: 'Crash Report…', act: onOpenCrashReport, dismissal }];
}

/**
 * Both rows are listed even if their handler is missing, in which case `act` is undefined.
 */
const applicationRows = ({ onOpenSettings, onOpenAccount, showSettingsAlert = false }: DockSettings): ActionRow[] => [
  { label: 'Settings', act: onOpenSettings, hasAlert: showSettingsAlert },
  { label: 'Account', act: onOpenAccount },
];

const desktopIconsRow = ({ showDesktopIcons, onShowDesktopIconsChange }: DockSettings) =>
  yesNoRow('Show desktop icons', showDesktopIcons, onShowDesktopIconsChange);
const areaGridRow = ({ showAreaGrid, onShowAreaGridChange }: DockSettings) =>
  yesNoRow('Show area grid', showAreaGrid, onShowAreaGridChange);

/**
 * The order of groups and rows here is the order handed to the menu. `displayWidth` only affects
 * the resolution row.
 */
export const recordSettings = (settings: DockSettings, displayWidth: number | null): SettingsGroup[] => [
  [resolutionRow(settings, displayWidth), frameRateRow(settings), countInRow(settings)],
  [
    desktopIconsRow(settings),
    yesNoRow('Show camera preview', settings.showCameraPreviewEnabled, settings.onShowCameraPreviewChange),
    areaGridRow(settings),
  ],
  [
    { label: 'Upload Video', act: settings.onUploadVideo },
    { label: 'Open Project', act: settings.onOpenProject },
    ...crashReportRows(settings),
  ],
  applicationRows(settings),
];

/**
 * Leaves out what concerns only videos: resolution, frame rate, count-in, camera preview and
 * upload. The remaining rows come from the same helpers, so both menus share their labels and
 * handlers.
 */
export const captureSettings = (settings: DockSettings): SettingsGroup[] => [
  [desktopIconsRow(settings), areaGridRow(settings)],
  [{ label: 'Open Project', act: settings.onOpenProject }, ...crashReportRows(settings)],
  applicationRows(settings),
];
