/*
 * Catches errors thrown while its children render. React first asks for the new state, which makes
 * `render` show a dialog instead of the children, and then calls `componentDidCatch`, which
 * reports the failure. The error is never cleared: closing the dialog reloads the page.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { type AppUiError, createAppUiError } from '#page-services/app-ui-error';
import { trackErrorEvent } from '#page-services/diagnostics/analytics';
import { logError } from '#page-services/diagnostics/error-log';
import { InfoDialog } from '../dialogs/info-dialog';
import styles from './error-boundary.module.css';

const RELOAD = 'Reload';

interface State {
  error: AppUiError | null;
}

/** Replaces a page that fails to render with a dialog that reloads it. */
export class ErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { error: null };

  /**
   * Runs during rendering, so it must have no side effects. A thrown value that isn't an `Error`
   * gets the general message and no detail.
   */
  static getDerivedStateFromError(failure: unknown): State {
    const error = failure instanceof Error ? failure : undefined;
    return {
      error: createAppUiError('Something went wrong', error?.message ?? 'An unexpected error occurred.', {
        actionLabel: RELOAD,
        ...(error?.stack && { detail: error.stack }),
      }),
    };
  }

  /**
   * Runs after the dialog is in the page. The component stack tells which component failed, which
   * the error's own stack may not show.
   */
  override componentDidCatch(failure: unknown, { componentStack }: ErrorInfo) {
    logError('renderer.boundary', failure, componentStack ?? undefined);
    trackErrorEvent('renderer_crash', failure, componentStack ?? undefined);
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <InfoDialog
        title={error.title}
        description={error.message}
        detail={error.detail && <span className={styles.stack}>{error.detail}</span>}
        actionLabel={error.actionLabel ?? RELOAD}
        onClose={() => location.reload()}
      />
    );
  }
}
