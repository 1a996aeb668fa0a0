/*
 * Chooses what the preview area shows: an upload prompt, a notice while media opens, or the
 * running player. The player renders a canvas and hands it to a preview session, which draws
 * outside React's rendering. Both sides share a stage store, through which React learns the
 * picture's geometry and whether the preview is complete.
 */
import { MonitorPlay } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStore } from '#page-services/store';
import { getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import { useDocument, useView } from '../editor/use-editor-state';
import { StageLayers } from './layers/stage-layers';
import styles from './preview-player.module.css';
import { type PreviewReports, startPreviewSession } from './preview-session';
import { createStageStore } from './stage-state';

interface PreviewPlayerProps extends PreviewReports {
  editor: Editor;
  onUpload?: (() => void) | undefined;
}

/** Live preview of the project, with layers for editing on the picture. */
export function PreviewPlayer({ editor, onUpload, ...reports }: PreviewPlayerProps) {
  const hasVideo = useDocument(editor, ({ videoSrc }) => videoSrc !== null);
  const isOpeningMedia = useView(editor, (view) => view.isOpeningMedia);
  // Comes before the opening check, so a project that has a video keeps its player mounted even
  // while other media opens.
  if (hasVideo) return <PreviewPlayerView editor={editor} reports={reports} />;
  if (isOpeningMedia) {
    return (
      <div className={styles.player} aria-busy>
        <p className={styles.opening}>Opening…</p>
      </div>
    );
  }
  return (
    <div className={styles.player}>
      <div className={styles.empty}>
        <MonitorPlay size={40} strokeWidth={1.25} aria-hidden />
        <p>Upload video to get started</p>
        <button type="button" className={styles.upload} onClick={onUpload}>
          Upload
        </button>
      </div>
    </div>
  );
}

/** Clears the selection after a click on the picture, except for a text overlay. */
function deselectOnPicture(editor: Editor): void {
  const { cards, overlays } = getActions(editor);
  // Reads both ids before clearing anything, so the checks below use the selection as it was at
  // the click.
  const { selectedBlurOverlayId, selectedImageOverlayId } = editor.getSelection();
  cards.clearLayerSelection();
  if (selectedBlurOverlayId !== null) overlays.blur.select(null);
  if (selectedImageOverlayId !== null) overlays.image.select(null);
}

function PreviewPlayerView({ editor, reports }: { editor: Editor; reports: PreviewReports }) {
  const container = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const [stage] = useState(createStageStore);
  const geometry = useStore(stage, (state) => state.geometry);
  const isComplete = useStore(stage, (state) => state.isComplete);
  // `reports` is a new object on each render of the parent. As a dependency of the effect, it
  // would restart the session each time.
  const getReports = useEffectEvent(() => reports);

  // Returns the session's own end function as the cleanup. Both refs are set by then, because the
  // container and canvas are rendered unconditionally, even before any geometry exists.
  useEffect(
    () => startPreviewSession(editor, stage, { container: container.current!, canvas: canvas.current! }, getReports),
    [editor, stage],
  );

  return (
    <div ref={container} className={styles.player} aria-busy={!isComplete}>
      <div className={styles.stage} data-drawn={geometry ? '' : undefined}>
        <canvas
          ref={canvas}
          className={styles.canvas}
          role="img"
          aria-label="Preview"
          onClick={() => deselectOnPicture(editor)}
        />
        {geometry && <StageLayers editor={editor} stage={stage} geometry={geometry} canvas={canvas} />}
      </div>
    </div>
  );
}
