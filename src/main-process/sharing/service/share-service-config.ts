import { readDevelopmentSettings } from '../../development-settings';

const DEFAULT_SHARE_SERVICE_URL = 'https://share.lumarek.example';

/** The origin of the share service. Development builds can name a staging or a local one. */
export const readShareServiceUrl = (): string =>
  process.env.LUMAREK_SHARE_SERVICE_URL ??
  readDevelopmentSettings().LUMAREK_SHARE_SERVICE_URL ??
  DEFAULT_SHARE_SERVICE_URL;
