/*
 * Keeps the latest screenshot announced by the bridge and shows its card, or nothing before the
 * first one and after a reset.
 */
import { useEffect, useState } from 'react';
import type { CapturePreviewPayload } from '#contracts/capture/screenshot';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { useWindowShown } from '#page-services/window/window-shown';
import { PreviewCard } from './preview-card';

/** Page that shows a card for each new screenshot. */
export function CapturePreview() {
  const [preview, setPreview] = useState<CapturePreviewPayload | null>(null);
  const isWindowShown = useWindowShown();

  useEffect(() => {
    // Without a bridge no screenshot can arrive, so the page stays empty.
    if (!hasPageBridge()) return;
    const bridge = getPageBridge();
    const subscriptions = [
      bridge.onCapturePreviewShow(setPreview),
      bridge.onCapturePreviewReset(() => setPreview(null)),
    ];
    // Follows the subscriptions, so that a screenshot sent in reply isn't missed.
    bridge.capturePreviewRendererReady();
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);

  // The key remounts the card for each new token, which resets its exit, drag and retries.
  return preview && <PreviewCard key={preview.token} preview={preview} isWindowShown={isWindowShown} />;
}
