import { useRef } from 'react';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './dock-notice.module.css';
import type { RecordingNotice } from './dock-state';

/**
 * Dialog about a failed recording or screenshot. The focus starts on the text, because the user may be typing in
 * another application and would press a button with the next space.
 */
export function DockNotice({ notice, onClose }: { notice: RecordingNotice; onClose: () => void }) {
  const { title, message, actions = [] } = notice;
  const text = useRef<HTMLSpanElement>(null);
  return (
    <AppDialog
      title={title}
      description={
        <span ref={text} className={styles.text} tabIndex={-1}>
          {message}
        </span>
      }
      initialFocus={text}
      hasBackdrop={false}
      // Prevents closing the dialog with a click outside of it.
      isAlert
      showCloseButton={false}
      zIndex={stacking.recordingError}
      onClose={onClose}
      footer={
        <>
          <AppDialogButton tone={actions.length > 0 ? 'secondary' : 'default'} onClick={onClose}>
            Dismiss
          </AppDialogButton>
          {actions.map(({ label, run }, index) => (
            <AppDialogButton key={label} tone={index === actions.length - 1 ? 'default' : 'secondary'} onClick={run}>
              {label}
            </AppDialogButton>
          ))}
        </>
      }
    />
  );
}
