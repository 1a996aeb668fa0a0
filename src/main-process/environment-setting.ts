import { app } from 'electron';

/**
 * Reads an environment variable that names the system or a service. An installed application ignores these variables.
 * Otherwise, they could make it run other programs with its permission to record, or send the account's tokens to a
 * developer's server.
 */
export const readEnvironmentSetting = (name: string): string | undefined =>
  app.isPackaged && !process.versions.standIn ? undefined : process.env[name];
