/*
 * Chooses between the image and an icon for the kind of item.
 */
import { Film, Image, type LucideIcon } from 'lucide-react';
import { useState } from 'react';
import type { EditorKind } from '#contracts/editing/editor-launch';
import styles from './thumbnail-picture.module.css';

const ICONS: Record<EditorKind, LucideIcon> = { recording: Film, capture: Image };

interface ThumbnailPictureProps {
  src: string | null;
  kind: EditorKind;
  iconSize?: number;
}

/** Shows a thumbnail, or an icon if there is no image or it can't be loaded. */
export function ThumbnailPicture({ src, kind, iconSize = 22 }: ThumbnailPictureProps) {
  // Remembers the address that failed, not just that one did. If "a" fails and `src` becomes "b",
  // the image is tried again without a reset.
  const [brokenSrc, setBrokenSrc] = useState<string | null>(null);
  const Icon = ICONS[kind];
  if (src && src !== brokenSrc) {
    return <img src={src} alt="" loading="lazy" decoding="async" draggable={false} onError={() => setBrokenSrc(src)} />;
  }
  return (
    <span className={styles.placeholder}>
      <Icon size={iconSize} strokeWidth={1.4} />
    </span>
  );
}
