/*
 * Renders one share job from its snapshot and picks a single view in a fixed order: cancelling,
 * progress, link, then failure or cancellation. The order matters because each early return
 * narrows what the later branches can meet. The only state kept here is whether the progress bar
 * has finished, and the progress view reports that through its callback. A job that becomes ready
 * therefore stays on the bar until it has filled, and then the link replaces it.
 */
import { useState } from 'react';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import { isActiveShareJob } from '#page-services/account/share-jobs';
import { copyTextToClipboard } from '#page-services/window/copy-text-to-clipboard';
import { openShareInBrowser } from '#page-services/window/external-links';
import { ExportEstimateRow, ExportTimeIcon } from '#shared/export/export-estimate-info.tsx';
import { shareErrorMessage } from '#shared/sharing/share-messages.ts';
import { useCopied } from '#shared/sharing/use-copied.ts';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { SecondaryButton } from '#ui-kit/buttons/secondary-button.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { CaptureCopyIcon, CaptureCopySuccessIcon } from '#ui-kit/icons/copy-icons.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import styles from './share-job-result-view.module.css';
import { ShareProgressView } from './share-progress-view';

/**
 * The visible text drops the leading http or https scheme to save room, while the tooltip and the
 * clipboard get the full URL. The promise from the clipboard call goes to `copy`, and the icon,
 * title and label all follow `isCopied`.
 */
function ShareLinkCopyField({ publicUrl }: { publicUrl: string }) {
  const { isCopied, copy } = useCopied();
  return (
    <div className={styles.linkField}>
      <span className={styles.link} title={publicUrl}>
        {publicUrl.replace(/^https?:\/\//, '')}
      </span>
      <IconButton
        title={isCopied ? 'Copied' : 'Copy shared link'}
        aria-label={isCopied ? 'Copied shared link' : 'Copy shared link'}
        size={28}
        radius={6}
        onClick={() => copy(copyTextToClipboard(publicUrl))}
      >
        {isCopied ? <CaptureCopySuccessIcon size={18} /> : <CaptureCopyIcon size={18} />}
      </IconButton>
    </div>
  );
}

/** Shows the progress of a share, then its link or error. The link appears after the bar has reached its end. */
export function ShareJobResultView({ job, onStartOver }: { job: ShareJobSnapshot; onStartOver: () => void }) {
  // Starts as true for a job that had already ended when the view mounted, so reopening the
  // popover on a finished share shows the link at once. The initial value is read once per mount,
  // so a different job needs a fresh mount.
  const [isCompletionShown, setCompletionShown] = useState(!isActiveShareJob(job));
  const { stage, publicUrl, error } = job;
  // Comes before the active check, because a job can still be in an active stage while it is being
  // cancelled and would otherwise show the bar.
  if (job.isCancelling) {
    return <p className={styles.reason}>{error?.message ?? 'Waiting for the share service to confirm.'}</p>;
  }
  // The second condition holds back the link of a job that became ready while it was being
  // watched. A failed job doesn't wait and leaves the bar immediately.
  if (isActiveShareJob(job) || (stage === 'ready' && !isCompletionShown)) {
    return <ShareProgressView job={job} onComplete={() => setCompletionShown(true)} />;
  }
  if (stage === 'ready' && publicUrl) {
    return (
      <>
        <FieldGroup className={styles.named} label={job.title} labelTone="subtle">
          <ShareLinkCopyField publicUrl={publicUrl} />
        </FieldGroup>
        <Divider tone="soft" />
        <PrimaryButton onClick={() => openShareInBrowser(publicUrl)}>Open shared video</PrimaryButton>
        <ExportEstimateRow icon={<ExportTimeIcon />} label="Expires in" value={`${job.expiryDays}d`} />
      </>
    );
  }
  // For a failed job, an empty error message falls back to the text for its code.
  return (
    <>
      <div role="alert" className={styles.failure}>
        <p>Something went wrong.</p>
        <p className={styles.reason}>
          {stage === 'failed' && error ? error.message || shareErrorMessage(error.code) : 'Sharing was cancelled.'}
        </p>
      </div>
      <Divider tone="soft" />
      <SecondaryButton onClick={onStartOver}>Start over</SecondaryButton>
    </>
  );
}
