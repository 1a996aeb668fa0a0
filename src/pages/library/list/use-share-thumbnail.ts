/*
 * Borrows a share's thumbnail from the shared `thumbnails` store of the library and gives it back
 * when the share, its version or `enabled` changes, or on unmount.
 */
import { useEffect, useState } from 'react';
import type { ShareSummary } from '#contracts/sharing/share-library';
import { useLibrary } from '../data/library-context';

/** Returns the thumbnail of the share's current version, or null while it is loading. */
export function useShareThumbnail(share: ShareSummary | null, enabled = true): string | null {
  const { thumbnails } = useLibrary();
  // A disabled hook or a missing share leaves both ids undefined, so the effect acquires nothing.
  const [shareId, versionId] = enabled && share ? [share.id, share.currentVersionId] : [];
  const [loaded, setLoaded] = useState<{ versionId: string; url: string | null } | null>(null);
  useEffect(() => {
    if (!shareId || !versionId) return;
    // The URL can arrive after the cleanup, and this flag then keeps it out of the state.
    let isWanted = true;
    const { url, release } = thumbnails.acquire(shareId, versionId);
    void url.then((url) => isWanted && setLoaded({ versionId, url }));
    return () => {
      isWanted = false;
      setLoaded(null);
      release();
    };
  }, [thumbnails, shareId, versionId]);
  // Right after a version change the state still holds the old picture for one render, which this
  // comparison hides.
  return loaded && loaded.versionId === versionId ? loaded.url : null;
}
