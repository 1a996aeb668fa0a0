/*
 * Describes the messages about the user's account, the sign-in flow and the stored session. Each
 * entry ties a channel name to a bridge method, its type and its number of parameters. `roles` and
 * `bridges` are separate settings: the first lists the windows that may send a message, the second
 * the bridges that have the method. Most sign-in entries take both from `signIn`, while plain
 * account entries keep the defaults, which are `app` and the main bridge.
 */
import type {
  AccountResult,
  AuthLockAcquireResult,
  AuthRuntimeConfig,
  AuthStatus,
  EmailDomainStatus,
  EstablishedSession,
  ProfileNames,
  SessionHandOverResult,
} from '../account/account';
import type { IgnoreMouseEventsOptions } from '../capture/permissions';
import { defineIncoming, definePushes, signature } from './define';

/** Channels for the sign-in window. */
const signIn = { roles: ['app', 'auth'], bridges: ['main', 'auth'] } as const;

/**
 * The number passed to `signature` must equal the parameter count, with optional parameters
 * included, or the code doesn't compile. So `auth:get-runtime-config` passes 1 although
 * `forceRefresh` is optional, and its `defaults` supply `false` when a page omits it. The names in
 * `record` stand in the order of the arguments: `completeShareTokenRefresh('n1', true)` travels as
 * `{ nudgeId: 'n1', succeeded: true }`. Swapping two names would put values under the wrong
 * fields.
 */
export const accountIncoming = defineIncoming({
  'auth:get-status': { member: 'authGetStatus', call: signature<() => AuthStatus>() },
  'auth:logout': { member: 'authLogout', roles: ['app', 'auth'], call: signature<() => void>() },
  'auth:update-profile': {
    member: 'authUpdateProfile',
    call: signature<(names: ProfileNames) => AccountResult<ProfileNames>>(1),
  },
  'auth:set-avatar': {
    member: 'authSetAvatar',
    call: signature<() => AccountResult<{ avatarDataUrl: string }> | { ok: false; canceled: true }>(),
  },
  'auth:clear-avatar': { member: 'authClearAvatar', call: signature<() => { ok: true }>() },
  'auth:delete-account': { member: 'authDeleteAccount', call: signature<() => AccountResult>() },
  'auth:lock-acquire': {
    member: 'authLockAcquire',
    ...signIn,
    call: signature<(timeoutMs: number) => AuthLockAcquireResult>(1),
  },
  'auth:lock-release': { member: 'authLockRelease', ...signIn, call: signature<(token: string) => void>(1) },
  'auth:refresh-register': { member: 'authRefreshRegister', ...signIn, call: signature<() => true>() },
  'auth:storage-get': { member: 'authStorageGet', ...signIn, call: signature<(key: string) => string | null>(1) },
  'auth:storage-set': {
    member: 'authStorageSet',
    ...signIn,
    call: signature<(key: string, value: string) => void>(2),
  },
  'auth:storage-remove': { member: 'authStorageRemove', ...signIn, call: signature<(key: string) => void>(1) },
  'auth:open-external': { member: 'authOpenExternal', ...signIn, call: signature<(url: string) => void>(1) },
  'auth:ensure-callback-server': {
    member: 'authEnsureCallbackServer',
    ...signIn,
    call: signature<() => AccountResult>(),
  },
  'auth:begin-flow': {
    member: 'authBeginFlow',
    ...signIn,
    call: signature<() => AccountResult<{ redirectUrl: string }>>(),
  },
  'auth:check-email-domain': {
    member: 'authCheckEmailDomain',
    roles: ['auth'],
    bridges: ['main', 'auth'],
    call: signature<(email: string) => { status: EmailDomainStatus }>(1),
  },
  'auth:get-runtime-config': {
    member: 'authGetRuntimeConfig',
    roles: ['auth'],
    bridges: ['main', 'auth'],
    defaults: [false],
    call: signature<(forceRefresh?: boolean) => AuthRuntimeConfig>(1),
  },
  'auth:consume-notice': { member: 'authConsumeNotice', ...signIn, call: signature<() => string | null>() },
  'auth:session-established': {
    member: 'authSessionEstablished',
    ...signIn,
    call: signature<(session: EstablishedSession) => SessionHandOverResult>(1),
  },
  'auth:set-ignore-mouse-events': {
    member: 'authSetIgnoreMouseEvents',
    ...signIn,
    call: signature<(ignore: boolean, options?: IgnoreMouseEventsOptions) => void>(2),
  },
  'auth:fit-window-to-panel': {
    member: 'authFitWindowToPanel',
    ...signIn,
    call: signature<(width: number, height: number) => void>(2),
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

/**
 * Pushes have no `roles`, so `bridges` alone decides where a listener method exists. The token
 * refresh request keeps the default and is on the main bridge only. Its `nudgeId` is also the
 * first argument of `share:token-refresh-completed`, which lets a completion be matched to its
 * request.
 */
export const accountPushes = definePushes({
  'auth:refresh-owner': {
    member: 'onAuthRefreshOwner',
    bridges: ['main', 'auth'],
    call: signature<(active: boolean) => void>(1),
  },
  'share:token-refresh-requested': {
    member: 'onShareTokenRefreshRequested',
    call: signature<(request: { nudgeId: string }) => void>(1),
  },
  'auth:callback-code': {
    member: 'onAuthCallbackCode',
    bridges: ['main', 'auth'],
    call: signature<(code: string) => void>(1),
  },
  'auth:notice': { member: 'onAuthNotice', bridges: ['main', 'auth'], call: signature<(message: string) => void>(1) },
});
