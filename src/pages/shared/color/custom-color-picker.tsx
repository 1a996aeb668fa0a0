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
  /** "default" chooses a background: a colour, a gradient or a picture. */
  variant?: 'default' | 'color-only';
  initialTab?: PickerTab | undefined;
  initialGradient?: GradientState | undefined;
  /** The document shows `initialGradient`. */
  gradientIsActive?: boolean;
  onGradientChange?: (report: GradientReport) => void;
  wallpaperUploadUrl?: string | undefined;
  wallpaperTransform?: WallpaperCropTransform | undefined;
  /** An earlier upload, which the Image tab brings back. */
  retainedWallpaper?: RetainedWallpaper | undefined;
  wallpaperPreviewAspectRatio?: number | undefined;
  videoSettings?: FrameSettings | undefined;
  /** Gets a data URL. */
  onImageChange?: (url: string) => void;
  onImageRestore?: (url: string, transform: WallpaperCropTransform | undefined) => void;
  onWallpaperTransformChange?: (transform: WallpaperCropTransform) => void;
}

const TABS = [
  { value: 'color', label: 'Color' },
  { value: 'gradient', label: 'Gradient' },
  { value: 'image', label: 'Image' },
] as const;

const cssOf = (gradient: GradientState): string => reportGradient(gradient).gradientCss.toLowerCase();

/** The gradient being edited. While its tab shows it is reported, at most once in a frame. */
function useEditedGradient(isShown: boolean, props: CustomColorPickerProps) {
  const { initialGradient = DEFAULT_GRADIENT_STATE, gradientIsActive } = props;
  const [gradient, setGradient] = useState(() => normalizeGradientStopIds(initialGradient));
  const inDocument = gradientIsActive ? cssOf(initialGradient) : null;
  const latest = useLatest({ ...props, initialGradient, inDocument });
  const report = useRef<(() => void) | null>(null);
  const reported = useRef(inDocument);
  useEffect(() => {
    report.current = null;
    if (!isShown || cssOf(gradient) === latest.current.inDocument) return;
    report.current = () => {
      report.current = null;
      reported.current = cssOf(gradient);
      latest.current.onGradientChange?.(reportGradient(gradient));
    };
    const frame = requestAnimationFrame(report.current);
    return () => cancelAnimationFrame(frame);
  }, [isShown, gradient, latest]);
  useEffect(() => {
    if (inDocument === null || inDocument === reported.current) return;
    // Undo has changed the document. The next edit would bring back what was undone.
    reported.current = inDocument;
    setGradient(normalizeGradientStopIds(latest.current.initialGradient));
  }, [inDocument, latest]);
  // The picker may close before that frame comes.
  useEffect(() => () => report.current?.(), []);
  return [gradient, setGradient] as const;
}

/** The floating picker of every colour field. It keeps the state of its controls only: the owner writes the document. */
export function CustomColorPicker(props: CustomColorPickerProps) {
  const { title = 'Custom Wallpaper', variant = 'default', wallpaperUploadUrl, retainedWallpaper } = props;
  const isColorOnly = variant === 'color-only';
  const image = wallpaperUploadUrl
    ? { url: wallpaperUploadUrl, transform: props.wallpaperTransform }
    : retainedWallpaper;
  const [chosenTab, setChosenTab] = useState<PickerTab>(props.initialTab ?? (image ? 'image' : 'color'));
  const tab = isColorOnly ? 'color' : chosenTab;
  const [gradient, editGradient] = useEditedGradient(tab === 'gradient', props);
  const { chooseImage, imageChooser } = useImageChooser('data-url', ({ src }) => props.onImageChange?.(src));
  const sheet = useRef<HTMLDivElement>(null);

  const chooseTab = (next: PickerTab) => {
    setChosenTab(next);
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
