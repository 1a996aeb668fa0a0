/*
 * Shows the current background or colour as a button with a swatch and a caption. A click hands
 * the button's rectangle to the caller, which can place a picker beside it. The optional trailing
 * button is a sibling of the main one, because HTML doesn't allow a button inside a button, and so
 * its clicks don't open the picker.
 */
import { clsx } from 'clsx';
import { X } from 'lucide-react';
import type { WallpaperCropTransform } from '#contracts/project/background-settings';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import styles from './color.module.css';

/**
 * What the button displays. `color` is required even when an image or a gradient is set, since
 * these take precedence over it.
 */
export interface ColorSnapshot {
  color: string;
  wallpaperUploadUrl?: string | undefined;
  wallpaperTransform?: WallpaperCropTransform | undefined;
  gradientCss?: string | undefined;
}

export interface CustomColorButtonProps {
  /**
   * Null or undefined means that nothing is chosen: the swatch shows a checkerboard and the
   * caption asks for a choice.
   */
  snapshot: ColorSnapshot | null | undefined;
  /**
   * Gets the rectangle in viewport coordinates, measured at the moment of the click. It doesn't
   * follow later scrolling or layout changes.
   */
  onOpen: (anchorRect: DOMRect) => void;
  /** Button with a cross that replaces the "Edit" badge. */
  trailingAction?: { ariaLabel: string; onClick: () => void } | undefined;
  /** Accessible name of the colour, read before its value. */
  name?: string | undefined;
}

/**
 * An image wins over a gradient, and a gradient over a colour. The result is also part of the
 * accessible name: a button named "Fill" with the colour #ff0000 is read as "Fill: #FF0000".
 */
function captionOf(snapshot: ColorSnapshot | null | undefined): string {
  if (!snapshot) return 'Select...';
  if (snapshot.wallpaperUploadUrl) return 'Custom Image';
  return snapshot.gradientCss ? 'Custom Gradient' : snapshot.color.toUpperCase();
}

/** Button that shows the current colour, gradient or image. The caller opens the picker. */
export function CustomColorButton({ snapshot, onOpen, trailingAction, name }: CustomColorButtonProps) {
  const caption = captionOf(snapshot);
  return (
    <div className={styles.colorButton}>
      <button
        type="button"
        className={styles.opener}
        aria-label={name && `${name}: ${caption}`}
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => onOpen(currentTarget.getBoundingClientRect())}
      >
        {snapshot?.wallpaperUploadUrl ? (
          <img className={styles.swatch} src={snapshot.wallpaperUploadUrl} alt="" />
        ) : (
          <span
            className={clsx(styles.swatch, !snapshot && styles.checkered)}
            style={{ background: snapshot?.gradientCss ?? snapshot?.color }}
          />
        )}
        <span className={styles.caption} data-empty={snapshot ? undefined : ''}>
          {caption}
        </span>
        {!trailingAction && <span className={styles.badge}>Edit</span>}
      </button>
      {trailingAction && (
        <IconButton
          title={trailingAction.ariaLabel}
          className={styles.trailing}
          size={24}
          radius={6}
          chromeOpacity={0.6}
          onClick={() => trailingAction.onClick()}
        >
          <X size={14} />
        </IconButton>
      )}
    </div>
  );
}
