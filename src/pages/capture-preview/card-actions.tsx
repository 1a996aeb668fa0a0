/*
 * Renders the card's buttons and ties each to a bridge call and an exit. Edit and Delete start the
 * exit at once and hand their call to `leave`, which makes it when the animation is over. Copy
 * works the other way round: it calls the bridge first and leaves only on success, so that a
 * failure can be shown on the button and tried again. Close is left to the card, which shares it
 * with the timeout and the swipe.
 */
import { clsx } from 'clsx';
import { Image, Trash2, X } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import type { CapturePreviewPayload } from '#contracts/capture/screenshot';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import { CaptureCopyIcon } from '#ui-kit/icons/copy-icons.tsx';
import styles from './card-actions.module.css';
import type { LeaveCard } from './use-card-exit';

/** A button on a screenshot's card. Pressing it doesn't start to drag the card. */
const CardButton = ({ className, ...rest }: ComponentProps<'button'>) => (
  <button
    type="button"
    className={clsx(styles.button, className)}
    onPointerDown={(event) => event.stopPropagation()}
    {...rest}
  />
);

interface CardActionsProps {
  preview: CapturePreviewPayload;
  /**
   * Makes all the buttons inert, so that neither clicks nor the keyboard reach them during an
   * exit.
   */
  isLeaving: boolean;
  leave: LeaveCard;
  onClose: () => void;
}

/** Buttons of a screenshot's card. Those that dismiss the card are on the side where it leaves the screen. */
export function CardActions({ preview, isLeaving, leave, onClose }: CardActionsProps) {
  const { token, path, position } = preview;
  const bridge = getPageBridge();
  // Stays set until the next answer, so the button reads as failed while a new attempt runs.
  const [hasCopyFailed, setCopyFailed] = useState(false);

  const copy = async () => {
    const result = await bridge.capturePreviewCopy({ path, token });
    setCopyFailed(!result.ok);
    if (!result.ok) {
      console.error('[capture-preview] copy failed:', result.error || 'Unknown error');
      return;
    }
    trackEvent('capture_copied', { source: 'preview_card' });
    // If another exit began while the copy was running, `leave` ignores this one, and the close
    // isn't sent.
    leave('copy', () => bridge.capturePreviewClose({ token }));
  };

  return (
    <div className={styles.actions} data-position={position} inert={isLeaving}>
      <CardButton className={styles.close} aria-label="Close" onClick={onClose}>
        <X size={16} />
      </CardButton>
      <CardButton
        className={styles.delete}
        aria-label="Delete"
        onClick={() => leave('pop', () => bridge.capturePreviewDelete({ token }))}
      >
        <Trash2 size={16} />
      </CardButton>
      <div className={styles.uses}>
        <CardButton onClick={copy}>
          <CaptureCopyIcon size={16} />
          {hasCopyFailed ? 'Couldn’t copy' : 'Copy'}
        </CardButton>
        <CardButton onClick={() => leave('slide', () => bridge.capturePreviewEdit({ token }))}>
          <Image size={16} />
          Edit
        </CardButton>
      </div>
    </div>
  );
}
