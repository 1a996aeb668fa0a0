/*
 * Publishes the main bridge as `pageBridge`, merged from the channel table, the handwritten
 * members and the listener clears; where a name occurs twice, the later source wins.
 */
import { contextBridge, ipcRenderer } from 'electron';
import { listenerClears } from '#contracts/page-bridge';
import { channelMembers } from './channel-members';
import { mainMembers } from './main-members';

const clears = Object.entries(listenerClears).map(([member, channels]) => [
  member,
  () => {
    // Also drops listeners whose subscribers still hold a function to remove them.
    for (const channel of channels) ipcRenderer.removeAllListeners(channel);
  },
]);

contextBridge.exposeInMainWorld('pageBridge', {
  ...channelMembers('main'),
  ...mainMembers,
  ...Object.fromEntries(clears),
});
