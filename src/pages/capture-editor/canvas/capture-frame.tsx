import { type ReactNode, useState } from 'react';
import type { Size } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { CanvasCropOverlay, CaptureCropOverlay } from '../crop/crop-overlays';
import { type CaptureCanvasMetrics, showsBackground } from '../geometry/canvas-metrics';
import { CaptureLayerHost } from '../layers/capture-layer-host';
import styles from './capture-canvas.module.css';
import { FrameBackground, WallpaperPanHalo } from './frame-background';
import { FramedScreenshot } from './framed-screenshot';

interface CaptureFrameProps {
  editor: CaptureEditorHandle;
  url: string;
  pngSize: Size;
  metrics: CaptureCanvasMetrics;
  /** Part of the canvas that the canvas crop keeps, in page pixels. Null shows the whole canvas. */
  kept: { x: number; y: number; width: number; height: number } | null;
  /** Elements drawn above the layers, such as the input layer of a tool. */
  children: ReactNode;
}

/** The canvas as it will be exported: background, framed screenshot and layers, cut by the canvas crop. */
export function CaptureFrame({ editor, url, pngSize, metrics, kept, children }: CaptureFrameProps) {
  const settings = useStore(editor.store, ({ data }) => data.settings);
  const cropMode = useStore(editor.view, (view) => view.cropMode);
  const [image, setImage] = useState<HTMLImageElement | null>(null);
  const size = { width: metrics.width, height: metrics.height };
  const shown = kept ?? { x: 0, y: 0, ...size };
  return (
    <div
      className={styles.window}
      data-capture-window
      data-cropped={kept ? '' : undefined}
      style={{ width: shown.width, height: shown.height }}
    >
      <div className={styles.frame} data-capture-frame style={{ left: -shown.x, top: -shown.y, ...size }}>
        <WallpaperPanHalo background={settings.background} />
        <div className={styles.picture}>
          <FrameBackground background={settings.background} isShown={showsBackground(settings, metrics)} {...size} />
          <FramedScreenshot url={url} pngSize={pngSize} video={settings.video} metrics={metrics} onLoad={setImage} />
        </div>
        <CaptureLayerHost editor={editor} metrics={metrics} url={url} />
        {cropMode === 'screenshot' && <CaptureCropOverlay editor={editor} metrics={metrics} image={image} />}
        {cropMode === 'canvas' && <CanvasCropOverlay editor={editor} metrics={metrics} image={image} />}
        {children}
      </div>
    </div>
  );
}
