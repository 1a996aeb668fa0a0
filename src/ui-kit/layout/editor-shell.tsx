import { clsx } from 'clsx';
import type { ComponentProps, CSSProperties, PointerEvent, ReactNode } from 'react';
import { isEditableElement } from '../is-editable-element';
import { stacking } from '../stacking';
import styles from './editor-shell.module.css';
import { useEditMenu } from './use-edit-menu';

export interface EditorShellProps {
  /**
   * Content over the top of the window. Clicks pass through it, except where elements set `pointer-events` themselves.
   */
  topBar?: ReactNode;
  leftSidebar?: ReactNode;
  canvas?: ReactNode;
  rightSidebar?: ReactNode;
  bottomBar?: ReactNode;
  rootProps?: ComponentProps<'div'> & { [attribute: `data-${string}`]: unknown };
  rootStyle?: CSSProperties;
  rootClassName?: string | undefined;
  rootBefore?: ReactNode;
  rootAfter?: ReactNode;
}

/**
 * Commits typed text before a press selects something else. That can remove the panel and its field before the browser
 * moves the focus.
 */
function leaveField({ target }: PointerEvent): void {
  const field = document.activeElement;
  const panel = isEditableElement(field) && field.closest('aside');
  if (panel && !panel.contains(target as Element)) (field as HTMLElement).blur();
}

/** Layout of an editor window: a bar at the top and bottom, a sidebar on each side, and the canvas in the middle. */
export function EditorShell({
  topBar,
  leftSidebar,
  canvas,
  rightSidebar,
  bottomBar,
  rootProps,
  rootStyle,
  rootClassName,
  rootBefore,
  rootAfter,
}: EditorShellProps) {
  useEditMenu();
  return (
    <div
      {...rootProps}
      data-editor
      className={clsx(styles.root, rootProps?.className, rootClassName)}
      style={{ ...rootProps?.style, ...rootStyle }}
      onPointerDownCapture={leaveField}
    >
      {rootBefore}
      {topBar !== undefined && (
        <header className={styles.topBar} style={{ zIndex: stacking.topBar }}>
          {topBar}
        </header>
      )}
      <div className={styles.row}>
        {leftSidebar !== undefined && <aside className={clsx(styles.sidebar, styles.left)}>{leftSidebar}</aside>}
        {canvas !== undefined && <div className={styles.canvas}>{canvas}</div>}
        {rightSidebar !== undefined && <aside className={clsx(styles.sidebar, styles.right)}>{rightSidebar}</aside>}
      </div>
      {bottomBar}
      {rootAfter}
    </div>
  );
}
