import { services } from '../../services';

let restoring: Promise<void> | null = null;

/**
 * Boots the application from the stored session, or opens the sign-in window. The start, links and activations
 * can ask at the same moment: they share one restore, or the application would boot twice.
 */
export function restoreSession(): Promise<void> {
  restoring ??= services.account.restoreAuthenticatedApp().finally(() => {
    restoring = null;
  });
  return restoring;
}
