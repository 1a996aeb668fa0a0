/*
 * Offers Cancel and Delete for the checked rows and runs the bulk deletion after a confirmation.
 * Delete stores the current entries in state, which opens the dialog, and closing the dialog
 * clears them again. The dialog stands outside the check for checked rows, so it stays mounted
 * when `entries` becomes empty during the deletion.
 */
import { useState } from 'react';
import { Button } from '#ui-kit/buttons/button.tsx';
import type { BulkDeleteResult } from '../data/library';
import { useLibrary } from '../data/library-context';
import type { LibraryEntry } from '../data/library-items';
import { DestructiveDialog } from '../dialogs/destructive-dialog';

/**
 * Needs at least one failure, or the reason would be undefined. With 3 deleted and 2 failed for
 * the same reason "Offline", the text is "Deleted 3 item(s). 2 couldn't be deleted: Offline".
 */
function describeFailures({ deletedKeys, failed }: BulkDeleteResult): string {
  // The Set merges equal messages, so `others` is empty exactly when all failures share one
  // reason.
  const [message, ...others] = new Set(failed.map(({ message }) => message));
  const reason = others.length === 0 ? message : "Some items couldn't be deleted.";
  return deletedKeys.length > 0
    ? `Deleted ${deletedKeys.length} item(s). ${failed.length} couldn't be deleted: ${reason}`
    : `Couldn't delete ${failed.length} item(s): ${reason}`;
}

/** Actions for the checked rows. */
export function SelectionActions({ entries, onCancel }: { entries: readonly LibraryEntry[]; onCancel: () => void }) {
  const { bulkDelete } = useLibrary();
  /** Rows to delete. A copy, because `entries` becomes shorter during the deletion. */
  const [entriesToDelete, setEntriesToDelete] = useState<readonly LibraryEntry[] | null>(null);

  async function confirmBulkDelete(chosen: readonly LibraryEntry[]) {
    // Failures come back inside the result and are told in an alert, so the dialog receives ok
    // even after a partial deletion.
    const result = await bulkDelete(chosen);
    if (result.failed.length > 0) alert(describeFailures(result));
    return { ok: true } as const;
  }

  return (
    <>
      {entries.length > 0 && (
        <>
          <span>{entries.length} selected</span>
          <Button tone="secondary" onClick={onCancel}>
            Cancel
          </Button>
          <Button tone="destructive" onClick={() => setEntriesToDelete(entries)}>
            Delete
          </Button>
        </>
      )}
      {entriesToDelete && (
        <DestructiveDialog
          title={`Delete ${entriesToDelete.length} item${entriesToDelete.length === 1 ? '' : 's'}?`}
          description="Local files are removed from disk and shared links stop working immediately. This can't be undone."
          onConfirm={() => confirmBulkDelete(entriesToDelete)}
          onClose={() => setEntriesToDelete(null)}
        />
      )}
    </>
  );
}
