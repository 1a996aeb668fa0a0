import { incomingChannels, type PayloadOf, type PushChannelName, pushChannels } from '#contracts/channels';
import { type BridgeName, type IncomingChannel, isOnBridge, type PushChannel } from '#contracts/channels/define';
import { listenerClears, type MainBridgeExtras, type PageBridge } from '#contracts/page-bridge';

type Answer<Member> = Member extends (...args: infer Args) => Promise<infer Result>
  ? (...args: Args) => Result | Promise<Result>
  : never;

/** Answers of the main process, by the name of the bridge method. */
export type BridgeAnswers = {
  [Name in keyof PageBridge as Answer<PageBridge[Name]> extends never ? never : Name]?: Answer<PageBridge[Name]>;
} & Partial<Pick<MainBridgeExtras, 'getPathForFile'>>;

// biome-ignore lint/suspicious/noExplicitAny: members of all signatures stand side by side here.
type Member = (...args: any[]) => any;
type MemberName = keyof PageBridge;
type ArgumentsOf<Name extends MemberName> = PageBridge[Name] extends (...args: infer Args) => unknown ? Args : never;

function keepListeners() {
  let listeners: { channel: string; callback: Member }[] = [];
  return {
    subscribe: (channel: string) => (callback: Member) => {
      const listener = { channel, callback };
      listeners.push(listener);
      return () => {
        listeners = listeners.filter((other) => other !== listener);
      };
    },
    clear: (channels: string[]) => {
      listeners = listeners.filter(({ channel }) => !channels.includes(channel));
    },
    callbacks: (channel: PushChannelName) =>
      listeners.filter((listener) => listener.channel === channel).map(({ callback }) => callback),
  };
}

/**
 * Simulates the bridge and the main process in tests of pages. Install it before the page renders. Values are cloned as
 * between processes, so that functions in arguments are an error here, too.
 */
export function installFakePageBridge(answers: BridgeAnswers = {}, bridge: BridgeName = 'main') {
  const calls: { member: MemberName; args: unknown[] }[] = [];
  const { subscribe, clear, callbacks } = keepListeners();
  const members: Record<string, unknown> = {};

  const record = (member: string, { call }: IncomingChannel, args: unknown[]) => {
    const copies = structuredClone(args.slice(0, call.parameterCount));
    calls.push({ member: member as MemberName, args: copies });
    return copies;
  };
  const request = async (member: string, channel: IncomingChannel, args: unknown[]) => {
    const copies = record(member, channel, args);
    const answer = answers[member as keyof BridgeAnswers] as Member | undefined;
    if (!answer) throw new Error(`The test has no answer to "${member}".`);
    return structuredClone(await answer(...copies));
  };
  for (const channel of Object.values<IncomingChannel>(incomingChannels)) {
    const { member, oneWay } = channel;
    if (!member || !isOnBridge(channel, bridge)) continue;
    members[member] = (...args: unknown[]) =>
      oneWay ? void record(member, channel, args) : request(member, channel, args);
  }
  for (const [name, channel] of Object.entries<PushChannel>(pushChannels)) {
    if (channel.member && isOnBridge(channel, bridge)) members[channel.member] = subscribe(name);
  }
  if (bridge === 'main') {
    const extras: MainBridgeExtras = {
      isDesktopApp: true,
      getPathForFile: (file) => answers.getPathForFile?.(file) ?? null,
      findWindowSourceId: async (windowId) => answers.findWindowSourceId?.(windowId) ?? null,
      onCaptureEditorFlushRequest: subscribe('capture-editor:flush-request'),
      onEditorCloseRequest: subscribe('editor:close-request'),
    };
    Object.assign(members, extras);
    for (const [member, channels] of Object.entries(listenerClears)) members[member] = () => clear(channels);
  }
  globalThis.pageBridge = members as unknown as PageBridge;

  return {
    /** Answers of the main process, which a test can change. */
    answers,
    /** All calls of the page to the main process, in order. */
    calls,
    /** Returns the arguments of all calls of one bridge method. */
    callsOf: <Name extends MemberName>(member: Name) =>
      calls.filter((call) => call.member === member).map(({ args }) => args as ArgumentsOf<Name>),
    /** Sends a message from the main process to the page. */
    push<Name extends PushChannelName>(channel: Name, ...payload: PayloadOf<Name>) {
      for (const callback of callbacks(channel)) callback(...structuredClone(payload));
    },
    /** Asks the editor's page whether it may close. Only `false` keeps it open. */
    requestClose: (): Promise<unknown[]> => Promise.all(callbacks('editor:close-request').map((ask) => ask())),
    /** Makes the screenshot editor write its pending changes. */
    requestFlush: (): Promise<unknown[]> => Promise.all(callbacks('capture-editor:flush-request').map((ask) => ask())),
  };
}
