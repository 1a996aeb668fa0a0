import type { IncomingChannels, PushChannels } from './channels';

type Member<Channel> = Channel extends { call: (...args: infer Arguments) => infer Answer; oneWay?: infer OneWay }
  ? OneWay extends true
    ? (...args: Arguments) => void
    : (...args: Arguments) => Promise<Awaited<Answer>>
  : never;

type Requests = {
  [Name in keyof IncomingChannels as IncomingChannels[Name]['member']]: Member<IncomingChannels[Name]>;
};

type Subscriptions = {
  [Name in keyof PushChannels as PushChannels[Name]['member']]: (callback: PushChannels[Name]['call']) => () => void;
};

/** The one global through which a page reaches the main process. */
export type PageBridge = Requests & Subscriptions;
