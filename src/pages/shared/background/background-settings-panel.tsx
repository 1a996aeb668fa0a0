import { useRef, useState } from 'react';
import type { ProjectSettings } from '#contracts/project/project-settings';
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
  /** Gets one whole record at a time, `video` or `background`. One gesture may report both, one after the other. */
  onSettingsChange: (partial: Partial<ProjectSettings>) => void;
  /** Gets what the panel writes by itself, such as the desktop's wallpaper for a placeholder. By default `onSettingsChange` does. */
  onAutomaticChange?: (partial: Partial<ProjectSettings>) => void;
  /** Path or address of the screenshot, whose border gives the inset its first colour. */
  captureSourcePath?: string | undefined;
  /** Inset and balance, which only screenshots have. */
  showCaptureFrameControls?: boolean;
  showBalanceControl?: boolean;
  /** Gets the balance switch in place of `onSettingsChange`. */
  onBalanceChange?: ((enabled: boolean) => void) | undefined;
  enableEyedropper?: boolean;
  allowWallpaperToggle?: boolean;
  wallpaperPreviewAspectRatio?: number | undefined;
  /** For an editor whose saves move the pictures' files. */
  pictureHolders?: Set<PictureHolder>;
}

/** The frame around a recording or a screenshot: what lies behind it, its padding, corners, stroke and shadow. */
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
  pictureHolders,
}: BackgroundSettingsPanelProps) {
  const { video, background } = settings;
  const write = useSettingsWriter(settings, onSettingsChange);
  const writeAutomatically = useSettingsWriter(settings, onAutomaticChange);
  const selection = useBackgroundSelection(background);
  const custom = useCustomBackground(background, pictureHolders);

  // A frame that comes back by undo or with a preset opens the section; sliders dragged to 0 don't close it.
  const isFramed = showsWallpaper(settings);
  const [wallpapers, setWallpapers] = useState({ areOn: isFramed, wasFramed: isFramed });
  if (wallpapers.wasFramed !== isFramed) setWallpapers({ areOn: isFramed || wallpapers.areOn, wasFramed: isFramed });
  const lookToRestore = useRef(WALLPAPER_RESTORE_DEFAULTS);

  const wantsDesktop = wallpapers.areOn && (selection.category === 'library' || isPlaceholderBackground(background));
  const desktop = useDesktopWallpaper(background, wantsDesktop, write, writeAutomatically, pictureHolders);

  const toggleWallpapers = () => {
    setWallpapers({ ...wallpapers, areOn: !wallpapers.areOn });
    if (wallpapers.areOn) {
      lookToRestore.current = { padding: video.padding, borderRadius: video.borderRadius, background };
      write.video({ padding: 0, borderRadius: 0 });
      write.background(NO_PICTURE);
      return;
    }
    const { background: restored, ...frame } = lookToRestore.current;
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
