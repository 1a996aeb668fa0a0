import { services } from '../../services';

let restoring: Promise<void> | null = null;

/**
 * Starts the application with the stored session, or opens the sign-in window. Simultaneous calls share one restore,
 * because the application would otherwise start twice.
 */
export function restoreSession(): Promise<void> {
  restoring ??= services.account.restoreAuthenticatedApp().finally(() => {
    restoring = null;
  });
  return restoring;
}
