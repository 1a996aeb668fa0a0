import { readBuildSettings } from '../../build-settings';
import { readDevelopmentSettings } from '../../development-settings';
import { readEnvironmentSetting } from '../../environment-setting';

/** For a build that names no service: an address that never resolves. */
const DEFAULT_SHARE_SERVICE_URL = 'https://share.lumarek.example';

/** The origin of the share service. Development builds can name a staging or a local one. */
export function readShareServiceUrl(): string {
  const chosen =
    readEnvironmentSetting('LUMAREK_SHARE_SERVICE_URL') ?? readDevelopmentSettings().LUMAREK_SHARE_SERVICE_URL;
  const address = chosen ?? readBuildSettings('share-runtime-config.json').shareServiceUrl;
  return typeof address === 'string' ? address : DEFAULT_SHARE_SERVICE_URL;
}
