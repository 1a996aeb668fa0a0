import { app } from 'electron';

/**
 * A variable that says what system this is or where its services are. An installed application on the real runtime
 * ignores these: whoever sets its environment could otherwise run programs with its right to record, and a developer's
 * variables for another project would send the account's tokens there.
 */
export const readEnvironmentSetting = (name: string): string | undefined =>
  app.isPackaged && !process.versions.standIn ? undefined : process.env[name];
