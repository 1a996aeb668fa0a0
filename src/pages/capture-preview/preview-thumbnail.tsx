/*
 * Loads the thumbnail by its token and asks again after a failure, up to four times in all. A
 * failure removes the image, and the effect brings it back after a delay with the next attempt in
 * its address.
 */
import { useEffect, useState } from 'react';
import type { CapturePreviewPayload } from '#contracts/capture/screenshot';

/**
 * Indexed by the attempt that failed. Attempt 3 finds no entry, which ends the retries.
 */
const RETRY_DELAYS_MS = [80, 180, 360];

interface PreviewThumbnailProps {
  preview: CapturePreviewPayload;
  className: string | undefined;
  onLoad: () => void;
}

/** Thumbnail on a screenshot's card. Without it, the card is black but can still be used. */
export function PreviewThumbnail({ preview: { token, path }, className, onLoad }: PreviewThumbnailProps) {
  const [attempt, setAttempt] = useState(0);
  const [hasFailed, setFailed] = useState(false);
  const retryDelayMs = RETRY_DELAYS_MS[attempt];

  useEffect(() => {
    if (!hasFailed) return;
    if (retryDelayMs === undefined) {
      console.error('[capture-preview] image failed to load after retries:', path);
      return;
    }
    const retry = setTimeout(() => {
      // React applies both changes together, so the image returns with its new address.
      setAttempt((last) => last + 1);
      setFailed(false);
    }, retryDelayMs);
    // Cancels a waiting retry when the card goes.
    return () => clearTimeout(retry);
  }, [hasFailed, retryDelayMs, path]);

  if (hasFailed) return null;
  return (
    <img
      className={className}
      src={`lumarek-thumb://preview?token=${token}&attempt=${attempt}`}
      alt="Screenshot preview"
      draggable={false}
      onLoad={onLoad}
      onError={() => setFailed(true)}
    />
  );
}
