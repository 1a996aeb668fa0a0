/*
 * Offers a colour, a gradient or an image in one floating sheet and passes each change to the
 * caller. Colour and image come straight from props, but the gradient has a local copy so that
 * editing doesn't wait for the document. That copy travels in a loop: an edit is reported on the
 * next frame, the caller updates the document, and the result returns as `initialGradient`.
 * Comparing CSS texts tells the picker's own reports from outside changes such as an undo.
 */
import { useEffect, useRef, useState } from 'react';
import type { WallpaperCropTransform } from '#contracts/project/background-settings';
import type { FrameSettings } from '#contracts/project/project-settings';
import { SegmentedControl } from '#ui-kit/buttons/segmented-control.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { useLatest } from '#ui-kit/use-latest.ts';
import { useImageChooser } from '../images/use-image-chooser';
import styles from './color.module.css';
import { ColorSection, type ColorSectionProps } from './color-section';
import { GradientSection } from './gradient-section';
import {
  DEFAULT_GRADIENT_STATE,
  type GradientReport,
  type GradientState,
  normalizeGradientStopIds,
  reportGradient,
} from './gradient-state';
import { ImageSection } from './image-section';
import { type PickerPlacement, PickerSheet } from './picker-sheet';

export type PickerTab = 'color' | 'gradient' | 'image';

export interface RetainedWallpaper {
  url: string;
  transform?: WallpaperCropTransform | undefined;
}

interface CustomColorPickerProps extends PickerPlacement, ColorSectionProps {
  title?: string;
  /** "default" offers a colour, a gradient and an image as a background. */
  variant?: 'default' | 'color-only';
  initialTab?: PickerTab | undefined;
  initialGradient?: GradientState | undefined;
  /** Whether the document currently shows `initialGradient`. */
  gradientIsActive?: boolean;
  onGradientChange?: (report: GradientReport) => void;
  wallpaperUploadUrl?: string | undefined;
  wallpaperTransform?: WallpaperCropTransform | undefined;
  /** An earlier upload, restored when the "Image" tab is opened. */
  retainedWallpaper?: RetainedWallpaper | undefined;
  wallpaperPreviewAspectRatio?: number | undefined;
  videoSettings?: FrameSettings | undefined;
  /** Called with the data URL of a new image. */
  onImageChange?: (url: string) => void;
  /**
   * Called instead of `onImageChange` when an earlier upload returns, so that its crop comes back
   * with it.
   */
  onImageRestore?: (url: string, transform: WallpaperCropTransform | undefined) => void;
  onWallpaperTransformChange?: (transform: WallpaperCropTransform) => void;
}

const TABS = [
  { value: 'color', label: 'Color' },
  { value: 'gradient', label: 'Gradient' },
  { value: 'image', label: 'Image' },
] as const;

/**
 * Makes gradients comparable by their look: stop ids don't count, nor does the case of hex digits.
 */
const cssOf = (gradient: GradientState): string => reportGradient(gradient).gradientCss.toLowerCase();

/** Holds the edited gradient. Reports it at most once per frame while the "Gradient" tab is open. */
function useEditedGradient(isShown: boolean, props: CustomColorPickerProps) {
  const { initialGradient = DEFAULT_GRADIENT_STATE, gradientIsActive } = props;
  // The initial gradient is read once here. Later changes in the document arrive through the
  // second effect below.
  const [gradient, setGradient] = useState(() => normalizeGradientStopIds(initialGradient));
  // Null while the document shows something else. No gradient matches null, so opening the tab
  // reports the gradient even before it is edited.
  const inDocument = gradientIsActive ? cssOf(initialGradient) : null;
  // Gives the effects the newest props and callbacks without making them dependencies, which would
  // cancel and restart the frame on each render of the caller.
  const latest = useLatest({ ...props, initialGradient, inDocument });
  // The report that still waits for its frame, or null. It lets the unmount cleanup send what the
  // cancelled frame would have sent.
  const report = useRef<(() => void) | null>(null);
  // CSS of the gradient last reported or taken from the document.
  const reported = useRef(inDocument);
  useEffect(() => {
    // Drops the report of the previous gradient or, if the tab was left, the one that is no longer
    // wanted.
    report.current = null;
    if (!isShown || cssOf(gradient) === latest.current.inDocument) return;
    report.current = () => {
      // Cleared first, so that closing the picker later doesn't send the same report again.
      report.current = null;
      reported.current = cssOf(gradient);
      latest.current.onGradientChange?.(reportGradient(gradient));
    };
    const frame = requestAnimationFrame(report.current);
    // Of several edits within one frame, just the last is reported. `report.current` stays set
    // here, because on unmount the cleanup further down runs after this one and still needs it.
    return () => cancelAnimationFrame(frame);
  }, [isShown, gradient, latest]);
  useEffect(() => {
    // A text equal to the last report is the picker's own edit coming back. Taking it over would
    // replace the stop ids, and with them the selection.
    if (inDocument === null || inDocument === reported.current) return;
    // Continues with the document's gradient after an undo. Otherwise the next edit would restore the reverted
    // gradient.
    reported.current = inDocument;
    // The adopted gradient now equals the one in the document, so the first effect doesn't report
    // it back.
    setGradient(normalizeGradientStopIds(latest.current.initialGradient));
  }, [inDocument, latest]);
  // Reports the last edit if the picker closes before the next frame.
  useEffect(() => () => report.current?.(), []);
  return [gradient, setGradient] as const;
}

/** The floating picker of all colour fields. Reports changes to the caller, which updates the document. */
export function CustomColorPicker(props: CustomColorPickerProps) {
  const { title = 'Custom Wallpaper', variant = 'default', wallpaperUploadUrl, retainedWallpaper } = props;
  const isColorOnly = variant === 'color-only';
  // The image in the document takes precedence over the retained one.
  const image = wallpaperUploadUrl
    ? { url: wallpaperUploadUrl, transform: props.wallpaperTransform }
    : retainedWallpaper;
  const [chosenTab, setChosenTab] = useState<PickerTab>(props.initialTab ?? (image ? 'image' : 'color'));
  // In the "color-only" variant there are no tabs, so `initialTab` and a given image have no
  // effect.
  const tab = isColorOnly ? 'color' : chosenTab;
  const [gradient, editGradient] = useEditedGradient(tab === 'gradient', props);
  const { chooseImage, imageChooser } = useImageChooser('data-url', ({ src }) => props.onImageChange?.(src));
  const sheet = useRef<HTMLDivElement>(null);

  const chooseTab = (next: PickerTab) => {
    setChosenTab(next);
    // Restores the earlier upload if the document has no image, so the user doesn't have to choose
    // the file again. With an image in place, changing tabs leaves the document alone.
    if (next === 'image' && !wallpaperUploadUrl && retainedWallpaper) {
      props.onImageRestore?.(retainedWallpaper.url, retainedWallpaper.transform);
    }
  };

  return (
    <PickerSheet
      ref={sheet}
      title={title}
      className={styles.sheet}
      anchorRect={props.anchorRect}
      side={props.side}
      sideGap={props.sideGap}
      sideAlignTop={props.sideAlignTop}
      onClose={props.onClose}
    >
      {!isColorOnly && (
        <>
          <SegmentedControl options={TABS} value={tab} onChange={chooseTab} />
          <Divider tone="soft" />
          {imageChooser}
        </>
      )}
      {tab === 'color' && (
        <ColorSection
          color={props.color}
          onColorChange={props.onColorChange}
          opacity={props.opacity}
          onOpacityChange={isColorOnly ? props.onOpacityChange : undefined}
          showEyedropper={props.showEyedropper}
        />
      )}
      {tab === 'gradient' && <GradientSection gradient={gradient} onEdit={editGradient} sheet={sheet} />}
      {tab === 'image' && (
        <ImageSection
          image={image}
          aspectRatio={props.wallpaperPreviewAspectRatio}
          videoSettings={props.videoSettings}
          onTransformChange={props.onWallpaperTransformChange}
          onChooseImage={chooseImage}
        />
      )}
    </PickerSheet>
  );
}
