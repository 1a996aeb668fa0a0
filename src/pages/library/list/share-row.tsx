/*
 * Shows a share, or the job that is to produce one, as a list row with a menu and the dialogs that
 * belong to it. `libraryItemActions` decides from share and job which menu entries and title edits
 * are possible. Some entries act at once, while the others store a dialog name in state, and
 * `ShareDialog` turns that name into the dialog and its call on `shares`. Every dialog needs a
 * share, so a row with nothing but a job opens none.
 */
import { GlobeIcon, LockIcon, XIcon } from 'lucide-react';
import { memo, useState } from 'react';
import type { ShareSummary } from '#contracts/sharing/share-library';
import { copyTextToClipboard } from '#page-services/window/copy-text-to-clipboard';
import { openShareInBrowser } from '#page-services/window/external-links';
import { useCopied } from '#shared/sharing/use-copied.ts';
import { formatShareDate, formatShareDurationMs } from '../data/labels';
import { useLibrary } from '../data/library-context';
import { type LibraryItem, libraryItemActions, titleOf, unpublishedLabel } from '../data/library-items';
import { DestructiveDialog } from '../dialogs/destructive-dialog';
import { ManageAccessDialog } from '../dialogs/manage-access-dialog';
import { RenameDialog } from '../dialogs/rename-dialog';
import { EXPIRY_TEXTS, ShareExpiryDialog } from '../dialogs/share-expiry-dialog';
import { useNearViewport } from '../frame/use-near-viewport';
import { LibraryListRow, menuItem, type RowPlace } from './library-list-row';
import { useShareThumbnail } from './use-share-thumbnail';

/**
 * These names belong to the dialogs and differ in part from the calls behind them: 'disable' ends
 * in `shares.revoke` and 'delete' in `shares.remove`.
 */
type ShareDialogName = 'access' | 'rename' | 'renew' | 'restore' | 'disable' | 'delete';

/**
 * Closing is left to the row, which holds the name of the open dialog. The dialogs get the promise
 * of the library call from their callbacks and can wait for it.
 */
function ShareDialog({ name, share, onClose }: { name: ShareDialogName; share: ShareSummary; onClose: () => void }) {
  const { shares } = useLibrary();
  switch (name) {
    case 'access':
      return <ManageAccessDialog share={share} onClose={onClose} />;
    case 'rename':
      return (
        <RenameDialog
          initialTitle={share.title}
          onSubmit={(title) => shares.rename(share.id, title)}
          onClose={onClose}
        />
      );
    case 'renew':
    // Both names serve three purposes: dialog name, `mode` of the expiry dialog and method name on
    // `shares`. With 'renew' and 7 days chosen, the lookup calls `shares.renew(share.id, 7)`, so
    // renaming one of them means changing all three places.
    case 'restore':
      return <ShareExpiryDialog mode={name} onSubmit={(days) => shares[name](share.id, days)} onClose={onClose} />;
    case 'disable':
      return (
        <DestructiveDialog
          title="Disable this share?"
          description="Viewers immediately lose access. You can restore it within 7 days."
          confirmLabel="Disable"
          busyLabel="Disabling…"
          onConfirm={() => shares.revoke(share.id)}
          onClose={onClose}
        />
      );
    case 'delete':
      return (
        <DestructiveDialog
          title="Delete this share permanently?"
          description="The link stops working immediately. Video, comments, and access data cleanup is queued and will finish in the background."
          onConfirm={() => shares.remove(share.id)}
          onClose={onClose}
        />
      );
  }
}

function AccessFact({ share: { state, visibility } }: { share: ShareSummary }) {
  const access = visibility === 'private' ? ([LockIcon, 'Private'] as const) : ([GlobeIcon, 'Public'] as const);
  // The revoked state outranks the visibility: a private share that is revoked shows "Disabled"
  // with the cross, not "Private" with the lock.
  const [Icon, label] = state === 'revoked' ? [XIcon, 'Disabled'] : access;
  return (
    <>
      <Icon size={13} strokeWidth={1.2} />
      {label}
    </>
  );
}

/**
 * Both `share` and `job` can be missing, so each use below either checks for them or depends on a
 * flag from `actions`.
 */
export const ShareRow = memo(function ShareRow({ share, job, ...place }: RowPlace & Omit<LibraryItem, 'key'>) {
  const { shares } = useLibrary();
  const [dialog, setDialog] = useState<ShareDialogName | null>(null);
  const { isCopied, copy } = useCopied();
  const { ref, isNear } = useNearViewport();
  // The thumbnail is requested while the row is near the viewport. `ref` has to reach the
  // thumbnail element below, because that is the element being observed.
  const src = useShareThumbnail(share, isNear);
  const actions = libraryItemActions({ share, job });
  // Holds the name of the fitting expiry dialog, or an empty value if the expiry can't be changed.
  // The same value picks the menu text from `EXPIRY_TEXTS` and opens the dialog.
  const { canChangeExpiry } = actions;
  // Returns a handler instead of opening the dialog, so it can be called while the menu is being
  // built.
  const createDialogOpener = (name: ShareDialogName) => () => setDialog(name);
  // The second fact is the first that applies: the label of an unpublished item, then the access
  // of the share, then "Local". The date falls back from the share to the job and at last to an
  // empty string.
  return (
    <>
      <LibraryListRow
        place={place}
        title={{
          value: titleOf({ share, job }),
          editable: actions.canRename,
          // The assertion relies on `canRename` being set only when there is a share. The menu
          // entries for copying and opening depend on their flags in the same way, and Retry and
          // Cancel need a job behind theirs.
          onSave: (title) => shares.rename(share!.id, title),
        }}
        thumbnail={{ src, ref, kind: 'recording', tightCrop: true }}
        facts={[
          formatShareDate(share?.createdAt ?? job?.updatedAt ?? ''),
          unpublishedLabel({ share, job }) ?? (share ? <AccessFact key="access" share={share} /> : 'Local'),
          share && formatShareDurationMs(share.durationMs),
        ]}
        menu={{
          before: [
            menuItem(actions.canCopy, isCopied ? 'Copied!' : 'Copy link', () =>
              copy(copyTextToClipboard(share!.publicUrl)),
            ),
            menuItem(actions.canOpen, 'Open in browser', () => openShareInBrowser(share!.publicUrl)),
            menuItem(share && share.state !== 'deleted', 'Manage access', createDialogOpener('access')),
          ],
          rename: menuItem(actions.canRename, 'Rename', createDialogOpener('rename')),
          after: [
            [
              canChangeExpiry
                ? menuItem(true, EXPIRY_TEXTS[canChangeExpiry].title, createDialogOpener(canChangeExpiry))
                : null,
            ],
            [
              menuItem(actions.canRetry, 'Retry', () => shares.retryJob(job!.jobId)),
              menuItem(actions.canCancel, 'Cancel', () => shares.cancelJob(job!.jobId), true),
            ],
            [
              menuItem(actions.canRevoke, 'Disable', createDialogOpener('disable')),
              menuItem(actions.canPermanentDelete, 'Delete', createDialogOpener('delete'), true),
            ],
          ],
        }}
      />
      {dialog && share && <ShareDialog name={dialog} share={share} onClose={() => setDialog(null)} />}
    </>
  );
});
