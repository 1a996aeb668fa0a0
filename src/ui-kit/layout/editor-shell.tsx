import { clsx } from 'clsx';
import type { ComponentProps, CSSProperties, PointerEvent, ReactNode } from 'react';
import { isEditableElement } from '../is-editable-element';
import { stacking } from '../stacking';
import styles from './editor-shell.module.css';
import { useEditMenu } from './use-edit-menu';

export interface EditorShellProps {
  /** Laid over the top of the window. It lets clicks through: its parts that hold controls take pointer events back. */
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
 * What is typed counts once its field is left. A press may select something else before the page moves the focus, and
 * the field would be gone with its panel by then.
 */
function leaveField({ target }: PointerEvent): void {
  const field = document.activeElement;
  const panel = isEditableElement(field) && field.closest('aside');
  if (panel && !panel.contains(target as Element)) (field as HTMLElement).blur();
}

/** The frame of an editor window: bars above and below, a sidebar on either side, the canvas between them. */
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
