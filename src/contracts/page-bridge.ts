import type { IncomingChannels, PushChannelName, PushChannels, SignatureOf } from './channels';
import type { BridgeName, Call } from './channels/define';

type BridgesOf<Channel> = Channel extends { bridges: readonly (infer Name)[] } ? Name : 'main';

type Method<Channel extends { call: Call }> = Channel extends { oneWay: true }
  ? (...args: Parameters<SignatureOf<Channel>>) => void
  : (...args: Parameters<SignatureOf<Channel>>) => Promise<Awaited<ReturnType<SignatureOf<Channel>>>>;

/** Name of the method that a bridge has for a channel, if any. */
type MemberOn<Bridge extends BridgeName, Channel> =
  Bridge extends BridgesOf<Channel>
    ? Channel extends { member: infer Member extends string }
      ? Member
      : never
    : never;

type Requests<Bridge extends BridgeName> = {
  [Name in keyof IncomingChannels as MemberOn<Bridge, IncomingChannels[Name]>]: Method<IncomingChannels[Name]>;
};

type Subscriptions<Bridge extends BridgeName> = {
  [Name in keyof PushChannels as MemberOn<Bridge, PushChannels[Name]>]: (
    callback: SignatureOf<PushChannels[Name]>,
  ) => () => void;
};

/** Methods of the main bridge that aren't in the channel table. */
export interface MainBridgeExtras {
  readonly isDesktopApp: true;
  /** Returns the path of a dropped or chosen file, or null if it isn't on disk. */
  getPathForFile(file: unknown): string | null;
  /** Returns the capture source of a window, or null if there is none or the system doesn't tell. Never rejects. */
  findWindowSourceId(windowId: number): Promise<string | null>;
  /** Called when the editor is about to close. The callback writes all pending changes. */
  onCaptureEditorFlushRequest(callback: () => unknown): () => void;
  /** Called when the editor is asked to close. Only the result `false` keeps it open. */
  onEditorCloseRequest(callback: () => boolean | undefined | Promise<boolean | undefined>): () => void;
}

/** Methods that remove all listeners of certain messages from the main process. */
export const listenerClears = {
  removeAreaListeners: ['area-rect-updated', 'area-rect-preview-updated', 'area-selection-confirmed', 'area-cancelled'],
  removeWindowSelectListeners: ['window-selected', 'window-selection-cancelled'],
  removeCursorPositionListener: ['cursor-position-batch'],
} satisfies Record<string, PushChannelName[]>;

type ListenerClears = Record<keyof typeof listenerClears, () => void>;

/** The methods on `pageBridge` in a window with this bridge. */
export type BridgeMembers<Bridge extends BridgeName> = Requests<Bridge> &
  Subscriptions<Bridge> &
  (Bridge extends 'main' ? MainBridgeExtras & ListenerClears : unknown);

export type MainBridge = BridgeMembers<'main'>;
type OnboardingBridge = BridgeMembers<'permissions'>;

/**
 * The methods of all bridges. In code that several windows share, they are optional, since the smaller bridges lack
 * most of them.
 */
export type PageBridge = MainBridge & OnboardingBridge;
