import { clsx } from 'clsx';
import styles from '../color/color.module.css';
import type { ImportedImage } from '../images/import-user-image-file';
import { useImageChooser } from '../images/use-image-chooser';

interface ImageButtonProps {
  src: string | null | undefined;
  /** Called with an image whose object URL the caller must revoke. */
  onImport: ((image: ImportedImage) => void) | undefined;
}

/** Shows the image of a layer and lets the user replace it. */
export function ImageButton({ src, onImport }: ImageButtonProps) {
  const { chooseImage, imageChooser } = useImageChooser('object-url', (image) =>
    onImport ? onImport(image) : image.revoke(),
  );
  return (
    <div className={styles.colorButton}>
      <button type="button" className={styles.opener} onClick={chooseImage}>
        {src ? (
          <img className={styles.swatch} src={src} alt="" />
        ) : (
          <span className={clsx(styles.swatch, styles.checkered)} />
        )}
        <span className={styles.caption}>{src ? 'Change Image...' : 'Upload Image...'}</span>
      </button>
      {imageChooser}
    </div>
  );
}
