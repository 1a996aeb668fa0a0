/*
 * Connects the colour picker to the document. The button opens the picker next to itself, and the
 * picker's callbacks become background patches, each of which replaces the previous kind of
 * background as a whole. What the picker starts with comes from `custom`, which still holds the
 * user's last own background while a catalogue wallpaper is shown.
 */
import { useState } from 'react';
import type { WallpaperCropTransform } from '#contracts/project/background-settings';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { isDesktopWallpaperBackground } from '#render-model/wallpaper/wallpapers';
import { type AnchorRect, raiseAnchor } from '#ui-kit/dialogs/side-modal.tsx';
import { CustomColorButton } from '../color/custom-color-button';
import { CustomColorPicker } from '../color/custom-color-picker';
import { NO_PICTURE, withColor } from './background-sources';
import type { CustomBackground } from './use-custom-background';
import type { SettingsWriter } from './use-settings-writer';

/**
 * Distance in pixels that is handed to `raiseAnchor` together with the button's rectangle.
 */
const PICKER_RAISE_PX = 104;

export interface CustomBackgroundFieldProps {
  settings: ProjectSettings;
  custom: CustomBackground;
  write: SettingsWriter;
  /**
   * This and the aspect ratio aren't used here, but reach the picker through the rest props.
   */
  showEyedropper: boolean;
  wallpaperPreviewAspectRatio: number | undefined;
}

/** Button and picker for the user's own colour, gradient or image. */
export function CustomBackgroundField({
  settings: { background, video },
  custom,
  write,
  ...picker
}: CustomBackgroundFieldProps) {
  // Also tells whether the picker is open: null means closed, and closing it unmounts the picker.
  const [anchorRect, setAnchorRect] = useState<AnchorRect | null>(null);
  // A new image comes without a transform, which clears the crop of the previous image. Restoring
  // the retained image passes its own transform along, so its crop returns with it.
  const showPicture = (wallpaperUploadUrl: string, wallpaperTransform?: WallpaperCropTransform) =>
    write.background({
      ...NO_PICTURE,
      type: 'solid',
      wallpaperUploadUrl,
      wallpaperUploadSource: 'custom',
      wallpaperTransform,
    });

  // A colour is checked against `write.latest()` instead of the rendered background, since
  // `withColor` must judge the settings that the patch will meet. Panning writes the transform
  // alone, so the image stays.
  return (
    <>
      <CustomColorButton
        name="Custom background"
        snapshot={custom.snapshot}
        onOpen={(rectangle) => setAnchorRect(raiseAnchor(rectangle, PICKER_RAISE_PX))}
      />
      {anchorRect && (
        <CustomColorPicker
          {...picker}
          anchorRect={anchorRect}
          sideAlignTop
          onClose={() => setAnchorRect(null)}
          videoSettings={video}
          initialTab={custom.tab}
          color={custom.snapshot?.color ?? background.color}
          onColorChange={(color) => write.background(withColor(write.latest().background, color))}
          initialGradient={custom.gradient}
          gradientIsActive={background.type === 'gradient' && !background.wallpaperUploadUrl && !background.wallpaperId}
          onGradientChange={({ color, secondaryColor, canvasAngle, stops }) =>
            write.background({
              ...NO_PICTURE,
              type: 'gradient',
              color,
              secondaryColor,
              gradientAngle: canvasAngle,
              gradientStops: stops,
            })
          }
          // Doesn't offer the desktop's wallpaper as an upload in the picker, because it can't be panned.
          wallpaperUploadUrl={isDesktopWallpaperBackground(background) ? undefined : background.wallpaperUploadUrl}
          wallpaperTransform={background.wallpaperTransform}
          retainedWallpaper={custom.retainedWallpaper}
          onImageChange={(url) => showPicture(url)}
          onImageRestore={showPicture}
          onWallpaperTransformChange={(wallpaperTransform) => write.background({ wallpaperTransform })}
        />
      )}
    </>
  );
}
