import './capture-preview-page.css';
import { useEffect, useState } from 'react';
import type { CapturePreviewPayload } from '#contracts/screenshot';
import { getPageBridge } from '#page-services/page-bridge';
import { showPage } from '#ui-kit/show-page';

function CapturePreviewPage() {
  const [preview, setPreview] = useState<CapturePreviewPayload | null>(null);

  useEffect(() => {
    const bridge = getPageBridge();
    const subscriptions = [
      bridge.onCapturePreviewShow(setPreview),
      bridge.onCapturePreviewReset(() => setPreview(null)),
    ];
    bridge.capturePreviewRendererReady();
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);

  if (!preview) return null;
  const { token } = preview;
  return (
    <img
      key={token}
      className="card"
      alt="Screenshot preview"
      src={`lumarek-thumb://preview?token=${token}`}
      draggable={false}
      onLoad={() => getPageBridge().capturePreviewReady({ token })}
    />
  );
}

showPage(<CapturePreviewPage />);
