/*
 * Connects the share controller's store to the Share button and the popover below it. The tracked
 * job in the store decides the content: without one the form is shown, with one its progress, link
 * or error. Form input and submission go back to the controller, whose store updates render this
 * component again. Local state covers only whether the popover is open and which link action
 * awaits confirmation. While open, the popover also keeps the main process informed of the job on
 * screen.
 */
import { Popover } from '@base-ui/react/popover';
import { TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { isActiveShareJob } from '#page-services/account/share-jobs';
import { getPageBridge } from '#page-services/page-bridge';
import { useStore } from '#page-services/store';
import { ModalShell } from '#ui-kit/dialogs/modal-shell.tsx';
import { useTriggerFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { LibraryActionMenu } from '#ui-kit/menus/library-action-menu.tsx';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import sheetStyles from '../ui/export-settings-popover.module.css';
import { LinkActionDialog } from './link-action-dialog';
import {
  getLinkCommentsMode,
  getTrackedJob,
  getUpdatedLink,
  type LinkAction,
  type ShareController,
} from './share-controller';
import { ShareForm } from './share-form';
import { ShareJobResultView } from './share-job-result-view';
import styles from './share-popover.module.css';

interface SharePopoverProps {
  controller: ShareController;
  projectName: string;
  disabled: boolean;
}

/** Returns the Export button. The share popover opens below it, like the export settings. */
const findExportTrigger = () => document.querySelector('[data-export-trigger]');

/** The Share button of the top bar, with the form, the progress or the link below it. */
export function SharePopover({ controller, projectName, disabled }: SharePopoverProps) {
  // The value that `connect` returns serves as the effect's cleanup, so it is used on unmount or
  // when another controller is passed in.
  useEffect(() => controller.connect(), [controller]);
  const state = useStore(controller.store, (whole) => whole);
  const [isOpen, setOpen] = useState(false);
  const { trigger, finalFocus } = useTriggerFocusReturn();
  const [linkAction, setLinkAction] = useState<LinkAction | null>(null);
  const job = getTrackedJob(state);
  const updatedLink = getUpdatedLink(state);
  // Reduced to a plain id so that the effect below reruns when the job changes, and not on each
  // progress snapshot of the same job.
  const jobId = job?.jobId ?? null;
  useEffect(() => {
    // Tells the main process which job is visible. If any other job fails, the main process shows a notification.
    getPageBridge().tellShownShareJob(isOpen ? jobId : null);
    // Runs before each rerun and on unmount. Switching from one job to another reports null in
    // between, and unmounting an open popover doesn't leave its job marked as visible, which would
    // hold back the failure notification.
    return () => getPageBridge().tellShownShareJob(null);
  }, [isOpen, jobId]);
  // Non-null only for a job in the ready stage. Both the link menu and the confirmation dialog
  // depend on it, so neither is rendered for a job that is running or has failed.
  const liveShareId = job?.stage === 'ready' ? job.shareId : null;
  // A tracked job keeps the button usable even when publishing is unavailable, so that its link,
  // progress or error can still be reached. The `disabled` prop applies in either case.
  const isUnavailable = !job && !state.isPublishingAvailable;

  // Closes the dialog and the popover only after the controller has reported success with null. An
  // error leaves both open and is returned to the dialog through `onConfirm`.
  async function endLink(action: LinkAction, shareId: string): Promise<string | null> {
    const error = await controller.endLink(action, shareId);
    if (error === null) {
      setLinkAction(null);
      setOpen(false);
    }
    return error;
  }

  // Falsy unless the job has a live link. The menu takes the place of the close handler: `onClose`
  // below is passed only when there is no menu. Update goes straight to the controller, while
  // Disable and Delete only set `linkAction`, which opens the confirmation dialog.
  const linkMenu = job && liveShareId && (
    <span className={styles.linkMenu}>
      <LibraryActionMenu
        triggerAppearance="compact-horizontal"
        items={[
          { key: 'update', label: 'Update', onSelect: controller.prepareUpdate },
          { key: 'disable', label: 'Disable', destructive: true, onSelect: () => setLinkAction('disable') },
          { key: 'delete', label: 'Delete', destructive: true, onSelect: () => setLinkAction('delete') },
        ]}
      />
    </span>
  );
  // The cancelling text needs a job that is still active. Once the job has ended, the heading
  // returns to the general title, with a warning icon if it failed.
  const heading = (
    <span className={styles.heading}>
      {job?.stage === 'failed' && <TriangleAlert size={14} className={styles.warning} />}
      {job && isActiveShareJob(job) ? (job.isCancelling ? 'Cancelling...' : 'Sharing...') : 'Share video'}
    </span>
  );

  // The popup is anchored to the Export button instead of its own trigger. The result view is
  // keyed by job id, so a new job mounts it again and resets its memory of a finished progress
  // bar. Without the key, a second share would skip the end of its animation.
  return (
    <Popover.Root
      open={isOpen}
      // While the confirmation dialog is open, the popover must not handle Escape, or the dialog wouldn't receive the
      // key.
      onOpenChange={(open, { cancel }) => (linkAction === null ? setOpen(open) : cancel())}
    >
      <Tooltip text={isUnavailable && 'New publishing is temporarily unavailable'}>
        <Popover.Trigger ref={trigger} className={styles.button} disabled={disabled || isUnavailable}>
          Share
        </Popover.Trigger>
      </Tooltip>
      <Popover.Portal>
        <Popover.Positioner anchor={findExportTrigger} align="end" sideOffset={8} style={{ zIndex: stacking.appMenu }}>
          <Popover.Popup className={sheetStyles.popup} aria-label="Share video" finalFocus={finalFocus}>
            <ModalShell
              className={sheetStyles.sheet}
              title={heading}
              action={linkMenu}
              closeLabel="Close share panel"
              onClose={linkMenu ? undefined : () => setOpen(false)}
            >
              {job ? (
                <ShareJobResultView key={job.jobId} job={job} onStartOver={controller.startOver} />
              ) : (
                <ShareForm
                  // An update keeps the title of the existing link, which its viewers know.
                  defaultTitle={updatedLink?.title ?? projectName}
                  defaultCommentsMode={getLinkCommentsMode(state)}
                  draft={state.draft}
                  onChange={controller.changeDraft}
                  linkVisibility={updatedLink?.visibility}
                  submitting={state.submitting}
                  error={state.error}
                  onSubmit={controller.submit}
                />
              )}
            </ModalShell>
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
      {linkAction && liveShareId && (
        <LinkActionDialog
          action={linkAction}
          onConfirm={() => endLink(linkAction, liveShareId)}
          onCancel={() => setLinkAction(null)}
        />
      )}
    </Popover.Root>
  );
}
