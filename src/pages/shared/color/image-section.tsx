/*
 * Shows a wallpaper in a box with the shape of the canvas and turns drags, arrow keys and the zoom
 * slider into new crop transforms. The transform is owned by the parent: each edit is reported
 * through onTransformChange, and the picture moves when the new value comes back as a prop.
 * Panning needs the natural size of the picture, so it has no effect until the image has loaded.
 * Without an image, a button for choosing one and a recommended size appear instead.
 */
import { clsx } from 'clsx';
import { type PointerEvent, useEffect, useState } from 'react';
import type { Point, Size } from '#contracts/base/geometry';
import type { WallpaperCropTransform } from '#contracts/project/background-settings';
import type { FrameSettings } from '#contracts/project/project-settings';
import { isFiniteNumber } from '#render-model/base/numbers';
import { getCoverSourceRect, normalizeWallpaperCropTransform } from '#render-model/wallpaper/wallpaper-cover';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { useControlDrag } from '#ui-kit/pointer/use-control-drag.ts';
import { useLatest } from '#ui-kit/use-latest.ts';
import { setWallpaperPanPreviewActive } from '../background/wallpaper-pan-signal';
import styles from './color.module.css';
import { onArrowKeys } from './strip-input';
import { getWallpaperRecommendation } from './wallpaper-recommendation';

const PREVIEW_SIDE_PX = 260;
/**
 * Distance in pixels of the preview, not of the picture or the canvas.
 */
const ARROW_STEP_PX = 2;

/**
 * Returns null until the image has loaded, and for good if loading fails.
 */
function useNaturalSize(url: string): Size | null {
  const [loaded, setLoaded] = useState<{ url: string; size: Size } | null>(null);
  useEffect(() => {
    const image = new Image();
    image.onload = () => setLoaded({ url, size: { width: image.naturalWidth, height: image.naturalHeight } });
    image.src = url;
    // Detaches the handler, so a slow image can't report its size after the URL has changed or the
    // component is gone.
    return () => {
      image.onload = null;
    };
  }, [url]);
  // Right after a change of URL, the state still holds the size of the previous image. Comparing
  // the URLs keeps that size from being used for the new picture.
  return loaded?.url === url ? loaded.size : null;
}

/** Returns the position of the complete picture relative to the box that shows its crop. */
function placePicture(picture: Size, box: Size, transform: WallpaperCropTransform) {
  const { sx, sy, sw } = getCoverSourceRect(picture, box, transform);
  // The crop must fill the width of the box: if it covers 1000 pixels of the picture and the box
  // is 260 wide, the scale is 0.26. The whole picture is then enlarged or shrunk by that factor.
  const scale = box.width / sw;
  return { left: -sx * scale, top: -sy * scale, width: picture.width * scale, height: picture.height * scale };
}

/** Moves the focal point of the crop. An overhang of less than a pixel is a rounding error and can't be panned. */
const panFocal = (focal: number, travel: number, overhang: number) =>
  overhang > 0.01 ? focal - travel / overhang : 0.5;

interface ImageCropProps {
  url: string;
  box: Size;
  transform: WallpaperCropTransform;
  onTransformChange: ((transform: WallpaperCropTransform) => void) | undefined;
  onChooseImage: () => void;
}

function ImageCrop({ url, box, transform, onTransformChange, onChooseImage }: ImageCropProps) {
  const naturalSize = useNaturalSize(url);
  const drawn = naturalSize && placePicture(naturalSize, box, transform);
  const startDrag = useControlDrag();
  // A drag outlives the render in which it began, so its handlers reach the callback through this
  // reference.
  const latestOnChange = useLatest(onTransformChange);

  // Converts a movement in preview pixels to a change of the focal point, as a share of the part
  // of the picture that sticks out of the box. With an overhang of 100 pixels, moving 20 to the
  // right lowers focalX from 0.5 to 0.3. An axis without overhang goes back to 0.5.
  const panBy = ({ x, y }: Point) => {
    if (!drawn) return;
    const focalX = panFocal(transform.focalX, x, drawn.width - box.width);
    const focalY = panFocal(transform.focalY, y, drawn.height - box.height);
    latestOnChange.current?.(normalizeWallpaperCropTransform({ ...transform, focalX, focalY }));
  };
  const startPan = (press: PointerEvent) => {
    // Ignores other mouse buttons, a picture that hasn't loaded, and a crop that can't be changed.
    // The pan signal must stay off in these cases, because no drag would end and clear it.
    if (press.button !== 0 || !drawn || !onTransformChange) return;
    startDrag(press, {
      onMove: panBy,
      // This closure holds the transform from the render in which the press happened, so Escape
      // restores the crop from before the drag.
      onEscape: () => latestOnChange.current?.(transform),
      onEnd: () => setWallpaperPanPreviewActive(false),
    });
    setWallpaperPanPreviewActive(true);
  };

  return (
    <>
      <div className={clsx(styles.preview, styles.checkered)} style={box}>
        <button
          type="button"
          className={styles.pan}
          aria-label="Reposition image"
          onPointerDown={startPan}
          onKeyDown={onArrowKeys(({ x, y }) => panBy({ x: x * ARROW_STEP_PX, y: y * ARROW_STEP_PX }))}
        >
          {drawn && <img src={url} alt="Wallpaper crop preview" draggable={false} style={drawn} />}
        </button>
        <button type="button" className={clsx(styles.chip, styles.replace)} onClick={onChooseImage}>
          Replace
        </button>
      </div>
      <div className={styles.heading}>
        <FieldLabel tone="subtle">Drag to reposition</FieldLabel>
        <button
          type="button"
          className={styles.link}
          onClick={() => onTransformChange?.(normalizeWallpaperCropTransform())}
        >
          Reset
        </button>
      </div>
      <InputSlider
        name="Zoom"
        value={Math.round(100 * transform.scale)}
        min={100}
        max={200}
        unit="%"
        onChange={(percent) => onTransformChange?.({ ...transform, scale: percent / 100 })}
      />
    </>
  );
}

interface ImageSectionProps extends Pick<ImageCropProps, 'onTransformChange' | 'onChooseImage'> {
  image: { url: string; transform?: WallpaperCropTransform | undefined } | null | undefined;
  aspectRatio: number | undefined;
  videoSettings: FrameSettings | undefined;
}

/** Preview of an uploaded wallpaper, which the user can pan and zoom within the shape of the canvas. */
export function ImageSection({ image, aspectRatio, videoSettings, ...handlers }: ImageSectionProps) {
  const { minWidth, minHeight } = getWallpaperRecommendation(videoSettings);
  // A missing, non-finite, zero or negative ratio is replaced by that of the recommended size,
  // whose height is at least 1.
  const ratio = isFiniteNumber(aspectRatio) && aspectRatio > 0 ? aspectRatio : minWidth / minHeight;
  // Keeps the longer side at 260 pixels: a ratio of 16:9 gives 260 × 146.25, and 9:16 gives 146.25
  // × 260.
  const width = PREVIEW_SIDE_PX * Math.min(1, ratio);
  return (
    <div className={styles.picker}>
      {image ? (
        <ImageCrop
          url={image.url}
          box={{ width, height: width / ratio }}
          transform={normalizeWallpaperCropTransform(image.transform)}
          {...handlers}
        />
      ) : (
        <>
          <button
            type="button"
            className={clsx(styles.preview, styles.checkered)}
            style={{ width, height: width }}
            onClick={handlers.onChooseImage}
          >
            <span className={styles.chip}>Upload Image</span>
          </button>
          <p className={styles.note}>{`Recommended: ${minWidth} × ${minHeight} or larger.`}</p>
        </>
      )}
    </div>
  );
}
