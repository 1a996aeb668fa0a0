/*
 * Shows the details of the selected list entry. Local files and shares each have a component that
 * turns their data into the props of `Details`, which does the common layout. A share brings its
 * facts along, whereas those of a local file are partly requested from the page bridge and kept in
 * a Map that belongs to the panel, so they survive a change of the selection.
 */
import { useEffect, useReducer, useState } from 'react';
import type { DashboardReceipt, DashboardReceiptMetadata } from '#contracts/library/dashboard';
import { getPageBridge } from '#page-services/page-bridge';
import { copyTextToClipboard } from '#page-services/window/copy-text-to-clipboard';
import { openShareInBrowser } from '#page-services/window/external-links';
import { useCopied } from '#shared/sharing/use-copied.ts';
import { Button } from '#ui-kit/buttons/button.tsx';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { EditableTitle, type EditableTitleProps } from '#ui-kit/fields/editable-title.tsx';
import { CaptureCopyIcon, CaptureCopySuccessIcon } from '#ui-kit/icons/copy-icons.tsx';
import { formatShareDate, formatShareDurationMs, formatShareSizeBytes, shareStateLabel } from '../data/labels';
import { useLibrary } from '../data/library-context';
import {
  type LibraryEntry,
  type LibraryItem,
  libraryItemActions,
  titleOf,
  unpublishedLabel,
} from '../data/library-items';
import { ThumbnailPicture } from '../frame/thumbnail-picture';
import { revealInFinder } from '../reveal-in-finder';
import styles from './library-detail-panel.module.css';
import { pictureUrlOf } from './receipt-row';
import { useShareThumbnail } from './use-share-thumbnail';

const NO_PREVIEW = 'No preview available';

interface DetailsProps {
  src: string | null;
  placeholder?: string;
  title: EditableTitleProps;
  date: string | undefined;
  /**
   * Null hides both buttons. `copy` returns a promise, which is handed to `useCopied` along with
   * the click.
   */
  actions: { openLabel: string; open: () => void; copyLabel: string; copy: () => Promise<unknown> } | null;
  /** Values by their label. Entries without a value aren't shown. */
  facts: Record<string, string | false | undefined>;
}

/**
 * Facts are filtered by truthiness, so callers can write a condition directly into the value:
 * false, undefined and an empty string all drop the row, label included.
 */
function Details({ src, placeholder = NO_PREVIEW, title, date, actions, facts }: DetailsProps) {
  const { isCopied, copy } = useCopied();
  return (
    <>
      {src ? (
        <img key={src} className={styles.preview} src={src} alt={title.value} draggable={false} />
      ) : (
        <div className={styles.emptyBox}>
          <ThumbnailPicture src={null} kind="recording" iconSize={36} />
          <span className={styles.emptyText}>{placeholder}</span>
        </div>
      )}
      <div className={styles.head}>
        <div className={styles.names}>
          <EditableTitle {...title} className={styles.title} />
          {date && <span className={styles.date}>{formatShareDate(date)}</span>}
        </div>
        {actions && (
          <>
            <Button tone="secondary" onClick={actions.open}>
              {actions.openLabel}
            </Button>
            <IconButton
              tone="overlay"
              title={isCopied ? 'Copied' : actions.copyLabel}
              onClick={() => copy(actions.copy())}
            >
              {isCopied ? <CaptureCopySuccessIcon size={18} /> : <CaptureCopyIcon size={18} />}
            </IconButton>
          </>
        )}
      </div>
      <dl className={styles.facts}>
        {Object.entries(facts)
          .filter(([, value]) => value)
          .map(([label, value]) => (
            <div key={label} className={styles.fact}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
      </dl>
    </>
  );
}

/** Metadata by file and revision, because saving a screenshot again may change its size. */
type KnownMetadata = Map<string, DashboardReceiptMetadata>;

function ReceiptDetails({ receipt, known }: { receipt: DashboardReceipt; known: KnownMetadata }) {
  const { receipts } = useLibrary();
  const { filePath, kind, thumbnailRevision } = receipt;
  // A new revision gives a new key, so metadata of the earlier revision is no longer found and the
  // effect below requests it again.
  const key = `${thumbnailRevision} ${filePath}`;
  // The Map is changed in place, which React doesn't notice. Counting up forces the render that
  // shows the new metadata.
  const [, countAnswer] = useReducer((count) => count + 1, 0);
  useEffect(() => {
    // Requests incomplete metadata again, because the system needs some time for a new video.
    const { width, durationMs } = known.get(key) ?? {};
    // A screenshot is complete with a width, a recording also needs a duration. The counter isn't
    // a dependency of the effect, so an incomplete answer is shown but doesn't cause an endless
    // loop of requests. The next request follows when the row is selected again.
    if (width && (kind === 'capture' || durationMs)) return;
    void getPageBridge()
      .dashboardReceiptMetadata(filePath, kind)
      .then((answer) => {
        // A failed answer isn't stored, so selecting the row again repeats the request. A late
        // answer does no harm after the selection has changed, since it is stored under the key of
        // the file it was requested for.
        if (!answer.ok) return;
        known.set(key, answer.metadata);
        countAnswer();
      });
  }, [known, key, filePath, kind]);

  const metadata = known.get(key);
  const isCapture = kind === 'capture';
  // The receipt's own duration wins, and the metadata only fills in when it is missing.
  const durationMs = receipt.durationMs ?? metadata?.durationMs;
  // Until metadata arrives, dimensions, size and format are left out, and the type is shown right
  // away.
  return (
    <Details
      src={pictureUrlOf(receipt)}
      title={{ value: receipt.title, onSave: (title) => receipts.rename(receipt, title) }}
      date={receipt.createdAtIso}
      actions={{
        openLabel: 'Show in Finder',
        open: () => revealInFinder(filePath),
        copyLabel: 'Copy file',
        copy: () => getPageBridge().dashboardCopyFileToClipboard(filePath),
      }}
      facts={{
        Type: isCapture ? 'Screenshot' : 'Recording',
        [isCapture ? 'Dimensions' : 'Resolution']: !!metadata?.width && `${metadata.width} × ${metadata.height}`,
        Duration: !isCapture && !!durationMs && formatShareDurationMs(durationMs),
        Size: metadata && formatShareSizeBytes(metadata.sizeBytes),
        Format: metadata?.format,
      }}
    />
  );
}

/**
 * An item may have no share yet, for example while only its job exists. Actions and facts are then
 * undefined, and the panel shows little more than title and placeholder.
 */
function ShareDetails({ item }: { item: LibraryItem }) {
  const { shares } = useLibrary();
  const { share } = item;
  const { canCancel, canOpen, canRename } = libraryItemActions(item);
  const actions = share && {
    openLabel: 'Open in browser',
    open: () => openShareInBrowser(share.publicUrl),
    copyLabel: 'Copy link',
    copy: () => copyTextToClipboard(share.publicUrl),
  };
  // The label for an unpublished item takes precedence over the state of the share. The expiry
  // date is listed only for a share in the state 'ready', so a revoked one has no such row.
  const facts = share && {
    Status: unpublishedLabel(item) ?? shareStateLabel(share.state),
    Visibility: share.visibility === 'private' ? 'Private' : 'Public',
    Duration: formatShareDurationMs(share.durationMs),
    Size: formatShareSizeBytes(share.sizeBytes),
    Expires: share.state === 'ready' && formatShareDate(share.expiresAt),
  };
  // `useShareThumbnail` is a hook called within the JSX, so this return must not become
  // conditional. `share!` requires that `canRename` is false for items without a share.
  return (
    <Details
      src={useShareThumbnail(share)}
      placeholder={canCancel ? 'Preparing…' : NO_PREVIEW}
      title={{ value: titleOf(item), editable: canRename, onSave: (title) => shares.rename(share!.id, title) }}
      date={share?.createdAt}
      actions={canOpen ? actions : null}
      facts={facts ?? {}}
    />
  );
}

/** Panel with the details of the selected row. Without a row, the panel stays as empty space. */
export function LibraryDetailPanel({ entry }: { entry: LibraryEntry | undefined }) {
  // Created once per mounted panel. The details below are keyed by entry and start anew with each
  // selection, so the Map has to live here. Switching the tab remounts the list view and starts
  // with an empty Map.
  const [knownMetadata] = useState<KnownMetadata>(() => new Map());
  return (
    <aside className={styles.panel} aria-label="Details">
      {entry?.kind === 'receipt' && <ReceiptDetails key={entry.key} receipt={entry.receipt} known={knownMetadata} />}
      {entry?.kind === 'share' && <ShareDetails key={entry.key} item={entry.libraryItem} />}
    </aside>
  );
}
