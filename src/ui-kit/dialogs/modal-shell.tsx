import { clsx } from 'clsx';
import { X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { IconButton } from '../buttons/icon-button';
import { Divider } from '../layout/divider';
import { PanelSurface } from '../layout/panel-surface';
import styles from './modal-shell.module.css';

interface ModalShellProps extends Omit<ComponentProps<'div'>, 'title'> {
  title?: ReactNode;
  onClose?: (() => void) | undefined;
  closeLabel?: string;
  /** A button between the title and the close button. */
  action?: ReactNode;
}

/**
 * A floating panel with a title bar, for colour pickers, animation settings and lists of presets. The caller sets its
 * position.
 */
export function ModalShell({
  title,
  onClose,
  closeLabel = 'Close',
  action,
  className,
  children,
  ...rest
}: ModalShellProps) {
  return (
    <PanelSurface tone="floating" className={clsx(styles.shell, className)} {...rest}>
      {(title || onClose) && (
        <>
          <header className={styles.head}>
            <h2 className={styles.title}>{title}</h2>
            {action}
            {onClose && (
              <IconButton aria-label={closeLabel} size={28} chromeOpacity={0.6} onClick={() => onClose()}>
                <X size={16} />
              </IconButton>
            )}
          </header>
          <Divider tone="soft" />
        </>
      )}
      <div className={styles.body}>{children}</div>
    </PanelSurface>
  );
}
