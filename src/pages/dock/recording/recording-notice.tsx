import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { RecordingNotice as Notice } from '../dock-state';

/** Tells what has happened to a recording, with what can be done about it. */
export function RecordingNotice({ notice, onClose }: { notice: Notice; onClose: () => void }) {
  const { title, message, actions = [] } = notice;
  return (
    <AppDialog
      title={title}
      description={message}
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
