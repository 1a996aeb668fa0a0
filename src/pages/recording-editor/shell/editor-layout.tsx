/*
 * Arranges the editor's parts in the shell: menu and output at the top, settings on the left,
 * inspector on the right, canvas in between and timeline at the bottom. The parts arrive as
 * finished elements, so the layout itself reads the state only for sizes and for marks on its
 * elements. The number of timeline rows is read once and used for both the density of the whole
 * window and the bottom bar.
 */
import type { ReactNode } from 'react';
import { EditorShell, type EditorShellProps } from '#ui-kit/layout/editor-shell.tsx';
import type { Editor } from '../editor/editor';
import { getTimelineRowCount, hasAudioTrack } from '../editor/editor-state';
import { useDocument, useEditorState } from '../editor/use-editor-state';
import styles from './editor-layout.module.css';
import { SidebarScroller } from './sidebar-scroller';
import { getTimelineDensity, useIsNarrowWindow } from './timeline-density';

interface EditorLayoutProps {
  editor: Editor;
  /** Props of the outermost element, which is the drop target. */
  rootProps?: EditorShellProps['rootProps'];
  menu?: ReactNode;
  /** Share and export controls. */
  output?: ReactNode;
  /**
   * Content of the left sidebar. It isn't wrapped in a SidebarScroller, unlike the inspector.
   */
  settings?: ReactNode;
  /** The preview and the elements over it. Absolutely positioned ones cover the preview's area. */
  canvas?: ReactNode;
  inspector?: ReactNode;
  /** Mounted only while a video is loaded. */
  timeline?: ReactNode;
  /** Dialogs and notices above everything else. */
  children?: ReactNode;
}

export function EditorLayout(props: EditorLayoutProps) {
  // rootProps may be left out, as all parts may, and the root still gets its own data attribute.
  const { editor, rootProps = {}, menu, output, settings, canvas, inspector, timeline, children } = props;
  const rowCount = useEditorState(editor, getTimelineRowCount);
  const isOpeningMedia = useEditorState(editor, ({ view }) => view.isOpeningMedia);
  const isNarrow = useIsNarrowWindow();

  return (
    <EditorShell
      rootProps={{ ...rootProps, 'data-opening-media': isOpeningMedia }}
      rootStyle={getTimelineDensity(rowCount, isNarrow)}
      topBar={
        <div className={styles.topBar}>
          <div className={styles.menu}>
            <span className={styles.windowButtons} />
            <span className={styles.divider} />
            {menu}
          </div>
          <div className={styles.output}>{output}</div>
        </div>
      }
      leftSidebar={<div className={styles.sidebar}>{settings}</div>}
      canvas={<div className={styles.canvas}>{canvas}</div>}
      rightSidebar={
        <div className={styles.sidebar}>
          <SidebarScroller>{inspector}</SidebarScroller>
        </div>
      }
      bottomBar={
        <BottomBar editor={editor} rowCount={rowCount}>
          {timeline}
        </BottomBar>
      }
      rootAfter={children}
    />
  );
}

/**
 * The footer stays in place without a video, but is inert then, so it takes neither focus nor
 * clicks. The row marks become undefined instead of false, because React would write false as the
 * text "false", and a style that tests for the attribute would still match.
 */
function BottomBar({ editor, rowCount, children }: { editor: Editor; rowCount: number; children: ReactNode }) {
  const hasVideo = useDocument(editor, ({ videoSrc }) => videoSrc !== null);
  const hasCameraRow = useDocument(editor, ({ cameraSegments }) => cameraSegments.length > 0);
  const hasAudioRow = useEditorState(editor, hasAudioTrack);

  return (
    <footer
      className={styles.bottomBar}
      inert={!hasVideo}
      data-audio-row={hasAudioRow || undefined}
      data-camera-row={hasCameraRow || undefined}
    >
      {hasVideo && rowCount >= 3 && <span className={styles.grip} />}
      {hasVideo && <div className={styles.timeline}>{children}</div>}
    </footer>
  );
}
