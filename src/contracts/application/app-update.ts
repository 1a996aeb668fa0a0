/** What the dock tells its user about updates. */
export type AppUpdateStatus =
  | { state: 'idle' }
  /** Downloaded; the next quit installs it. */
  | { state: 'restart-required'; version: string }
  /** This is the first start of that version. */
  | { state: 'updated'; version: string; showUpdateNotes: boolean };
