/** The update status that the dock shows. */
export type AppUpdateStatus =
  | { state: 'idle' }
  /** An update was downloaded, and will be installed at the next quit. */
  | { state: 'restart-required'; version: string }
  /** The application runs for the first time after an update. */
  | { state: 'updated'; version: string; showUpdateNotes: boolean };
