/*
 * Merges the channel tables of the application's areas into one table per direction, then derives
 * from them the types that describe a message by its name. A channel's entry is the single source
 * for its name, its arguments, its answer and its permitted senders. If two areas used the same
 * name in one direction, the later spread would silently replace the earlier entry. The two
 * directions stay separate, so a name such as `app:update-status` can stand in both.
 */
import { accountIncoming, accountPushes } from './channels/account';
import { analyticsIncoming } from './channels/analytics';
import { applicationIncoming, applicationPushes } from './channels/application';
import { areaSelectionIncoming, areaSelectionPushes } from './channels/area-selection';
import { dashboardIncoming, dashboardPushes } from './channels/dashboard';
import type { Call, IncomingChannel, TrustedWindowRole } from './channels/define';
import { diagnosticsIncoming, diagnosticsPushes } from './channels/diagnostics';
import { dockIncoming, dockPushes } from './channels/dock';
import { drawOverlayIncoming, drawOverlayPushes } from './channels/draw-overlay';
import { editorsIncoming, editorsPushes } from './channels/editors';
import { exportIncoming, exportPushes } from './channels/export';
import { mediaIncoming, mediaPushes } from './channels/media';
import { permissionsIncoming, permissionsPushes } from './channels/permissions';
import { pickersIncoming, pickersPushes } from './channels/pickers';
import { preferencesIncoming, preferencesPushes } from './channels/preferences';
import { presetsIncoming, presetsPushes } from './channels/presets';
import { projectsIncoming } from './channels/projects';
import { recordingIncoming, recordingPushes } from './channels/recording';
import { screenshotsIncoming, screenshotsPushes } from './channels/screenshots';
import { sharingIncoming, sharingPushes } from './channels/sharing';
import { windowsIncoming, windowsPushes } from './channels/windows';

/** Every message from pages to the main process. */
export const incomingChannels = {
  ...accountIncoming,
  ...analyticsIncoming,
  ...applicationIncoming,
  ...areaSelectionIncoming,
  ...dashboardIncoming,
  ...diagnosticsIncoming,
  ...dockIncoming,
  ...drawOverlayIncoming,
  ...editorsIncoming,
  ...exportIncoming,
  ...mediaIncoming,
  ...permissionsIncoming,
  ...pickersIncoming,
  ...preferencesIncoming,
  ...presetsIncoming,
  ...projectsIncoming,
  ...recordingIncoming,
  ...screenshotsIncoming,
  ...sharingIncoming,
  ...windowsIncoming,
};

/** Every message from the main process to pages. */
export const pushChannels = {
  ...accountPushes,
  ...applicationPushes,
  ...areaSelectionPushes,
  ...dashboardPushes,
  ...diagnosticsPushes,
  ...dockPushes,
  ...drawOverlayPushes,
  ...editorsPushes,
  ...exportPushes,
  ...mediaPushes,
  ...permissionsPushes,
  ...pickersPushes,
  ...preferencesPushes,
  ...presetsPushes,
  ...recordingPushes,
  ...screenshotsPushes,
  ...sharingPushes,
  ...windowsPushes,
};

/**
 * Taken from the value rather than annotated as a record of `IncomingChannel`, because an
 * annotation would widen the names to `string` and lose the signatures on which the types below
 * rely.
 */
export type IncomingChannels = typeof incomingChannels;
export type PushChannels = typeof pushChannels;
export type IncomingChannelName = keyof IncomingChannels;
export type PushChannelName = keyof PushChannels;

/** Names of the one-way messages. */
export type EventChannelName = {
  /**
   * Gives each one-way name its own name and each other name `never`, and the index then joins the
   * values into a union, in which `never` vanishes. For example, `auth:ready` stays and
   * `auth:logout` drops out, since its entry has no `oneWay`.
   */
  [Name in IncomingChannelName]: IncomingChannels[Name] extends { oneWay: true } ? Name : never;
}[IncomingChannelName];
/**
 * A message without `oneWay` is a request even if its function returns `void`, as `auth:logout`
 * does.
 */
export type RequestChannelName = Exclude<IncomingChannelName, EventChannelName>;

/** The type of a channel's function. */
export type SignatureOf<Channel extends { call: Call }> = NonNullable<Channel['call']['signature']>;
/** The type of the handler's result for a request. */
export type AnswerOf<Name extends RequestChannelName> = ReturnType<SignatureOf<IncomingChannels[Name]>>;
/** The types of the arguments of a message from the main process. */
export type PayloadOf<Name extends PushChannelName> = Parameters<SignatureOf<PushChannels[Name]>>;

/** Roles of the windows that may send this message. */
export const rolesOf = (name: IncomingChannelName): readonly TrustedWindowRole[] =>
  (incomingChannels[name] as IncomingChannel).roles ?? ['app'];
