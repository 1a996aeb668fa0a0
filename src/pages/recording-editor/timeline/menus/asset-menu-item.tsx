/*
 * Provides the icon and the row button from which the menus for assets and voiceover devices are
 * built. One list of names yields both the type of valid icon names and the table of image paths,
 * so the two can't drift apart.
 */
import type { CSSProperties, ReactNode } from 'react';
import styles from './menus.module.css';

const NEW_ASSET_ICON_NAMES = [
  'text',
  'blur',
  'transition',
  'video-clip',
  'soundtrack',
  'image',
  'microphone',
  'inline-video',
  'inline-zoom',
  'camera',
  'subtitles',
  'inline-audio',
] as const;

export type NewAssetIconName = (typeof NEW_ASSET_ICON_NAMES)[number];

/**
 * Each name needs an image of the same name: 'blur' leads to blur.svg.
 */
const NEW_ASSET_ICON_PATHS = Object.fromEntries(
  NEW_ASSET_ICON_NAMES.map((name) => [name, `/icons/new-assets/${name}.svg`]),
);

interface NewAssetIconProps {
  name: NewAssetIconName;
  size?: number;
  opacity?: number;
  style?: CSSProperties;
}

export function NewAssetIcon({ name, size = 20, opacity, style }: NewAssetIconProps) {
  const source = NEW_ASSET_ICON_PATHS[name];
  // The style is spread last, so an opacity in it wins over the opacity prop.
  return <img src={source} alt="" width={size} height={size} draggable={false} style={{ opacity, ...style }} />;
}

interface AssetMenuItemProps {
  icon: ReactNode;
  label: string;
  onClick?: (() => void) | undefined;
  disabled?: boolean;
  /**
   * Applies only while the row is enabled. A disabled row leaves its look to the style sheet.
   */
  opacity?: number;
  /** Whether this row is the selected one of several choices. */
  isChosen?: boolean;
  /** Content after the label. */
  children?: ReactNode;
}

export function AssetMenuItem({ icon, label, onClick, disabled, opacity, isChosen, children }: AssetMenuItemProps) {
  return (
    <button
      type="button"
      className={styles.assetItem}
      style={disabled ? undefined : { opacity }}
      disabled={disabled}
      aria-pressed={isChosen}
      onClick={() => onClick?.()}
    >
      <span className={styles.assetIcon}>{icon}</span>
      <span className={styles.assetLabel}>{label}</span>
      {children}
    </button>
  );
}
