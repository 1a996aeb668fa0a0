import type { CaptureEditorLaunchData } from '#contracts/editing/editor-launch';
import { layoutCaptureFrame, resolveVisibleSource } from '#render-model/screenshot/capture-frame-layout';
import { createCaptureEditorHandle } from '../controller/capture-editor-handle';
import { fitCanvasToStage } from '../geometry/canvas-metrics';

/** Launch data of a new screenshot without a frame. Canvas and screenshot therefore have the same pixels. */
export const sampleLaunch = (changes: Partial<CaptureEditorLaunchData> = {}): CaptureEditorLaunchData => ({
  pngPath: '/Users/ada/Desktop/shot.png',
  pngDimensions: { width: 1000, height: 500 },
  captureTimestamp: 1,
  manifest: null,
  defaultSource: 'area-capture-edit',
  startWithSystemWallpaper: true,
  ...changes,
});

/** Creates an editor without a page, with a canvas that is 1000 pixels wide on the screen. */
export function createMeasuredEditor(launch = sampleLaunch()) {
  const editor = createCaptureEditorHandle(launch);
  const document = editor.store.getDocument();
  const source = resolveVisibleSource(document);
  const layout = layoutCaptureFrame(document.settings, source);
  editor.reportMetrics(fitCanvasToStage(layout, source, { width: 1032, height: 10_000 }));
  return editor;
}
