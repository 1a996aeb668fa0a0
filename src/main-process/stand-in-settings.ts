import { app } from 'electron';

/**
 * What a runtime that stands in for the real one says about the system. An installed application on the real runtime
 * ignores these variables: whoever sets its environment could otherwise run programs with its right to record.
 */
export function readStandInSetting(
  name: 'LUMAREK_PLATFORM' | 'LUMAREK_SYSTEM_TOOLS' | 'LUMAREK_SPEECH_MODEL',
): string | undefined {
  return app.isPackaged && !process.versions.standIn ? undefined : process.env[name];
}
