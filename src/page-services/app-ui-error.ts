/** A failure as a dialog tells it to the person. */
export interface AppUiError {
  title: string;
  message: string;
  /** A longer text for whoever wants to know more. */
  detail?: string;
  /** What the dialog's button says. */
  actionLabel?: string;
}

export const createAppUiError = (
  title: string,
  message: string,
  extra?: Pick<AppUiError, 'detail' | 'actionLabel'>,
): AppUiError => ({ title, message, ...extra });
