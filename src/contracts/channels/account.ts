import { defineIncoming, definePushes, signature } from './define';

/** For the sign-in window; the main bridge lists them too. */
const signIn = { roles: ['app', 'auth'], bridges: ['main', 'auth'] } as const;

export const accountIncoming = defineIncoming({
  'auth:get-status': { member: 'authGetStatus', call: signature<() => unknown>() },
  'auth:logout': { member: 'authLogout', roles: ['app', 'auth'], call: signature<() => unknown>() },
  'auth:update-profile': { member: 'authUpdateProfile', call: signature<(updates: unknown) => unknown>(1) },
  'auth:set-avatar': { member: 'authSetAvatar', call: signature<() => unknown>() },
  'auth:clear-avatar': { member: 'authClearAvatar', call: signature<() => unknown>() },
  'auth:delete-account': { member: 'authDeleteAccount', call: signature<() => unknown>() },
  'auth:lock-acquire': { member: 'authLockAcquire', ...signIn, call: signature<(timeout: number) => unknown>(1) },
  'auth:lock-release': { member: 'authLockRelease', ...signIn, call: signature<(token: string) => unknown>(1) },
  'auth:refresh-register': { member: 'authRefreshRegister', ...signIn, call: signature<() => unknown>() },
  'auth:storage-get': { member: 'authStorageGet', ...signIn, call: signature<(key: string) => unknown>(1) },
  'auth:storage-set': {
    member: 'authStorageSet',
    ...signIn,
    call: signature<(key: string, value: string) => unknown>(2),
  },
  'auth:storage-remove': { member: 'authStorageRemove', ...signIn, call: signature<(key: string) => unknown>(1) },
  'auth:open-external': { member: 'authOpenExternal', ...signIn, call: signature<(url: string) => unknown>(1) },
  'auth:ensure-callback-server': { member: 'authEnsureCallbackServer', ...signIn, call: signature<() => unknown>() },
  'auth:begin-flow': { member: 'authBeginFlow', ...signIn, call: signature<() => unknown>() },
  'auth:check-email-domain': {
    member: 'authCheckEmailDomain',
    roles: ['auth'],
    bridges: ['main', 'auth'],
    call: signature<(email: string) => unknown>(1),
  },
  'auth:get-runtime-config': {
    member: 'authGetRuntimeConfig',
    roles: ['auth'],
    bridges: ['main', 'auth'],
    defaults: [false],
    call: signature<(forceRefresh?: boolean) => unknown>(1),
  },
  'auth:consume-notice': { member: 'authConsumeNotice', ...signIn, call: signature<() => unknown>() },
  'auth:session-established': {
    member: 'authSessionEstablished',
    ...signIn,
    call: signature<(session: unknown) => unknown>(1),
  },
  'auth:set-ignore-mouse-events': {
    member: 'authSetIgnoreMouseEvents',
    ...signIn,
    call: signature<(ignore: boolean, options: unknown) => unknown>(2),
  },
  'auth:fit-window-to-panel': {
    member: 'authFitWindowToPanel',
    ...signIn,
    call: signature<(width: number, height: number) => unknown>(2),
  },
  'auth:ready': { member: 'authNotifyReady', ...signIn, oneWay: true, call: signature<() => void>() },
  'share:token-refresh-completed': {
    member: 'completeShareTokenRefresh',
    roles: ['app', 'auth'],
    oneWay: true,
    record: ['nudgeId', 'succeeded'],
    call: signature<(nudgeId: string, succeeded: boolean) => void>(2),
  },
});

export const accountPushes = definePushes({
  'auth:refresh-owner': {
    member: 'onAuthRefreshOwner',
    bridges: ['main', 'auth'],
    call: signature<(active: boolean) => void>(1),
  },
  'share:token-refresh-requested': {
    member: 'onShareTokenRefreshRequested',
    call: signature<(payload: unknown) => void>(1),
  },
  'auth:callback-code': {
    member: 'onAuthCallbackCode',
    bridges: ['main', 'auth'],
    call: signature<(code: string) => void>(1),
  },
  'auth:notice': { member: 'onAuthNotice', bridges: ['main', 'auth'], call: signature<(message: string) => void>(1) },
});
