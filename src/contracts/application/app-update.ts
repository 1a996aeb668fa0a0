/** The update status that the dock shows. */
export type AppUpdateStatus =
  | { state: 'idle' }
  /** An update was downloaded, and will be installed at the next quit. */
  | { state: 'restart-required'; version: string }
  /** Set at the first start of a new version. */
  | { state: 'updated'; version: string; showUpdateNotes: boolean };
