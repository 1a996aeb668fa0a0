/*
 * Shows the size of two media caches, each in a settings row with a button to clear it. A row asks
 * the bridge for its figures, shows a placeholder until it has them and replaces them after
 * clearing. `ClearButton` handles the busy state and failures for both, while the `clear` function
 * it receives does the work and updates the row.
 */
import { useState } from 'react';
import type { DerivedMediaCacheInfo } from '#contracts/editing/derived-media';
import type { ShareThumbnailCacheInfo } from '#contracts/sharing/share-library';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import { Button } from '#ui-kit/buttons/button.tsx';
import { SettingsRow } from './settings-rows';
import { useAnswer } from './use-answer';

const MIB = 2 ** 20;
const GIB = 2 ** 30;
const CALCULATING = 'Calculating…';

/**
 * Uses two decimals below one GiB and one from there on: 512 MiB reads "0.50 GB" and 1.5 GiB reads
 * "1.5 GB". Active jobs are mentioned only if there are some.
 */
const describeDerivedMedia = ({ bytesUsed, activeJobs }: DerivedMediaCacheInfo) =>
  `${(bytesUsed / GIB).toFixed(bytesUsed >= GIB ? 1 : 2)} GB used${activeJobs > 0 ? ` · ${activeJobs} active` : ''}`;

/**
 * Drops the decimal from 10 MiB on: 2.5 MiB reads "2.5 MB" and 12.3 MiB reads "12 MB".
 */
const describeThumbnails = ({ bytesUsed, fileCount }: ShareThumbnailCacheInfo) =>
  `${(bytesUsed / MIB).toFixed(bytesUsed >= 10 * MIB ? 0 : 1)} MB used · ${fileCount} previews`;

function ClearButton({
  disabled = false,
  clear,
  children,
}: {
  disabled?: boolean;
  clear: () => Promise<void>;
  children: string;
}) {
  const [isClearing, setClearing] = useState(false);
  const run = async () => {
    setClearing(true);
    // Ignores the error if the main process refuses to clear a cache, as while it generates media. The displayed size
    // then stays unchanged.
    await clear().catch(() => {});
    // Also reached after a failure, since the error is caught above, so the button can be used
    // again.
    setClearing(false);
  };
  return (
    <Button tone="secondary" disabled={disabled || isClearing} onClick={run}>
      {isClearing ? 'Clearing…' : children}
    </Button>
  );
}

/**
 * Clearing is disabled while the last known figures report active jobs. The figures are requested
 * again after clearing, because the clearing call is not used as their source.
 */
export function DerivedMediaCacheRow() {
  const [info, setInfo] = useAnswer(offeredBridge().getDerivedMediaCacheInfo);
  const clear = async () => {
    await getPageBridge().clearDerivedMediaCache();
    setInfo(await getPageBridge().getDerivedMediaCacheInfo());
  };
  return (
    <SettingsRow label="Optimized media cache" description={info ? describeDerivedMedia(info) : CALCULATING}>
      <ClearButton disabled={Boolean(info?.activeJobs)} clear={clear}>
        Clear optimized media
      </ClearButton>
    </SettingsRow>
  );
}

/**
 * Here the clearing call itself returns the new figures, so no second request is needed.
 */
export function ShareThumbnailCacheRow() {
  const [info, setInfo] = useAnswer(offeredBridge().getShareThumbnailCacheInfo);
  return (
    <SettingsRow label="Shared previews cache" description={info ? describeThumbnails(info) : CALCULATING}>
      <ClearButton clear={async () => setInfo(await getPageBridge().clearShareThumbnailCache())}>
        Clear cached previews
      </ClearButton>
    </SettingsRow>
  );
}
