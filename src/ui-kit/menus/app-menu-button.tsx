import { clsx } from 'clsx';
import { ChevronDown } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { AlertDot } from '../icons/alert-dot';
import { LumarekLogo } from '../icons/lumarek-logo';
import styles from './app-menu-button.module.css';

const LUMAREK_APP_NAME = 'Lumarek';

/** The kind of window: "clip" is the recording editor or the library, "shot" the screenshot editor. */
export type AppMenuMode = 'clip' | 'shot';

const APP_MENU_MODE_LABELS: Record<AppMenuMode, string> = { clip: 'Recording', shot: 'Capture' };

/** The application's logo on a white tile. */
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

/** Button at the top of a window's sidebar that opens the application's menu. */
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
