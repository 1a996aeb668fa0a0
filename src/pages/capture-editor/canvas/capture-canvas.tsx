import { type PointerEvent, useEffect, useRef } from 'react';
import type { CropRegion, Rectangle, Size } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import { resolvePixelCropRect } from '#render-model/frame/canvas-crop';
import { rectToFractions, rectToPixels } from '#shared/boxes/unit-geometry.ts';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import type { CaptureTool } from '../document/capture-store';
import { type CaptureCanvasMetrics, naturalSizeOf } from '../geometry/canvas-metrics';
import { captureUrlOf } from '../source/capture-bitmap';
import { recognizeCaptureText } from '../source/source-analysis';
import { TextCopyBar } from '../text-selection/text-copy-bar';
import { TextSelectionOverlay } from '../text-selection/text-selection-overlay';
import { useTextSelection } from '../text-selection/use-text-selection';
import { CaptureToolDock } from '../tools/capture-tool-dock';
import { captureTools } from '../tools/capture-tools';
import type { ToolInputProps } from '../tools/draft-input';
import { MarqueeBox, useMarquee } from '../tools/marquee';
import { usePictureChooser } from '../tools/use-picture-chooser';
import styles from './capture-canvas.module.css';
import { CaptureFrame } from './capture-frame';
import { useScreenshotAnalysis } from './use-screenshot-analysis';
import { useStageLayout } from './use-stage-layout';

const COPY_BAR_ROOM_PX = 64;
const DOCK_ROOM_PX = 48;

function resolveKeptArea(crop: CropRegion | null, metrics: CaptureCanvasMetrics): Rectangle | null {
  const pixels = resolvePixelCropRect(crop, metrics.naturalWidth, metrics.naturalHeight);
  return pixels && rectToPixels(rectToFractions(pixels, naturalSizeOf(metrics)), metrics);
}

/** Returns how far the frame moves up, so that the copy bar fits between the frame and the dock. */
const resolveLift = (stage: Size, frame: Size): number =>
  Math.max(0, COPY_BAR_ROOM_PX + DOCK_ROOM_PX - (stage.height - frame.height) / 2);

/**
 * Handles the pointer for a drawing tool. Needs the tool as `key`, so that leaving the tool discards an unfinished
 * drawing.
 */
function ToolInput<Tool extends CaptureTool>(props: ToolInputProps<Tool>) {
  const { Input } = captureTools[props.tool];
  return Input && <Input {...props} />;
}

/** Centre of the editor: the framed screenshot, scaled to fit, the active tool's input layer and the tool dock. */
export function CaptureCanvas({ editor }: { editor: CaptureEditorHandle }) {
  const stage = useRef<HTMLDivElement>(null);
  const { source, pngSize, stageSize, metrics } = useStageLayout(editor, stage);
  const cropMode = useStore(editor.view, (view) => view.cropMode);
  const tool = useStore(editor.store, ({ activeTool }) => (cropMode ? null : activeTool));
  // While a crop is being edited, the whole canvas is shown. The canvas crop could otherwise hide the handles.
  const canvasCrop = useStore(editor.store, ({ data }) => (cropMode ? null : data.canvasCropRegion));
  const marquee = useMarquee(editor);
  const pictureChooser = usePictureChooser(editor);

  const recognized = useScreenshotAnalysis(source, recognizeCaptureText);
  const hasText = Boolean(recognized?.length);
  useEffect(() => editor.reportOcrAvailability(hasText), [editor, hasText]);
  const readDocument = useStore(editor.store, ({ data }) => (tool === 'ocr' ? data : null));
  const text = useTextSelection(recognized, pngSize, metrics, readDocument);

  const kept = metrics && resolveKeptArea(canvasCrop ?? null, metrics);
  const lift = text && stageSize && metrics ? resolveLift(stageSize, kept ?? metrics) : 0;

  /**
   * Moves the keyboard focus to the canvas when it is pressed. Otherwise a text field in a sidebar would still receive
   * the keys.
   */
  function focusStage({ target, currentTarget }: PointerEvent<HTMLElement>): void {
    if (!(target as Element).closest('button, textarea')) currentTarget.focus({ preventScroll: true });
  }

  return (
    <div className={styles.root}>
      <div
        ref={stage}
        className={styles.stage}
        data-capture-stage
        tabIndex={-1}
        onPointerDownCapture={focusStage}
        onPointerDown={tool === 'pointer' ? marquee.start : undefined}
      >
        {metrics && (
          <div className={styles.content} style={{ translate: `0 ${-lift}px` }}>
            <CaptureFrame editor={editor} url={captureUrlOf(source)} pngSize={pngSize} metrics={metrics} kept={kept}>
              {text && <TextSelectionOverlay editor={editor} selection={text} metrics={metrics} />}
              {tool && (
                <ToolInput
                  key={tool}
                  editor={editor}
                  tool={tool}
                  metrics={metrics}
                  onPictureBox={pictureChooser.open}
                />
              )}
              {marquee.box && <MarqueeBox box={marquee.box} />}
            </CaptureFrame>
            {text && <TextCopyBar selection={text} />}
          </div>
        )}
      </div>
      <div className={styles.dock}>
        <CaptureToolDock editor={editor} />
      </div>
      {pictureChooser.elements}
    </div>
  );
}
