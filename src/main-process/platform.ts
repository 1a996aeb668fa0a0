import { readEnvironmentSetting } from './environment-setting';

/**
 * Returns the operating system. Use this instead of `process.platform`, since tests and the desktop stand-in can
 * simulate another system.
 */
export function platform(): NodeJS.Platform {
  return (readEnvironmentSetting('LUMAREK_PLATFORM') as NodeJS.Platform | undefined) ?? process.platform;
}

export const isMac = () => platform() === 'darwin';
