import { useRef } from 'react';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './dock-notice.module.css';
import type { RecordingNotice } from './dock-state';

/**
 * Tells what has happened to a recording or a screenshot, with what can be done about it. It takes the keyboard from an
 * application in which the person may be typing. So the focus starts on the text: on a button, the next Space would close
 * the notice unread.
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
      // A stray click must not put it away.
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
