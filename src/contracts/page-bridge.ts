import type { IncomingChannels, PushChannelName, PushChannels, SignatureOf } from './channels';
import type { BridgeName, Call } from './channels/define';

type BridgesOf<Channel> = Channel extends { bridges: readonly (infer Name)[] } ? Name : 'main';

type Method<Channel extends { call: Call }> = Channel extends { oneWay: true }
  ? (...args: Parameters<SignatureOf<Channel>>) => void
  : (...args: Parameters<SignatureOf<Channel>>) => Promise<Awaited<ReturnType<SignatureOf<Channel>>>>;

/** The key of a channel in a bridge's record: its member, if that bridge carries it. */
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

/** What the main bridge carries beside the channel table. */
export interface MainBridgeExtras {
  readonly isDesktopApp: true;
  /** The path of a file that was dropped or picked; null if nothing on disk is behind it. */
  getPathForFile(file: unknown): string | null;
  /** The capture source of a window, null if there is none or the system doesn't say. Never rejects. */
  findWindowSourceId(windowId: number): Promise<string | null>;
  /** The editor is about to close: the callback writes what is still pending. */
  onCaptureEditorFlushRequest(callback: () => unknown): () => void;
  /** The editor is asked to close; only `false` keeps it open. */
  onEditorCloseRequest(callback: () => boolean | undefined | Promise<boolean | undefined>): () => void;
}

/** Members that remove every listener of some pushes, whoever added it. */
export const listenerClears = {
  removeAreaListeners: ['area-rect-updated', 'area-rect-preview-updated', 'area-selection-confirmed', 'area-cancelled'],
  removeWindowSelectListeners: ['window-selected', 'window-selection-cancelled'],
  removeCursorPositionListener: ['cursor-position-batch'],
} satisfies Record<string, PushChannelName[]>;

type ListenerClears = Record<keyof typeof listenerClears, () => void>;

/** The record that a window's bridge script publishes to its page as `pageBridge`. */
export type BridgeMembers<Bridge extends BridgeName> = Requests<Bridge> &
  Subscriptions<Bridge> &
  (Bridge extends 'main' ? MainBridgeExtras & ListenerClears : unknown);

export type MainBridge = BridgeMembers<'main'>;
type OnboardingBridge = BridgeMembers<'permissions'>;

/**
 * Every member of any bridge. Code that pages of several windows share sees them as optional, since a narrow bridge
 * lacks most of them.
 */
export type PageBridge = MainBridge & OnboardingBridge;
