import { analyticsIncoming } from './channels/analytics';
import { preferencesIncoming, preferencesPushes } from './channels/preferences';

/** Every message that a page can send. */
export const incomingChannels = { ...analyticsIncoming, ...preferencesIncoming };

/** Every message that the main process pushes to pages. */
export const pushChannels = { ...preferencesPushes };

export type IncomingChannels = typeof incomingChannels;
export type PushChannels = typeof pushChannels;
export type IncomingChannelName = keyof IncomingChannels;
export type PushChannelName = keyof PushChannels;

type OneWayName = {
  [Name in IncomingChannelName]: IncomingChannels[Name] extends { oneWay: true } ? Name : never;
}[IncomingChannelName];

export type EventChannelName = OneWayName;
export type RequestChannelName = Exclude<IncomingChannelName, OneWayName>;

/** What the handler of a request gives back. */
export type AnswerOf<Name extends RequestChannelName> = ReturnType<IncomingChannels[Name]['call']>;
/** What travels with a push. */
export type PayloadOf<Name extends PushChannelName> = Parameters<PushChannels[Name]['call']>;
