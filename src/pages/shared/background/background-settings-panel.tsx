import { useRef, useState } from 'react';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { MAX_CAPTURE_FRAME_PADDING_PX } from '#render-model/screenshot/capture-framing';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import {
  getBackgroundSelection,
  isPlaceholderBackground,
  NO_PICTURE,
  showsWallpaper,
  WALLPAPER_RESTORE_DEFAULTS,
} from './background-sources';
import { BalanceRow } from './balance-row';
import { InsetRow, ShadowRow, StrokeRow } from './frame-rows';
import type { PictureHolder } from './picture-holder';
import { useBackgroundSelection } from './use-background-selection';
import { useCustomBackground } from './use-custom-background';
import { useDesktopWallpaper } from './use-desktop-wallpaper';
import { useSettingsWriter } from './use-settings-writer';
import { WallpaperSection } from './wallpaper-section';

export interface BackgroundSettingsPanelProps {
  settings: ProjectSettings;
  /** Called with the complete `video` or `background` settings. One gesture may cause a call for each. */
  onSettingsChange: (partial: Partial<ProjectSettings>) => void;
  /** Called for changes without an action of the user, such as replacing a placeholder with the desktop's wallpaper. */
  onAutomaticChange?: (partial: Partial<ProjectSettings>) => void;
  /** Path or URL of the screenshot. Its border colour is the default colour of the inset, a band around the picture. */
  captureSourcePath?: string | undefined;
  /**
   * Whether to show the controls for the inset (a band around the picture) and the balance (a crop to equal margins),
   * which only screenshots have.
   */
  showCaptureFrameControls?: boolean;
  showBalanceControl?: boolean;
  /** Called when the balance, a crop to equal margins, is switched on or off. Defaults to `onSettingsChange`. */
  onBalanceChange?: ((enabled: boolean) => void) | undefined;
  enableEyedropper?: boolean;
  allowWallpaperToggle?: boolean;
  wallpaperPreviewAspectRatio?: number | undefined;
  largestPadding?: number;
  /** Receives the image URLs that the panel remembers, for editors that move image files when saving. */
  pictureHolders?: Set<PictureHolder>;
}

/** Panel for the frame around a recording or a screenshot: background, padding, corners, stroke and shadow. */
export function BackgroundSettingsPanel({
  settings,
  onSettingsChange,
  onAutomaticChange = onSettingsChange,
  captureSourcePath,
  showCaptureFrameControls = false,
  showBalanceControl = true,
  onBalanceChange,
  enableEyedropper = false,
  allowWallpaperToggle = true,
  wallpaperPreviewAspectRatio,
  largestPadding = MAX_CAPTURE_FRAME_PADDING_PX,
  pictureHolders,
}: BackgroundSettingsPanelProps) {
  const { video, background } = settings;
  const write = useSettingsWriter(settings, onSettingsChange);
  const writeAutomatically = useSettingsWriter(settings, onAutomaticChange);
  const selection = useBackgroundSelection(background);
  const custom = useCustomBackground(background, pictureHolders);

  // Opens the section when undo or a preset brings a frame back. Dragging the sliders to 0 doesn't close it.
  const isFramed = showsWallpaper(settings);
  const [wallpapers, setWallpapers] = useState({ areOn: isFramed, wasFramed: isFramed });
  if (wallpapers.wasFramed !== isFramed) setWallpapers({ areOn: isFramed || wallpapers.areOn, wasFramed: isFramed });
  const settingsToRestore = useRef(WALLPAPER_RESTORE_DEFAULTS);

  const wantsDesktop = wallpapers.areOn && (selection.category === 'library' || isPlaceholderBackground(background));
  const desktop = useDesktopWallpaper(background, wantsDesktop, write, writeAutomatically, pictureHolders);

  const toggleWallpapers = () => {
    setWallpapers({ ...wallpapers, areOn: !wallpapers.areOn });
    if (wallpapers.areOn) {
      settingsToRestore.current = { padding: video.padding, borderRadius: video.borderRadius, background };
      write.video({ padding: 0, borderRadius: 0 });
      write.background(NO_PICTURE);
      return;
    }
    const { background: restored, ...frame } = settingsToRestore.current;
    write.video(frame);
    write.replaceBackground(restored);
    selection.select(getBackgroundSelection(restored));
  };

  const rows = { video, write, showEyedropper: enableEyedropper };
  const wallpaperSection = (
    <WallpaperSection
      settings={settings}
      write={write}
      selection={selection}
      custom={custom}
      desktop={desktop}
      showEyedropper={enableEyedropper}
      wallpaperPreviewAspectRatio={wallpaperPreviewAspectRatio}
      largestPadding={largestPadding}
    />
  );

  return (
    <PanelColumn>
      {allowWallpaperToggle ? (
        <ToggleRow label="Wallpapers" enabled={wallpapers.areOn} onToggle={toggleWallpapers}>
          {wallpaperSection}
        </ToggleRow>
      ) : (
        wallpaperSection
      )}
      {(wallpapers.areOn || !allowWallpaperToggle) && (
        <>
          <Divider tone="soft" />
          <StrokeRow {...rows} />
          <Divider tone="soft" />
          <ShadowRow {...rows} />
        </>
      )}
      {showCaptureFrameControls && (
        <>
          <Divider tone="soft" />
          <div>
            <InsetRow {...rows} writeAutomatically={writeAutomatically} sourcePath={captureSourcePath} />
            <BalanceRow
              isShown={showBalanceControl}
              enabled={video.balance?.enabled ?? false}
              onChange={onBalanceChange ?? ((enabled) => write.video({ balance: { enabled } }))}
            />
          </div>
        </>
      )}
    </PanelColumn>
  );
}
