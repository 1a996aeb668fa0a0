import './capture-editor-page.css';
import { useEffect, useState } from 'react';
import type { Size } from '#contracts/base/geometry';
import type { CaptureEditorLaunchData } from '#contracts/editing/editor-launch';
import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { toLocalAssetUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { EditorShell } from '#ui-kit/layout/editor-shell.tsx';
import { EmptyPage } from '#ui-kit/layout/empty-page.tsx';
import { FactsList } from '#ui-kit/layout/facts-list.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';

const describeSize = (size: Size | null | undefined, unit: string) => size && `${size.width} × ${size.height} ${unit}`;

const captureModes = { 'full-screen': 'The whole screen', window: 'A window', area: 'An area' };

function describeCapture(data: CaptureEditorLaunchData) {
  const { pngPath, pngDimensions, captureTimestamp, captureMode, displayDimensions, manifest } = data;
  return {
    File: pngPath,
    Taken: captureTimestamp && new Date(captureTimestamp).toLocaleString(),
    Shows: captureMode && captureModes[captureMode],
    Size: describeSize(pngDimensions, 'pixels'),
    'Size on the screen': describeSize(displayDimensions, 'points'),
    Edits: manifest && 'Saved earlier',
  };
}

function CaptureEditorPage() {
  const [data, setData] = useState<CaptureEditorLaunchData | null>(null);

  useEffect(() => {
    const bridge = getPageBridge();
    void bridge.consumePendingCaptureData().then(setData);
    const subscriptions = [bridge.onEditorCloseRequest(() => true), bridge.onCaptureEditorFlushRequest(() => {})];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);

  if (!data) return <EmptyPage title="Capture Editor" />;
  return (
    <EditorShell
      canvas={<img className="capture" src={toLocalAssetUrl(data.pngPath)} alt="The opened screenshot" />}
      rightSidebar={<FactsList facts={describeCapture(data)} />}
    />
  );
}

initializeShareTokenRefreshBridge();
showPage(<CaptureEditorPage />);
