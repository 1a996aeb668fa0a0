import { ipcRenderer } from 'electron';
import { messageOf } from '#contracts/base/message-of';
import { incomingChannels, pushChannels } from '#contracts/channels';
import { type BridgeName, type IncomingChannel, isOnBridge, type PushChannel } from '#contracts/channels/define';

// biome-ignore lint/suspicious/noExplicitAny: the compiler checks each member's signature in the page bridge's types.
type Member = (...args: any[]) => unknown;

/**
 * Builds the arguments to send: exactly as many as the method has, with defaults for missing ones, or one record if the
 * channel names its fields.
 */
function outgoingArguments({ call, defaults = [], record }: IncomingChannel, args: unknown[]): unknown[] {
  const given = args.slice(0, call.parameterCount);
  for (const [index, value] of defaults.entries()) {
    if (value !== undefined && given[index] === undefined) given[index] = value;
  }
  return record ? [Object.fromEntries(record.map((name, index) => [name, given[index]]))] : given;
}

/** Removes the text that Electron puts before a handler's error message, since people read the message. */
function handlerError(channel: string, error: unknown): Error {
  const message = messageOf(error);
  const prefix = `Error invoking remote method '${channel}': `;
  return new Error(message.startsWith(prefix) ? message.slice(prefix.length).replace(/^Error(: |$)/, '') : message);
}

function request(name: string, channel: IncomingChannel): Member {
  return async (...args) => {
    try {
      return await ipcRenderer.invoke(name, ...outgoingArguments(channel, args));
    } catch (error) {
      throw handlerError(name, error);
    }
  };
}

function oneWay(name: string, channel: IncomingChannel): Member {
  return (...args) => ipcRenderer.send(name, ...outgoingArguments(channel, args));
}

function subscription(name: string, { call }: PushChannel): Member {
  return (callback) => subscribe(name, (...payload) => callback(...payload.slice(0, call.parameterCount)));
}

/** Calls the callback for each message on the channel until the returned function is called. */
export function subscribe(channel: string, callback: (...payload: unknown[]) => void): () => void {
  const listener = (_event: unknown, ...payload: unknown[]) => callback(...payload);
  ipcRenderer.on(channel, listener);
  return () => {
    ipcRenderer.off(channel, listener);
  };
}

/** Builds the bridge methods that the channel table defines. */
export function channelMembers(bridge: BridgeName): Record<string, Member> {
  const members: Record<string, Member> = {};
  for (const [name, channel] of Object.entries<IncomingChannel>(incomingChannels)) {
    if (channel.member && isOnBridge(channel, bridge)) {
      members[channel.member] = channel.oneWay ? oneWay(name, channel) : request(name, channel);
    }
  }
  for (const [name, channel] of Object.entries<PushChannel>(pushChannels)) {
    if (channel.member && isOnBridge(channel, bridge)) members[channel.member] = subscription(name, channel);
  }
  return members;
}
