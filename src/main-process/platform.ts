import { readEnvironmentSetting } from './environment-setting';

/**
 * The system that the application runs on. The only place that answers this: the desktop stand-in and
 * the tests name another system than Node.js would.
 */
export function platform(): NodeJS.Platform {
  return (readEnvironmentSetting('LUMAREK_PLATFORM') as NodeJS.Platform | undefined) ?? process.platform;
}

export const isMac = () => platform() === 'darwin';
