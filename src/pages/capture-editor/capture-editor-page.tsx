import './capture-editor-page.css';
import { useEffect, useState } from 'react';
import { toLocalAssetUrl } from '#page-services/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { EmptyPage } from '#ui-kit/empty-page';
import { showPage } from '#ui-kit/show-page';

function CaptureEditorPage() {
  const [pngPath, setPngPath] = useState<string>();

  useEffect(() => {
    const bridge = getPageBridge();
    bridge.consumePendingCaptureData().then((data) => data && setPngPath(data.pngPath));
    const subscriptions = [bridge.onEditorCloseRequest(() => true), bridge.onCaptureEditorFlushRequest(() => {})];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);

  if (!pngPath) return <EmptyPage title="Capture editor" />;
  return <img className="capture" src={toLocalAssetUrl(pngPath)} alt="The opened screenshot" />;
}

showPage(<CaptureEditorPage />);
