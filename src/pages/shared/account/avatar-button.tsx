/*
 * Shows the account's picture, or the initials without one, as a button that replaces it, with a
 * second button to remove it. Both actions go through the page bridge and call `onChange` only
 * after success, since the parent owns the picture. A refused picture opens an error dialog, while
 * a failed removal leaves everything as it was.
 */
import { Camera, X } from 'lucide-react';
import { useState } from 'react';
import { getPageBridge } from '#page-services/page-bridge';
import { InfoDialog } from '#ui-kit/dialogs/info-dialog.tsx';
import styles from './account-panel.module.css';

interface AvatarButtonProps {
  dataUrl: string | null;
  initials: string;
  disabled: boolean;
  onChange: (dataUrl: string | null) => void;
  dialogContainer: HTMLElement | null;
}

export function AvatarButton({ dataUrl, initials, disabled, onChange, dialogContainer }: AvatarButtonProps) {
  const [error, setError] = useState<string | null>(null);

  async function choose(): Promise<void> {
    const result = await getPageBridge()
      .authSetAvatar()
      .catch(() => null);
    // A rejected call arrives as null and ends silently, as does a refusal without a `message`
    // property. An empty message needs the default text, because the dialog appears only for a
    // non-empty `error`.
    if (result?.ok) onChange(result.avatarDataUrl);
    else if (result && 'message' in result) setError(result.message || 'Could not set that image as your avatar.');
  }
  const remove = () =>
    getPageBridge()
      .authClearAvatar()
      .then(
        () => onChange(null),
        () => {},
      );

  return (
    <div className={styles.avatarPlace}>
      <button type="button" className={styles.avatar} aria-label="Change photo" disabled={disabled} onClick={choose}>
        {dataUrl ? <img src={dataUrl} alt="" draggable={false} /> : initials}
        <span className={styles.camera}>
          <Camera size={18} />
        </span>
      </button>
      {dataUrl && (
        <button type="button" className={styles.remove} aria-label="Remove photo" onClick={remove}>
          <X size={11} />
        </button>
      )}
      {error && (
        <InfoDialog
          title="Couldn't update your avatar"
          description={error}
          container={dialogContainer}
          onClose={() => setError(null)}
        />
      )}
    </div>
  );
}
