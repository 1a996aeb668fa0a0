import { readBuildSettings } from '../../build-settings';
import { readDevelopmentSettings } from '../../development-settings';
import { readEnvironmentSetting } from '../../environment-setting';

/** Address of the share service in builds without a configured one. It never resolves. */
const DEFAULT_SHARE_SERVICE_URL = 'https://share.lumarek.example';

/** Returns the share service's origin. Development builds can use a staging or local service. */
export function readShareServiceUrl(): string {
  const chosen =
    readEnvironmentSetting('LUMAREK_SHARE_SERVICE_URL') ?? readDevelopmentSettings().LUMAREK_SHARE_SERVICE_URL;
  const address = chosen ?? readBuildSettings('share-runtime-config.json').shareServiceUrl;
  return typeof address === 'string' ? address : DEFAULT_SHARE_SERVICE_URL;
}
