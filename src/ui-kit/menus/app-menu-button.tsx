import { clsx } from 'clsx';
import { ChevronDown } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { AlertDot } from '../icons/alert-dot';
import { LumarekLogo } from '../icons/lumarek-logo';
import styles from './app-menu-button.module.css';

const LUMAREK_APP_NAME = 'Lumarek';

/** What a window of the application is for: "clip" the recording editor and the library, "shot" the capture editor. */
export type AppMenuMode = 'clip' | 'shot';

const APP_MENU_MODE_LABELS: Record<AppMenuMode, string> = { clip: 'Recording', shot: 'Capture' };

/** The white tile with the application's mark. */
function MenuButtonAppIcon() {
  return (
    <span className={styles.tile}>
      <LumarekLogo size={28} />
    </span>
  );
}

interface AppMenuButtonProps extends ComponentProps<'button'> {
  app: AppMenuMode;
  label?: ReactNode;
  showAlert?: boolean;
}

/** The product button at the head of a window's sidebar, behind which the application's menu lies. */
export function AppMenuButton({
  app,
  label = LUMAREK_APP_NAME,
  showAlert = false,
  className,
  ...rest
}: AppMenuButtonProps) {
  return (
    <button
      type="button"
      className={clsx(styles.button, className)}
      aria-label={`${LUMAREK_APP_NAME} ${APP_MENU_MODE_LABELS[app]} menu`}
      {...rest}
    >
      <MenuButtonAppIcon />
      <span className={styles.label}>
        {label}
        {showAlert && <AlertDot ringColor="var(--ground)" />}
      </span>
      <ChevronDown size={14} className={styles.caret} />
    </button>
  );
}
