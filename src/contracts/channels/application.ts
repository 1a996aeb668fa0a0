import type { AppUpdateStatus } from '../app-update';
import { defineIncoming, definePushes, everyRole, signature } from './define';

export const applicationIncoming = defineIncoming({
  'app:update-status': { member: 'getAppUpdateStatus', call: signature<() => AppUpdateStatus>() },
  'app:update-restart': { member: 'restartToInstallAppUpdate', call: signature<() => boolean>() },
  'app:get-version': { member: 'getAppVersion', ...everyRole, call: signature<() => unknown>() },
  'legal:get-third-party-notices': { member: 'getThirdPartyNotices', ...everyRole, call: signature<() => unknown>() },
  'legal:get-web-engine-notices': { member: 'getWebEngineNotices', ...everyRole, call: signature<() => unknown>() },
  'legal:open-external-link': {
    member: 'openExternalLink',
    ...everyRole,
    bridges: ['main', 'auth', 'permissions'],
    call: signature<(url: string) => unknown>(1),
  },
  'show-save-dialog': { member: 'showSaveDialog', ...everyRole, call: signature<(options: unknown) => unknown>(1) },
  'show-open-dialog': { member: 'showOpenDialog', call: signature<(options: unknown) => unknown>(1) },
  'show-directory-picker': { member: 'showDirectoryPicker', call: signature<(options: unknown) => unknown>(1) },
  'clipboard:write-text': { member: 'copyTextToClipboard', call: signature<(text: string) => unknown>(1) },
});

export const applicationPushes = definePushes({
  'app:update-status': { member: 'onAppUpdateStatusChange', call: signature<(status: AppUpdateStatus) => void>(1) },
});
