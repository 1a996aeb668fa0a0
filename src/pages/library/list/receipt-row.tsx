/*
 * Shows one receipt of the library as a list row with a picture, facts and a menu. Renaming,
 * editing and deleting go through the `receipts` actions of the library context, while copying and
 * revealing work directly on the file path. The row's title field and the rename dialog share one
 * save function, so both ways of renaming end in the same call.
 */
import { memo, useState } from 'react';
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { toLocalAssetUrl, toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { useCopied } from '#shared/sharing/use-copied.ts';
import { formatShareDate, formatShareDurationMs } from '../data/labels';
import { useLibrary } from '../data/library-context';
import { RenameDialog } from '../dialogs/rename-dialog';
import { revealInFinder } from '../reveal-in-finder';
import { LibraryListRow, menuItem, type RowPlace } from './library-list-row';

/**
 * An empty thumbnail path is returned as it is, so null stays null and no URL is built from it.
 */
export const pictureUrlOf = ({ thumbnailPath, thumbnailRevision }: DashboardReceipt) =>
  thumbnailPath && toLocalAssetUrl(toLocalFileUrl(thumbnailPath), thumbnailRevision);

/**
 * `memo` compares the props by identity, so an unchanged row skips rendering only while its parent
 * passes the same `receipt` object and equal place props.
 */
export const ReceiptRow = memo(function ReceiptRow({ receipt, ...place }: RowPlace & { receipt: DashboardReceipt }) {
  const { receipts } = useLibrary();
  // The duration becomes a fact only for a recording whose `durationMs` is a number. A length of 0
  // passes that check, while a missing one leaves `false` in the list of facts.
  const { title, filePath, kind, durationMs } = receipt;
  const [isRenaming, setRenaming] = useState(false);
  const { isCopied, copy } = useCopied();
  const rename = (newTitle: string) => receipts.rename(receipt, newTitle);
  return (
    <>
      <LibraryListRow
        place={place}
        title={{ value: title, onSave: rename }}
        thumbnail={{ src: pictureUrlOf(receipt), kind }}
        facts={[
          formatShareDate(receipt.createdAtIso),
          'Local',
          kind === 'recording' && typeof durationMs === 'number' && formatShareDurationMs(durationMs),
        ]}
        menu={{
          before: [
            menuItem(true, isCopied ? 'Copied!' : 'Copy', () =>
              copy(getPageBridge().dashboardCopyFileToClipboard(filePath)),
            ),
            menuItem(true, 'Edit', () => void receipts.edit(receipt)),
            menuItem(true, 'Show in Finder', () => revealInFinder(filePath)),
          ],
          rename: menuItem(true, 'Rename', () => setRenaming(true)),
          after: [[menuItem(true, 'Delete locally', () => void receipts.confirmAndRemove(receipt), true)]],
        }}
      />
      {isRenaming && (
        <RenameDialog dialogTitle="Rename" initialTitle={title} onSubmit={rename} onClose={() => setRenaming(false)} />
      )}
    </>
  );
});
