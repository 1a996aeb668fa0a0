/** An error as a dialog shows it. */
export interface AppUiError {
  title: string;
  message: string;
  /** A longer explanation. */
  detail?: string;
  /** Label of the dialog's button. */
  actionLabel?: string;
}

export const createAppUiError = (
  title: string,
  message: string,
  extra?: Pick<AppUiError, 'detail' | 'actionLabel'>,
): AppUiError => ({ title, message, ...extra });
