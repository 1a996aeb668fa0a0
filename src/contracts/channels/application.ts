/*
 * Describes general application messages: update status, version, legal notices, file dialogs and
 * copied text. Entries with `everyRole` accept windows of every role, yet most of them still keep
 * the default of the main bridge alone.
 */
import type { AppUpdateStatus } from '../application/app-update';
import type {
  DirectoryPickerAnswer,
  DirectoryPickerRequest,
  OpenDialogAnswer,
  OpenDialogRequest,
  SaveDialogAnswer,
  SaveDialogRequest,
} from '../application/file-dialogs';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/**
 * `openExternalLink` names three bridges because the default would leave it off the smaller ones.
 * The directory picker's options may be omitted, and without `defaults` no substitute is declared
 * for them.
 */
export const applicationIncoming = defineIncoming({
  'app:update-status': { member: 'getAppUpdateStatus', call: signature<() => AppUpdateStatus>() },
  'app:update-restart': { member: 'restartToInstallAppUpdate', call: signature<() => boolean>() },
  'app:get-version': { member: 'getAppVersion', ...everyRole, call: signature<() => string>() },
  'legal:get-third-party-notices': { member: 'getThirdPartyNotices', ...everyRole, call: signature<() => string>() },
  'legal:get-web-engine-notices': { member: 'getWebEngineNotices', ...everyRole, call: signature<() => string>() },
  'legal:open-external-link': {
    member: 'openExternalLink',
    ...everyRole,
    bridges: ['main', 'auth', 'permissions'],
    call: signature<(url: string) => void>(1),
  },
  'show-save-dialog': {
    member: 'showSaveDialog',
    ...everyRole,
    call: signature<(options: SaveDialogRequest) => SaveDialogAnswer>(1),
  },
  'show-open-dialog': {
    member: 'showOpenDialog',
    call: signature<(options: OpenDialogRequest) => OpenDialogAnswer>(1),
  },
  'show-directory-picker': {
    member: 'showDirectoryPicker',
    call: signature<(options?: DirectoryPickerRequest) => DirectoryPickerAnswer>(1),
  },
  'clipboard:write-text': { member: 'copyTextToClipboard', call: signature<(text: string) => void>(1) },
});

/**
 * Shares its name and status type with the request above, so a page can fetch the current status
 * once and then follow changes.
 */
export const applicationPushes = definePushes({
  'app:update-status': { member: 'onAppUpdateStatusChange', call: signature<(status: AppUpdateStatus) => void>(1) },
});
