/*
 * Checks the channel tables against rules that span several entries. The bridges' members must be
 * unique, and the roles that `rolesOf` gives must match the bridges that list a channel. Records
 * must fit the parameters of their calls.
 */
import { expect, test } from 'vitest';
import { type IncomingChannelName, incomingChannels, pushChannels, rolesOf } from './channels';
import {
  type BridgeName,
  type IncomingChannel,
  isOnBridge,
  type PushChannel,
  type TrustedWindowRole,
} from './channels/define';

const roleOfBridge: Record<BridgeName, TrustedWindowRole> = {
  main: 'app',
  auth: 'auth',
  permissions: 'permissions',
  export: 'export',
};

test('no two channels share a member of a bridge', () => {
  const channels = [...Object.values<IncomingChannel>(incomingChannels), ...Object.values<PushChannel>(pushChannels)];
  const members = channels.map(({ member }) => member).filter(Boolean);
  // Keeps second and later occurrences, so a failure shows the duplicated names.
  expect(members.filter((member, index) => members.indexOf(member) !== index)).toEqual([]);
});

test('a window may call what its bridge lists', () => {
  // Collects each pair of bridge and channel whose window role is refused. The list is compared
  // exactly, so an exception that disappears fails the test, too.
  const refused = Object.entries<IncomingChannel>(incomingChannels).flatMap(([name, channel]) =>
    (Object.keys(roleOfBridge) as BridgeName[])
      .filter((bridge) => isOnBridge(channel, bridge))
      .filter((bridge) => !rolesOf(name as IncomingChannelName).includes(roleOfBridge[bridge]))
      .map((bridge) => `${bridge}: ${name}`),
  );
  // Expects all channels that only the sign-in window or the window for exports may use, although the main bridge lists
  // them, too.
  expect(refused.sort()).toEqual([
    'main: auth:check-email-domain',
    'main: auth:get-runtime-config',
    'main: export:consume-pending-job',
    'main: export:report-update',
  ]);
});

test('a record names each argument that travels in it', () => {
  // Channels without a record pass. Only the number of names is compared.
  const misnamed = Object.entries<IncomingChannel>(incomingChannels).filter(
    ([, { call, record }]) => record && record.length !== call.parameterCount,
  );
  expect(misnamed).toEqual([]);
});
